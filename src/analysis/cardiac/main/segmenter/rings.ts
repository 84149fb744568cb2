/** Closed lines as radii along evenly spread rays from a centre. */
import type { Point } from '../../shared/view.ts';
import { rasterize } from '../../shortAxis/core/cellEdits.ts';
import type { Mask } from '../../shortAxis/core/labels.ts';
import { type Plane, quantile, signalAt } from './planes.ts';

const RAYS = 64;
/** Millimetres between the samples of a ray. */
export const STEP = 0.5;

export const DIRECTIONS = Array.from({ length: RAYS }, (_, ray): Point => {
  const angle = (ray / RAYS) * 2 * Math.PI;
  return [Math.cos(angle), Math.sin(angle)];
});

const SINES = DIRECTIONS.map(([, sine]) => sine);

export const onRay = ([x, y]: Point, ray: number, radius: number): Point => [
  x + DIRECTIONS[ray]![0] * radius,
  y + DIRECTIONS[ray]![1] * radius,
];

/** The signals along a ray between two radii. */
export function profile(plane: Plane, [x, y]: Point, ray: number, from: number, to: number): number[] {
  const [dx, dy] = DIRECTIONS[ray]!;
  const signals: number[] = [];
  for (let radius = from; radius <= to; radius += STEP) signals.push(signalAt(plane, x + dx * radius, y + dy * radius));
  return signals;
}

export const ringMask = (centre: Point, radii: readonly number[]): Mask =>
  rasterize(radii.map((radius, ray) => onRay(centre, ray, radius)));

/** A weighted mean over about `width` rays to either side. */
export function smoothed(values: readonly number[], width: number, weights = values.map(() => 1)): number[] {
  const kernel = values.map((_, apart) => Math.exp(-((Math.min(apart, RAYS - apart) / width) ** 2) / 2));
  return values.map((_, ray) => {
    let [sum, total] = [0, 0];
    weights.forEach((weight, other) => {
      const share = weight * kernel[Math.abs(other - ray)]!;
      if (share) [sum, total] = [sum + share * values[other]!, total + share];
    });
    return sum / total;
  });
}

/** A smooth line through most of the values. NaN stands for none; values beyond `tolerance` lose their say. */
export function robustLine(values: readonly number[], width: number, tolerance: number): number[] {
  const median = quantile(values.filter(Number.isFinite), 0.5);
  let line = values.map(() => median);
  for (let round = 0; round < 3; round++) {
    const weights = values.map((value, ray) => 1 / (1 + ((value - line[ray]!) / tolerance) ** 4) || 0);
    line = smoothed(values, width, weights);
  }
  return line;
}

/** The radii of the convex hull: every dent is bridged by a chord. */
export function convex(radii: readonly number[]): number[] {
  const hull = [...radii];
  for (let from = 0; from < RAYS; from++)
    for (let span = 2; span < RAYS / 2; span++) {
      const [a, b] = [radii[from]!, radii[(from + span) % RAYS]!];
      for (let k = 1; k < span; k++) {
        const chord = (a * b * SINES[span]!) / (a * SINES[k]! + b * SINES[span - k]!);
        if (chord > hull[(from + k) % RAYS]!) hull[(from + k) % RAYS] = chord;
      }
    }
  return hull;
}

/** The centre of the circle that fits the radii best. */
export function centreOf(centre: Point, radii: readonly number[]): Point {
  const shift = (axis: 0 | 1) => radii.reduce((sum, radius, ray) => sum + radius * DIRECTIONS[ray]![axis], 0);
  return [centre[0] + (2 * shift(0)) / RAYS, centre[1] + (2 * shift(1)) / RAYS];
}
