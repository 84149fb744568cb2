/** Where and when a region is sampled in each phase. */
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { inCourse, pastMidnight, startOf } from '../../../dicom/grouping/phaseTimes.ts';

type Phase = Pick<SeriesRecord, 'images'>;

/** The image of each phase that lies at the level of `image`; by `index` where images have no place. */
export function slicesForRoi(phases: readonly Phase[], image: ImageRecord, index: number): (ImageRecord | null)[] {
  const normal = normalOf(image);
  if (!normal || !image.position) return phases.map(({ images }) => images[index] ?? null);
  const level = dot(image.position, normal);
  const tolerance = Math.max(0.5, (image.sliceThickness || 1) / 2);
  const away = ({ position }: ImageRecord) => (position ? Math.abs(dot(position, normal) - level) : Infinity);
  return phases.map(({ images }) =>
    images.reduce<ImageRecord | null>(
      (best, one) => (away(one) <= tolerance && (!best || away(one) < away(best)) ? one : best),
      null,
    ),
  );
}

function subtractionTimes(phases: readonly SeriesRecord[]): number[] | null {
  const starts = phases.map((phase) => startOf(phase) ?? Number.NaN);
  return inCourse(starts) ? pastMidnight(starts).map((start) => start - starts[0]!) : null;
}

/** Seconds from the first phase with contrast; null unless every phase has its time. */
export function timesOf(phases: readonly SeriesRecord[]): number[] | null {
  const times = phases[0]?.subtraction ? subtractionTimes(phases) : phases.map((one) => one.phaseTime ?? Number.NaN);
  return times?.every(Number.isFinite) ? times : null;
}
