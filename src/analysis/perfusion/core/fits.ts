/** Curves that explain a measured ΔR2* curve. */
import { deconvolver } from './deconvolution.ts';
import { meanStep } from './sliceTable.ts';
import type { BolusTiming } from './timing.ts';

/**
 * The fit has three unknowns, so three points would be met exactly, whatever their noise.
 */
const FEWEST_POINTS = 4;

function determinant([a, b, c]: readonly number[][]): number {
  const minor = (i: number, j: number) => b![i]! * c![j]! - b![j]! * c![i]!;
  return a![0]! * minor(1, 2) - a![1]! * minor(0, 2) + a![2]! * minor(0, 1);
}

/**
 * Cramer's rule: each unknown is the determinant with its column replaced by the right side,
 * divided by the whole one.
 */
function solve3(matrix: readonly number[][], right: readonly number[]): number[] | null {
  const whole = determinant(matrix);
  if (!whole) return null;
  return right.map((_, column) => determinant(matrix.map((row, i) => row.with(column, right[i]!))) / whole);
}

/** The first pass without recirculation, as K · τ^α · e^(−τ/β): its logarithm is linear in ln K, α and 1/β. */
export function gammaFit(
  curve: readonly number[],
  t: readonly number[],
  { arrival, end }: Pick<BolusTiming, 'arrival' | 'end'>,
): number[] | null {
  // Time runs from the phase before arrival, so the arrival itself has a positive τ and a finite
  // logarithm. `arrival` must be at least 1.
  const since = t.map((time) => time - t[arrival - 1]!);
  const points = since.flatMap((tau, i) =>
    i >= arrival && i <= end && curve[i]! > 0 && tau > 0 ? [[1, Math.log(tau), -tau, Math.log(curve[i]!)]] : [],
  );
  if (points.length < FEWEST_POINTS) return null;
  // Normal equations of the least squares fit; their matrix is symmetric, so these columns can
  // serve as rows.
  const sums = (j: number) => [0, 1, 2].map((i) => points.reduce((sum, point) => sum + point[i]! * point[j]!, 0));
  // A singular system falls back to zeros, which the next check rejects.
  const [level = 0, rise = 0, decay = 0] = solve3([sums(0), sums(1), sums(2)], sums(3)) ?? [];
  if (!(rise > 0 && decay > 0)) return null;
  return since.map((tau) => (tau > 0 ? Math.exp(level + rise * Math.log(tau) - tau * decay) : 0));
}

/** The curve that the artery and the computed residue make together. */
export function reconvolve(
  curve: readonly number[],
  aif: readonly number[],
  t: readonly number[],
  { skip }: Pick<BolusTiming, 'skip'>,
  svd: number,
): number[] {
  const dt = meanStep(t);
  const residue = deconvolver(aif, skip, dt, svd)(curve);
  return t.map((_, phase) => {
    let sum = 0;
    // Phases before `skip` are left out of the artery here as they were in the deconvolution.
    for (let from = skip; from <= phase; from++) sum += aif[from]! * residue[phase - from]! * dt;
    return Math.max(0, sum);
  });
}
