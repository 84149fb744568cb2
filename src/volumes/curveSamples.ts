/** A smooth curve through drawn points, cut into even samples that each know which way is along, across and deep. */
import { add, cross, direction, distance, dot, moved, rotate, unit } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';

export interface CurveSamples {
  /** Millimetres between samples. */
  step: number;
  /** Of the smooth curve, in millimetres. */
  length: number;
  /** The samples. */
  C: PatientPoint[];
  /** Along the curve. */
  T: Vector[];
  /** Across the straightened image. */
  U: Vector[];
  /** Into its depth: U × T. */
  B: Vector[];
}

/**
 * Tells a curve and its turn from others, for what is drawn on them: both ends, the middle and the direction across it
 * there, and the length. A shift that changes none of these by a tenth of a millimetre changes no picture either.
 */
export function nameOfCurve({ C, U, length }: CurveSamples): string {
  const middle = C.length >> 1;
  const places = [C[0]!, C[middle]!, C.at(-1)!].flat().map((mm) => mm.toFixed(1));
  return ['curve', ...places, ...U[middle]!.map((part) => part.toFixed(2)), length.toFixed(1)].join(',');
}

const PIECES_A_SPAN = 24;
const MOST_STEPS = 1200;
/** A length of exactly so many steps must not lose a sample by rounding. */
const ROUNDING = 1e-9;

/** A uniform Catmull–Rom spline: it passes through every point. */
function smoothCurve(points: readonly PatientPoint[]): PatientPoint[] {
  const at = (index: number) => points[Math.min(points.length - 1, Math.max(0, index))]!;
  const dense: PatientPoint[] = [];
  for (let span = 0; span < points.length - 1; span++) {
    const [p0, p1, p2, p3] = [at(span - 1), at(span), at(span + 1), at(span + 2)];
    for (let piece = 0; piece < PIECES_A_SPAN; piece++) {
      const t = piece / PIECES_A_SPAN;
      const coordinate = (axis: 0 | 1 | 2) => {
        const [a, b, c, d] = [p0[axis], p1[axis], p2[axis], p3[axis]];
        return b + 0.5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * b - a - 3 * c + d)));
      };
      dense.push([coordinate(0), coordinate(1), coordinate(2)]);
    }
  }
  return [...dense, points.at(-1)!];
}

/**
 * `sweep` is the direction across the image; the samples lie no closer than `finest` millimetres. The turn is about the
 * curve's own direction at each sample: one direction turned for all would run along the limbs of an arch.
 */
export function sampleCurve(points: readonly PatientPoint[], sweep: Vector, finest: number, turn = 0): CurveSamples {
  const dense = smoothCurve(points);
  const reached = [0];
  for (let i = 1; i < dense.length; i++) reached.push(reached[i - 1]! + distance(dense[i - 1]!, dense[i]!));
  const length = reached.at(-1)!;
  const step = Math.max(finest, length / MOST_STEPS);
  const count = Math.max(2, Math.floor(length / step + ROUNDING) + 1);
  const samples: CurveSamples = { step, length, C: [], T: [], U: [], B: [] };
  for (let i = 0, piece = 0; i < count; i++) {
    const mm = Math.min(length, i * step);
    while (piece < dense.length - 2 && reached[piece + 1]! < mm) piece++;
    const tangent = direction(dense[piece]!, dense[piece + 1]!);
    const across = rotate(unit(add(sweep, tangent, -dot(sweep, tangent))), tangent, turn);
    samples.C.push(moved(dense[piece]!, tangent, mm - reached[piece]!));
    samples.T.push(tangent);
    samples.U.push(across);
    samples.B.push(unit(cross(across, tangent)));
  }
  return samples;
}
