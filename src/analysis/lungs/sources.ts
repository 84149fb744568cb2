/** Which series the CT analyses can work on. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { groupBy } from '../../dicom/grouping/lists.ts';
import { isCt, isOriginal } from '../../dicom/header/imageTypes.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';

const FEWEST_SLICES = 10;

export const isCtSeries = ({ images: [first] }: SeriesRecord): boolean => !!first && isCt(first);

/** The scanner's own slices, from head to feet. Reformats of them may stand in any plane, and have other gaps. */
export function isScan({ images: [first] }: Pick<SeriesRecord, 'images'>): boolean {
  const normal = first && normalOf(first);
  return !!first && isOriginal(first) && (!normal || planeOf(normal) === 'axial');
}

/** Of the series that fit, the largest scan; without one the largest reformat. */
export const largestScan = (study: Pick<StudyRecord, 'series'>, fits: (series: SeriesRecord) => boolean) =>
  bestSeries(study, (series) => isScan(series) && fits(series)) ?? bestSeries(study, fits);

/** The images of each place: some studies were stored twice under new names. */
const byPlace = ({ images }: SeriesRecord) => [...groupBy(images, (image) => image.position?.join() ?? image).values()];
export const placesOf = (series: SeriesRecord): number => byPlace(series).length;
export const readableImages = (series: SeriesRecord): ImageRecord[] =>
  byPlace(series).flatMap((images) => images.find(({ supported }) => supported) ?? []);

export const isLungSource = (images: readonly ImageRecord[]): boolean =>
  images.length >= FEWEST_SLICES && images[0]!.colSpacing > 0;

/** The CTDIvol of each slice that has one, in mGy. */
export const ctdiValues = (images: readonly ImageRecord[]): number[] =>
  images.map(({ ctdiVol = 0 }) => ctdiVol).filter((value) => value > 0);
