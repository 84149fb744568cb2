/** What falsifies a velocity: an offset of the zero, and wrapping round beyond the VENC. */
import { cross, dot } from '../../../../base/geometry/vectors.ts';
import type { Vector } from '../../../../base/records/points.ts';
import { indicesOf, type Mask } from '../../shared/masks.ts';
import { centre, type Grid } from './outline.ts';

/** The offset at column x and row y is a + b·x + c·y cm/s. */
export interface BackgroundPlane {
  a: number;
  b: number;
  c: number;
}

const LEAST_SIGNAL_PIXELS = 200;
const LEAST_STILL_PIXELS = 100;

export const offsetOf = ({ a, b, c }: BackgroundPlane, x: number, y: number): number => a + b * x + c * y;

function meanImage(images: readonly ArrayLike<number>[]): Float64Array {
  const mean = new Float64Array(images[0]!.length);
  for (const image of images) for (let at = 0; at < mean.length; at++) mean[at]! += image[at]! / images.length;
  return mean;
}

const atShare = (values: ArrayLike<number>, share: number) =>
  Float64Array.from(values).sort()[Math.floor(share * values.length)]!;

/** Fitted to the calmest 30 % of the pixels that have a signal. Null when too little tissue stands still. */
export function staticPlane(vels: readonly Float32Array[], mags: readonly ArrayLike<number>[], { w }: Grid) {
  const [meanVelocity, meanSignal] = [meanImage(vels), meanImage(mags)];
  const cut = 0.15 * atShare(meanSignal, 0.99);
  const tissue = [...meanSignal.keys()].filter((at) => meanSignal[at]! > cut);
  if (tissue.length < LEAST_SIGNAL_PIXELS) return null;
  const unrest = tissue.map((at) => vels.reduce((sum, image) => sum + (image[at]! - meanVelocity[at]!) ** 2, 0));
  const calm = atShare(unrest, 0.3);
  const still = tissue.filter((_, i) => unrest[i]! <= calm);
  return still.length < LEAST_STILL_PIXELS ? null : fitPlane(still, meanVelocity, w);
}

/** Least squares, by Cramer's rule on the normal equations. */
function fitPlane(pixels: readonly number[], values: Float64Array, w: number): BackgroundPlane | null {
  const sumOf = (factor: (at: number) => number): Vector => {
    const sum: Vector = [0, 0, 0];
    for (const at of pixels) {
      sum[0] += factor(at);
      sum[1] += factor(at) * (at % w);
      sum[2] += factor(at) * Math.floor(at / w);
    }
    return sum;
  };
  const [ones, xs, ys] = [sumOf(() => 1), sumOf((at) => at % w), sumOf((at) => Math.floor(at / w))];
  const right = sumOf((at) => values[at]!);
  const determinant = (p: Vector, q: Vector, r: Vector) => dot(p, cross(q, r));
  const whole = determinant(ones, xs, ys);
  if (!(Math.abs(whole) > 1e-6)) return null;
  return {
    a: determinant(right, xs, ys) / whole,
    b: determinant(ones, right, ys) / whole,
    c: determinant(ones, xs, right) / whole,
  };
}

/** The region's mean velocity in each phase. */
export function meanIn(vels: readonly Float32Array[], region: Mask): number[] {
  const indices = indicesOf(region);
  return vels.map((image) => indices.reduce((sum, at) => sum + image[at]!, 0) / Math.max(1, indices.length));
}

/**
 * Corrects the values of the mask's pixels in place, and counts the corrections. Blood is slow at the wall and speeds up
 * smoothly, so each pixel is held against its corrected neighbours, from the outside inwards.
 */
export function unwrap(mask: Mask, w: number, values: number[], venc: number): number {
  const middle = centre(mask, w);
  if (!middle) return 0;
  const pixels = indicesOf(mask).map((at, i) => ({ at, i, x: at % w, y: Math.floor(at / w) }));
  const away = ({ x, y }: { x: number; y: number }) => (x - middle.x) ** 2 + (y - middle.y) ** 2;
  const worked = new Map<number, number>();
  let count = 0;
  for (const { at, i, x } of pixels.sort((a, b) => away(b) - away(a))) {
    const across = [-1, 0, 1].filter((dx) => x + dx >= 0 && x + dx < w);
    const near = [-w, 0, w].flatMap((down) => across.flatMap((dx) => worked.get(at + down + dx) ?? []));
    const reference = near.reduce((sum, value) => sum + value, 0) / near.length;
    for (; Math.abs(values[i]! - reference) > venc; count++) values[i]! -= Math.sign(values[i]! - reference) * 2 * venc;
    worked.set(at, values[i]!);
  }
  return count;
}
