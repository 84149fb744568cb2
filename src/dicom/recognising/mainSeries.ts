/** Which series of a study are looked at first. */
import type { SeriesRecord } from '../../base/records/series.ts';

const FEW_IMAGES = 3;
const AUXILIARY = /LOCALIZER|SCOUT|TOPO|SURVEY|DOSE|SCREEN ?SAVE|PROTOCOL/i;

/** Nothing of it can be shown: a segmentation, say, or pixels that nobody here decodes. */
const isBlank = ({ images }: SeriesRecord): boolean => images.length > 0 && images.every(({ supported }) => !supported);

/** Made for planning or as a record; nobody reads it first. */
export function auxiliarySeries(series: SeriesRecord): boolean {
  const { localizer, images, desc } = series;
  const [first] = images;
  if (localizer || images.length < FEW_IMAGES || first?.samples === 3 || isBlank(series)) return true;
  return AUXILIARY.test(`${first?.imageType ?? ''} ${desc}`);
}

/** A series without a picture is left out, unless there are no others. */
export function mainFirst(all: readonly SeriesRecord[]): SeriesRecord[] {
  const pictures = all.filter((one) => !isBlank(one));
  const series = pictures.length ? pictures : all;
  return [...series.filter((one) => !auxiliarySeries(one)), ...series.filter(auxiliarySeries)];
}
