import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

/** Radiographs, ultrasound, photographs: each tells by itself, and none lies in the patient beside the next. */
export const areSinglePictures = ({ images }: SeriesRecord): boolean => images.every(({ position }) => !position);

/** Beside these the next one was exposed anew, and its file names another window. The slices of a stack share one. */
export const hasOwnWindow = ({ radiograph, position, windowFromFile }: ImageRecord): boolean =>
  !!radiograph || (!position && !!windowFromFile);
