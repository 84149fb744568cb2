import type { SeriesRecord } from '../../base/records/series.ts';
import { isComputed } from '../header/imageTypes.ts';

/** Some scanners write a b-value only where there is one: the images beside those have 0. */
export function fillPlainDiffusion({ images }: SeriesRecord): void {
  const weighted = images.find(({ bValue = 0 }) => bValue > 0);
  if (!weighted || images.some(({ bValue }) => bValue === 0)) return;
  for (const image of images) {
    const alike = (['echoTime', 'rows', 'cols'] as const).every((field) => image[field] === weighted[field]);
    if (image.bValue === undefined && alike && !image.isAdc && !image.isEadc && !isComputed(image)) image.bValue = 0;
  }
}
