/** Changes to the points of a centre line. Each gives a new list. */

import { add, distance, moved } from '../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { Bridge } from '../../../base/records/vessels.ts';
import { leastBy, sectionsFrom } from './line.ts';

type Points = readonly PatientPoint[];

export const POINT_EVERY_MM = 4;
/** A point this near to a new end would only bend the curve there. */
const AT_END_MM = 0.5;

export const nearestIndex = (points: Points, to: PatientPoint): number =>
  leastBy([...points.keys()], (i) => distance(points[i]!, to))!;

/** The part of the line from `a` to `b`. */
export function shortened(points: Points, a: PatientPoint, b: PatientPoint): PatientPoint[] {
  const between = sectionsFrom(nearestIndex(points, a), nearestIndex(points, b)).slice(1, -1);
  const kept = between.map((i) => points[i]!).filter((p) => Math.min(distance(p, a), distance(p, b)) > AT_END_MM);
  return [a, ...kept, b];
}

/** The last point, unless the first is nearer. */
export function nearerEnd(points: Points, to: PatientPoint): PatientPoint {
  const [first, last] = [points[0]!, points.at(-1)!];
  return distance(first, to) < distance(last, to) ? first : last;
}

/** `path` leads away from `end`, one of the line's own end points. */
export function extended(points: Points, end: PatientPoint, path: Points): PatientPoint[] {
  return end === points.at(-1) ? [...points, ...path] : [...path.toReversed(), ...points];
}

/** Even steps from one point, which is left out, to another. */
export function straightPath(from: PatientPoint, to: PatientPoint): PatientPoint[] {
  const count = Math.max(1, Math.round(distance(from, to) / POINT_EVERY_MM));
  return Array.from({ length: count }, (_, i) => moved(from, add(to, from, -1), (i + 1) / count));
}

const LOOK_EVERY_MM = 0.5;

/** What of the way from one point to another holds no contrast: a click beyond an occlusion lies somewhere in the lumen. */
export function emptyPart(
  from: PatientPoint,
  to: PatientPoint,
  isFilled: (point: PatientPoint) => boolean,
): Bridge | null {
  const count = Math.ceil(distance(from, to) / LOOK_EVERY_MM);
  const way = Array.from({ length: count + 1 }, (_, i) => moved(from, add(to, from, -1), i / count));
  const empty = way.filter((point) => !isFilled(point));
  return empty.length ? [empty[0]!, empty.at(-1)!] : null;
}

/** Its point nearest to `from` moves as far as `to` lies from there. */
export function recentred(points: Points, from: PatientPoint, to: PatientPoint): PatientPoint[] {
  const nearest = nearestIndex(points, from);
  return points.with(nearest, moved(points[nearest]!, add(to, from, -1), 1));
}
