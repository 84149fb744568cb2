/**
 * Measurements as one slice shows them. What follows from the slice stands in the views that are made here: written into
 * the stored measurement it would differ from window to window, and each would save its own.
 */

import type { ImageRecord } from '../../base/records/images.ts';
import type { GrownRegion } from '../../base/records/measurements.ts';
import { cobbOnSlice } from './cobb.ts';
import type { Mark } from './shapes/mark.ts';
import type { Frame } from './slicePlanes.ts';
import { grownOnSlice } from './spatial/grownRegions.ts';
import { tttgPlace } from './tttg.ts';

/** Each ventricle's line lies on the slice where it was begun. */
export function chordSlices({ pts, sl }: Pick<Mark, 'pts' | 'sl'>, shown: number): number[] {
  return pts.map((_, i) => sl?.[i - (i % 2)] ?? shown);
}

function rvlvPlace({ index }: Pick<Frame, 'index'>, mark: Mark): Mark {
  const sl = chordSlices(mark, index);
  return { ...mark, sl, away: sl.map((slice) => slice !== index), labelOwner: mark };
}

/** What is drawn, valued and hit on the frame's slice; null when nothing of the measurement can be seen there. */
export function markOnSlice(frame: Frame, mark: Mark, image: ImageRecord, drafting = false): Mark | null {
  if (mark.type === 'cobb') return cobbOnSlice(frame, mark, drafting);
  if (mark.type === 'tttg') return tttgPlace(frame, mark, image);
  if (mark.type === 'rvlv') return rvlvPlace(frame, mark);
  if (mark.type === 'grow3d') return grownOnSlice(frame, mark as GrownRegion, image);
  return mark;
}
