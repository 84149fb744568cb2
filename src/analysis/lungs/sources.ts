/** Which series the CT analyses can work on. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

const FEWEST_SLICES = 10;

export const isCtSeries = ({ images }: SeriesRecord): boolean => images[0]?.modality === 'CT';

export const readableImages = ({ images }: SeriesRecord): ImageRecord[] => images.filter(({ supported }) => supported);

export const isLungSource = (images: readonly ImageRecord[]): boolean =>
  images.length >= FEWEST_SLICES && images[0]!.colSpacing > 0;

/** The CTDIvol of each slice that has one, in mGy. */
export const ctdiValues = (images: readonly ImageRecord[]): number[] =>
  images.map(({ ctdiVol = 0 }) => ctdiVol).filter((value) => value > 0);
