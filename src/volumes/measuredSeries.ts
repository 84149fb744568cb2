import type { ImageRecord } from '../base/records/images.ts';
import type { SeriesRecord } from '../base/records/series.ts';
import { volumeGeometry } from './volumeGeometry.ts';

/** Blocks of a joined scroll that overlap, leave gaps or differ in their pixels: each can be a volume, but not all together. */
export const needsOneBlock = (series: SeriesRecord): boolean => !!series.blocks && !volumeGeometry(series);

/** The series in which a structure on this image is followed from slice to slice: of such a scroll the image's own block. */
export function measuredSeries(series: SeriesRecord, image: ImageRecord): SeriesRecord {
  if (!needsOneBlock(series)) return series;
  return series.blocks!.find(({ images }) => images.includes(image)) ?? series;
}
