/**
 * The lumen of a whole vessel. On CT one section can't tell the contrast level where the lumen is a few voxels wide:
 * it would take the plaque's, and cut the rest of the lumen off as calcium. So the level comes from many sections.
 */
import { distance } from '../../base/geometry/vectors.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { lumenAt, lumenOwn } from './lumenAt.ts';
import type { LumenSection, SectionFrame } from './lumenSection.ts';
import { atFraction, sortedFinite } from './values.ts';

/** Null where nothing is to be measured, such as on a bridge across an occlusion. */
export type Frames = readonly (SectionFrame | null)[];

const LEVEL_REACH_MM = 25;
/** With fewer sections in reach, the nearest ones count instead. */
const ENOUGH = 7;
const NEAREST = 9;
const FEWEST = 3;

/** Each section's distance along the vessel from the first that has a frame. */
export function lumenPos(frames: Frames): number[] {
  let mm = 0;
  let previous: SectionFrame | null = null;
  return frames.map((frame) => {
    if (frame && previous) mm += distance(previous.c, frame.c);
    previous = frame ?? previous;
    return mm;
  });
}

/** The vessel's contrast level at section `s`, from the sections' own brightness and positions; NaN when unknown. */
export function lumenLevel(own: ArrayLike<number>, pos: ArrayLike<number>, s: number): number {
  const measured = Array.from(own, (value, j) => ({ value, away: Math.abs(pos[j]! - pos[s]!) })).filter(({ value }) =>
    Number.isFinite(value),
  );
  let near = measured.filter(({ away }) => away <= LEVEL_REACH_MM);
  if (near.length < ENOUGH) near = measured.sort((a, b) => a.away - b.away).slice(0, NEAREST);
  return near.length < FEWEST ? Number.NaN : atFraction(sortedFinite(near.map(({ value }) => value)), 0.75);
}

/** In one go. Whoever needs pauses calls `lumenOwn`, `lumenLevel` and `lumenAt` section by section. */
export function lumenAlong(volume: Volume, frames: Frames, ct = false): (LumenSection | null)[] {
  const own = frames.map((frame) => (ct && frame ? lumenOwn(volume, frame) : Number.NaN));
  const pos = lumenPos(frames);
  return frames.map(
    (frame, s) => frame && lumenAt(volume, frame.c, frame.u, frame.v, ct, { level: lumenLevel(own, pos, s) }),
  );
}
