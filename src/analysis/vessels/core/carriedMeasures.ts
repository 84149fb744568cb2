/** Measures stay at their places in the patient when their line is moved, extended or shortened. */

import { distance } from '../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { StentPoints, VesselMeasure } from '../../../base/records/vessels.ts';
import { leastBy, pointOf, type VesselLine } from './line.ts';

/** A level farther beyond the line's end is no longer on it. */
const BEYOND_MM = 2;

/** An end of a short part may lie this far from the samples of the whole line. */
const ON_LINE_MM = 0.1;

/**
 * A line that shares no point with the one before was drawn anew, perhaps along another vessel. What is left of a line
 * that was cut short may lie between two of its points.
 */
export function isSameVessel(
  points: readonly PatientPoint[],
  before: readonly PatientPoint[],
  { C }: Pick<VesselLine, 'C'>,
): boolean {
  const liesOnLine = (point: PatientPoint) => C.some((sample) => distance(sample, point) < ON_LINE_MM);
  return points.some((point) => before.includes(point)) || points.every(liesOnLine);
}

/** The section of a line that is nearest to a place in the patient. */
export function sectionAt(line: VesselLine, place: PatientPoint): number | undefined {
  const away = (s: number) => distance(pointOf(line, s), place);
  const nearest = leastBy([...line.idx.keys()], away)!;
  const atEnd = nearest === 0 || nearest === line.idx.length - 1;
  return atEnd && away(nearest) > BEYOND_MM ? undefined : nearest;
}

/** Tells where on `line` a section of the line before lies. */
export const carrier = (before: VesselLine, line: VesselLine) => (s: number) => sectionAt(line, pointOf(before, s));

/** Without a curve key, so that it is made again on the new line's contours. Null when a level of it is gone. */
export function carriedMeasure(made: VesselMeasure, carry: ReturnType<typeof carrier>): VesselMeasure | null {
  const [from, to] = [carry(made.a), carry(made.b)];
  if (from === undefined || to === undefined) return null;
  const [at, first] = [made.at, made.first].map((s) => (s === undefined ? undefined : carry(s)));
  return { ...made, a: Math.min(from, to), b: Math.max(from, to), at, first, key: '' };
}

export function carriedPoints(points: StentPoints, carry: ReturnType<typeof carrier>): StentPoints {
  const carried = Object.entries(points).map(([id, s]) => [id, carry(s)] as const);
  return Object.fromEntries(carried.filter(([, s]) => s !== undefined));
}
