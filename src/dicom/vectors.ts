/** Sums with directions and places in the patient. */
import type { Vector } from '../records/points.ts';

export type Triple = readonly [x: number, y: number, z: number];

export function vecCross(a: Triple, b: Triple): Vector {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

export function vecDot(a: Triple, b: Triple): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

/** a + b × factor */
export function vecAdd(a: Triple, b: Triple, factor = 1): Vector {
  return [a[0] + b[0] * factor, a[1] + b[1] * factor, a[2] + b[2] * factor];
}

export function vecDistance(a: Triple, b: Triple): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

/** No component differs by more than the tolerance. */
export function vecClose(a: Triple, b: Triple, tolerance: number): boolean {
  return a.every((value, axis) => Math.abs(value - b[axis]!) <= tolerance);
}
