/** How the members of a group are called in a viewport's header and in its menu. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { currentLanguage, T } from '../../../i18n/language.ts';
import { numberedSeriesTitle, seriesTitle } from '../../display/names.ts';
import type { HeaderSeriesGroup } from '../../display/viewport/header.ts';
import { partOf } from '../seriesNames.ts';
import { isSeries, type Member } from './headerGroup.ts';

const place = (member: Member, members: readonly Member[]) => `${members.indexOf(member) + 1}/${members.length}`;

function headerMemberLabel(series: SeriesRecord, members: readonly Member[]): string {
  if (!series.linkedEchoes) return T(`фаза ${place(series, members)}`);
  const time = new Intl.NumberFormat(currentLanguage(), { maximumFractionDigits: 3 }).format(series.echoTime ?? 0);
  return T(`Эхо ${place(series, members)} · TE ${time} мс`);
}

export function headerGroupLabel(member: Member, { kind, members, combined }: HeaderSeriesGroup): string {
  if (kind === 'block') {
    if (member === combined) return T('Все блоки');
    const blocks = members.filter((one) => one !== combined);
    return T(`Блок ${place(member, blocks)}`);
  }
  const series = member as SeriesRecord;
  if (kind === 'b') return `b=${series.bValue ?? '?'}`;
  if (kind === 'part') return series.partLabel ? T(series.partLabel) : T(`часть ${place(series, members)}`);
  if (kind === 'result') return T(`Результат ${place(series, members)}`);
  if (kind === 'contrast') return T(`После контраста ${place(series, members)}`);
  return headerMemberLabel(series, members);
}

const countText = (count: number) => T(`${count} изобр.`);

/** Tells an echo from its neighbours; other series are known by their length. */
function details(series: SeriesRecord): string {
  const { linkedEchoes, echoGroup, images } = series;
  return linkedEchoes && echoGroup ? headerMemberLabel(series, echoGroup) : countText(images.length);
}

export const compareSeriesLabel = (series: SeriesRecord): [number: string, name: string, info: string] => [
  `№${series.number || '?'}`,
  seriesTitle(series),
  details(series),
];

export const seriesChoice = (series: SeriesRecord): string =>
  [numberedSeriesTitle(series), !series.linkedEchoes && partOf(series), details(series)].filter(Boolean).join(' · ');

export function memberChoice(member: Member, group: HeaderSeriesGroup): string {
  const rest = isSeries(member) ? numberedSeriesTitle(member) : countText(member.end - member.start);
  return `${headerGroupLabel(member, group)} · ${rest}`;
}
