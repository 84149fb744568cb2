/** Correcting a lumen's contour by hand, and keeping the corrections. */

import { add, cross, dot } from '../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { ContourEdit } from '../../../base/records/vessels.ts';
import { lumenShape, RAY_ANGLE, RAY_COUNT, rayIndex } from '../../../volumes/vessels/lumenSection.ts';
import type { Lumen, Lumens } from './line.ts';

/** Rays to each side that the brush moves. */
const BRUSH = 2;
const LEAST_RADIUS_MM = 0.3;
/** Nearer to the centre a point has no direction. */
const DEAD_CENTRE_MM = 0.5;
/** A move over more rays than a quarter turn has passed through the middle. */
const LONGEST_SWEEP = RAY_COUNT / 4;
/** A stored contour that lies farther out of its section belongs to another line. */
const SAME_SECTION_MM = 0.5;

function takeRadii(lumen: Lumen): void {
  Object.assign(lumen, lumenShape(lumen), { edited: true, wall: undefined });
}

/** A point as its ray, with fractions, and its distance from the centre. */
function polar({ centre, u, v }: Lumen, point: PatientPoint): { ray: number; radius: number } {
  const from = add(point, centre, -1);
  const [x, y] = [dot(from, u), dot(from, v)];
  return { ray: rayIndex(Math.atan2(y, x) / RAY_ANGLE), radius: Math.hypot(x, y) };
}

function radiusAt(R: Float32Array, ray: number): number {
  const k = Math.floor(ray);
  return R[rayIndex(k)]! * (1 - (ray - k)) + R[rayIndex(k + 1)]! * (ray - k);
}

function brush(R: Float32Array, ray: number, target: number): void {
  const nearest = Math.round(ray);
  for (let k = nearest - BRUSH; k <= nearest + BRUSH; k++) {
    const share = Math.cos((((k - ray) / (BRUSH + 1)) * Math.PI) / 2) ** 2;
    const radius = R[rayIndex(k)]!;
    R[rayIndex(k)] = Math.max(LEAST_RADIUS_MM, radius + (target - radius) * share);
  }
}

/** One drag of a contour. It follows the mouse from where it was grabbed, without a jump. */
export class ContourStroke {
  readonly lumen: Lumen;
  moved = false;
  readonly #before: Lumen;
  readonly #grip: number;
  #ray: number;
  #radius: number;

  constructor(lumen: Lumen, grabbed: PatientPoint) {
    const { ray, radius } = polar(lumen, grabbed);
    this.lumen = lumen;
    this.#before = { edited: false, wall: undefined, ...lumen, R: lumen.R.slice() };
    this.#ray = ray;
    this.#radius = radiusAt(lumen.R, ray);
    this.#grip = radius - this.#radius;
  }

  /** False when the move is ignored. */
  moveTo(point: PatientPoint): boolean {
    const { ray, radius } = polar(this.lumen, point);
    const sweep = ((ray - this.#ray + 1.5 * RAY_COUNT) % RAY_COUNT) - RAY_COUNT / 2;
    if (radius < DEAD_CENTRE_MM || Math.abs(sweep) > LONGEST_SWEEP) return false;
    const target = radius - this.#grip;
    const steps = Math.max(1, Math.ceil(Math.abs(sweep)));
    for (let step = 1; step <= steps; step++) {
      const between = this.#radius + ((target - this.#radius) * step) / steps;
      brush(this.lumen.R, this.#ray + (sweep * step) / steps, Math.max(LEAST_RADIUS_MM, between));
    }
    this.#ray = ray;
    this.#radius = target;
    this.moved = true;
    takeRadii(this.lumen);
    return true;
  }

  undo(): void {
    Object.assign(this.lumen, this.#before);
  }
}

export function editsOf(Q: Lumens): ContourEdit[] {
  return Q.flatMap((lumen, s): ContourEdit[] =>
    lumen?.edited ? [[s, [...lumen.R], { centre: lumen.centre, u: lumen.u, v: lumen.v }]] : [],
  );
}

export function applyEdits(Q: Lumens, edits: readonly ContourEdit[]): void {
  for (const [s, radii, plane] of edits) {
    const lumen = Q[s];
    if (!lumen || radii.length !== RAY_COUNT) continue;
    const outOfPlane = plane ? dot(add(plane.centre, lumen.centre, -1), cross(lumen.u, lumen.v)) : 0;
    if (Math.abs(outOfPlane) > SAME_SECTION_MM) continue;
    Object.assign(lumen, plane, { R: Float32Array.from(radii) });
    takeRadii(lumen);
  }
}
