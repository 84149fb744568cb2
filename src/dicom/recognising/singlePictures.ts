import type { SeriesRecord } from '../../base/records/series.ts';

/** Radiographs, ultrasound, photographs: each tells by itself, and none lies in the patient beside the next. */
export const areSinglePictures = ({ images }: SeriesRecord): boolean => images.every(({ position }) => !position);
