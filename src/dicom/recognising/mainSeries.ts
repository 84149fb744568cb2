/** Which series of a study are looked at first. */
import type { SeriesRecord } from '../../base/records/series.ts';

const FEW_IMAGES = 3;
const AUXILIARY = /LOCALIZER|SCOUT|TOPO|SURVEY|DOSE|SCREEN ?SAVE|PROTOCOL/i;

/** Made for planning or as a record; nobody reads it first. */
export function auxiliarySeries({ localizer, images, desc }: SeriesRecord): boolean {
  const [first] = images;
  if (localizer || images.length < FEW_IMAGES || first?.samples === 3) return true;
  return AUXILIARY.test(`${first?.imageType ?? ''} ${desc}`);
}

export function mainFirst(series: readonly SeriesRecord[]): SeriesRecord[] {
  return [...series.filter((one) => !auxiliarySeries(one)), ...series.filter(auxiliarySeries)];
}
