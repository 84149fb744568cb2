/** A vessel's centre line with its cross-sections, and the lumen outlined on them. */

import { add, distance, dot, moved } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { Bridge } from '../../../base/records/vessels.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { figure } from '../../../kit/wording/numbers.ts';
import type { CurveSamples } from '../../../volumes/curveSamples.ts';
import type { Frames } from '../../../volumes/vessels/lumenAlong.ts';
import type { LumenSection, SectionFrame } from '../../../volumes/vessels/lumenSection.ts';
import { type WallBands, wallAt } from '../../../volumes/vessels/wallAt.ts';

export interface VesselLine extends CurveSamples {
  /** The curve's sample of each section. */
  idx: readonly number[];
}

export interface Lumen extends LumenSection {
  /** Corrected by hand. */
  edited?: boolean;
  /** Kept until the contour changes; see `wallOf`. */
  wall?: WallBands;
}

/** By section: undefined while it waits to be outlined, null where there is no lumen. */
export type Lumens = (Lumen | null | undefined)[];

export interface OutlinedLine {
  line: VesselLine;
  Q: Lumens;
  frames: Frames;
}

/** No lumen is measured this near to a bridge. */
const BRIDGE_REACH_MM = 1.5;

export const num = (value: number | undefined, digits = 1): string => figure(value, digits);

/** Millimetres from the line's start. */
export const levelOf = ({ idx, step }: VesselLine, s: number): number => idx[s]! * step;
export const cmAt = (line: VesselLine, s: number): string => num(levelOf(line, s) / 10);
export const apart = (line: VesselLine, s: number, t: number): number => Math.abs(levelOf(line, s) - levelOf(line, t));
export const pointOf = ({ C, idx }: VesselLine, s: number): PatientPoint => C[idx[s]!]!;

export const isOutlined = (lumen: Lumens[number]): lumen is Lumen => !!lumen && Number.isFinite(lumen.area);

/** Only a section on a bridge has no plane to be outlined in. */
export const isOccluded = ({ frames }: OutlinedLine, s: number): boolean => frames[s] === null;

/** The sections from one to another, both included, in that order. */
export function sectionsFrom(from: number, to: number): number[] {
  return Array.from({ length: Math.abs(to - from) + 1 }, (_, i) => from + i * Math.sign(to - from));
}

/** The first of the items with the lowest score. */
export function leastBy<T>(items: readonly T[], score: (item: T) => number): T | undefined {
  let [best, least]: [T | undefined, number] = [undefined, Number.POSITIVE_INFINITY];
  for (const item of items) {
    const value = score(item);
    if (value < least) [best, least] = [item, value];
  }
  return best;
}

export const mean = (values: readonly number[]): number => values.reduce((sum, one) => sum + one, 0) / values.length;

/** Stored with every measure, to tell whether it still fits the line. */
export const curveKey = ({ C }: CurveSamples): string => `${C.length}|${C[0]!.join()}|${C.at(-1)!.join()}`;

export function frameOf({ C, U, B, idx }: VesselLine, s: number): SectionFrame {
  const i = idx[s]!;
  return { c: C[i]!, u: U[i]!, v: B[i]! };
}

function awayFromBridge(point: PatientPoint, [from, to]: Bridge): number {
  const span = add(to, from, -1);
  const part = dot(add(point, from, -1), span) / (dot(span, span) || 1);
  return distance(point, moved(from, span, clamp(part, 0, 1)));
}

export function framesOf(line: VesselLine, bridges: readonly Bridge[]): Frames {
  return line.idx.map((_, s) => {
    const frame = frameOf(line, s);
    return bridges.some((bridge) => awayFromBridge(frame.c, bridge) <= BRIDGE_REACH_MM) ? null : frame;
  });
}

/** A very long line keeps its number of samples when a point of it moves, so its key alone does not tell. */
export function runsThrough(line: VesselLine, frames: Frames): boolean {
  return frames.length === line.idx.length && frames.every((one, s) => !one || !distance(one.c, pointOf(line, s)));
}

export function wallOf(volume: Volume, lumen: Lumen): WallBands {
  lumen.wall ??= wallAt(volume, lumen);
  return lumen.wall;
}
