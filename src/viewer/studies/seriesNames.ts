import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { numberedSeriesTitle } from '../display/names.ts';

/** Parts of one stored series share its name and number; this tells them apart. */
export function partOf({ desc, images, blocks }: SeriesRecord): string {
  if (blocks) return T('Все блоки');
  const stored = images[0]?.seriesDesc ?? '';
  return desc.startsWith(`${stored} · `) ? T(desc.slice(stored.length + 3)) : '';
}

/** The description with the program's own words in it, such as the phase, translated. */
export function translatedDesc(series: SeriesRecord): string {
  const part = partOf(series);
  return part ? [series.images[0]?.seriesDesc, part].filter(Boolean).join(' · ') : series.desc;
}

/** What the phases or b-values of a group have in common; otherwise the series' own description. */
export const groupDesc = (series: SeriesRecord): string =>
  ((series.phases ?? series.bGroup) && series.images[0]?.seriesDesc) || translatedDesc(series);

/** As lists of series name them. */
export function listedName(series: SeriesRecord): string {
  const name = [numberedSeriesTitle(series), partOf(series)].filter(Boolean).join(' · ');
  return `${name} / ${T(`${series.images.length} изобр.`)}`;
}
