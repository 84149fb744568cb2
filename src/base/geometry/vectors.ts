/** Sums with directions and places in the patient. */
import type { PatientPoint, Vector } from '../records/points.ts';

export type Triple = readonly [x: number, y: number, z: number];

export function cross(a: Triple, b: Triple): Vector {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

export function dot(a: Triple, b: Triple): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

/** a + b × factor */
export function add(a: Triple, b: Triple, factor = 1): Vector {
  return [a[0] + b[0] * factor, a[1] + b[1] * factor, a[2] + b[2] * factor];
}

/** The point that lies `x` steps of `a` and `y` steps of `b` from another. */
export function along(from: Triple, a: Triple, x: number, b: Triple, y: number): PatientPoint {
  return [from[0] + a[0] * x + b[0] * y, from[1] + a[1] * x + b[1] * y, from[2] + a[2] * x + b[2] * y];
}

export function distance(a: Triple, b: Triple): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

export function length(a: Triple): number {
  return Math.hypot(a[0], a[1], a[2]);
}

/** Turns a vector about an axis of length 1, counter-clockwise when looking against the axis. */
export function rotate(vector: Vector, axis: Vector, angle: number): Vector {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const side = cross(axis, vector);
  const along = dot(axis, vector) * (1 - cos);
  return vector.map((value, i) => value * cos + side[i]! * sin + axis[i]! * along) as Vector;
}

/** No component differs by more than the tolerance. */
export function isClose(a: Triple, b: Triple, tolerance: number): boolean {
  return a.every((value, axis) => Math.abs(value - b[axis]!) <= tolerance);
}

/** The same direction with length 1. A zero vector stays zero. */
export function unit(a: Triple): Vector {
  const size = length(a) || 1;
  return [a[0] / size, a[1] / size, a[2] / size];
}

/** From one point towards another, of length 1. */
export function direction(from: Triple, to: Triple): Vector {
  return unit(add(to, from, -1));
}

/** The point that lies `mm` along a direction of length 1 from another. */
export function moved(from: Triple, towards: Triple, mm: number): PatientPoint {
  return add(from, towards, mm) as PatientPoint;
}
