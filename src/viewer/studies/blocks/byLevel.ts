/** Joins blocks that lie at separate levels of the patient, from head to feet. */

import { centreOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import type { JoinedBlocks } from './scroll.ts';

const LEAST_STEP_MM = 1;
/** Neighbours may shift across the plane as the spine curves, and further where levels lie far apart. */
const USUAL_SHIFT_MM = 15;
const SHIFT_PER_STEP = 1.5;

interface Slice {
  image: ImageRecord;
  block: SeriesRecord;
  centre: PatientPoint;
}

const sliceOf = (image: ImageRecord, block: SeriesRecord): Slice => ({
  image,
  block,
  centre: centreOf(image as PlacedImage),
});

const acquisition = ({ image }: Slice) =>
  JSON.stringify([image.seriesUid, image.seriesNumber, image.acquisitionNumber]);

/** One acquisition may come back to a level; two of them on one level repeat each other. */
function areSeparate(slices: Slice[]): boolean {
  const ranges = [...groupBy(slices, acquisition).values()].map((own) => {
    const levels = own.map(({ centre }) => centre[2]);
    return { low: Math.min(...levels), high: Math.max(...levels) };
  });
  ranges.sort((a, b) => a.low - b.low);
  return ranges.every(({ low }, i) => i === 0 || low >= ranges[i - 1]!.high + LEAST_STEP_MM);
}

function followOn(upper: Slice, lower: Slice): boolean {
  const step = upper.centre[2] - lower.centre[2];
  const shift = Math.hypot(upper.centre[0] - lower.centre[0], upper.centre[1] - lower.centre[1]);
  return step >= LEAST_STEP_MM && shift <= Math.max(USUAL_SHIFT_MM, SHIFT_PER_STEP * step);
}

export function joinByLevel(blocks: SeriesRecord[]): JoinedBlocks | null {
  if (blocks.length < 2) return null;
  const slices = blocks.flatMap((block) => block.images.map((image) => sliceOf(image, block)));
  if (!slices.every(({ centre }) => centre.every(Number.isFinite)) || !areSeparate(slices)) return null;
  slices.sort((a, b) => b.centre[2] - a.centre[2]);
  if (!slices.every((slice, i) => i === 0 || followOn(slices[i - 1]!, slice))) return null;
  // A block comes where its highest slice does.
  return { images: slices.map(({ image }) => image), blocks: [...new Set(slices.map(({ block }) => block))] };
}
