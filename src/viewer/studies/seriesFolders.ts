/** How the series of a study are gathered into the folders and single entries of the series column. */

import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { use } from '../../kit/registry.ts';
import { plural } from '../../kit/wording/plural.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    Adc: { findScanner(series: SeriesRecord): SeriesRecord | null | undefined };
  }
}

export interface SeriesFolder {
  /** Empty for what is listed as one series. */
  id: string;
  kind: 'blocks' | 'dyn' | 'dwi' | 'echo' | 'single' | 'pick';
  /** Stands for the folder. */
  main: SeriesRecord;
  members: SeriesRecord[];
  /** What opens in viewports of its own, where that isn't every member. */
  open?: SeriesRecord[];
}

const isMap = ({ images }: SeriesRecord) => !!images[0]?.isAdc;

/** The scanner's own ADC map of a DWI; it is looked for once. */
export function scannerAdc(series: SeriesRecord): SeriesRecord | null {
  const adc = use('Adc');
  if (series.scannerAdc === undefined && adc) series.scannerAdc = adc.findScanner(series) ?? null;
  return series.scannerAdc ?? null;
}

function diffusionFolder(group: NonNullable<SeriesRecord['bGroup']>, placed: Set<SeriesRecord>): SeriesFolder {
  const maps = [scannerAdc(group[0]!), group.adc].filter((map) => !!map && !placed.has(map)) as SeriesRecord[];
  return { id: `dwi:${group[0]!.uid}`, kind: 'dwi', main: group.at(-1)!, members: [...group, ...new Set(maps)] };
}

/** Echoes and repeats that are listed as one series. */
function listedTogether(series: SeriesRecord): SeriesRecord[] | undefined {
  const { blocks, phases, bGroup, linkedEchoes, echoGroup, repeatGroup } = series;
  return blocks || phases || bGroup ? undefined : (linkedEchoes && echoGroup) || repeatGroup;
}

/** The series under whose entry in the column a series is found. */
export const listedUnder = (series: SeriesRecord): SeriesRecord => listedTogether(series)?.[0] ?? series;

function folderOf(series: SeriesRecord, placed: Set<SeriesRecord>): SeriesFolder | null {
  const { blocks, phases, bGroup } = series;
  if (blocks)
    return { id: `blocks:${series.uid}`, kind: 'blocks', main: series, members: [series, ...blocks], open: blocks };
  if (phases) return { id: `dyn:${phases[0]!.uid}`, kind: 'dyn', main: phases[0]!, members: [...phases] };
  if (bGroup) return diffusionFolder(bGroup, placed);
  const together = listedTogether(series);
  if (together) return { id: '', kind: 'echo', main: together[0]!, members: [...together] };
  return series.blockOf ? null : { id: '', kind: 'single', main: series, members: [series] };
}

export function seriesGroups(study: StudyRecord): SeriesFolder[] {
  const placed = new Set<SeriesRecord>();
  const folders: SeriesFolder[] = [];
  for (const series of study.series) {
    if (placed.has(series)) continue;
    const folder = folderOf(series, placed);
    if (!folder) continue;
    for (const member of folder.members) placed.add(member);
    folders.push(folder);
  }
  // A map may stand in the study before the diffusion series that it belongs to.
  const diffusion = new Set(folders.flatMap(({ kind, members }) => (kind === 'dwi' ? members : [])));
  return folders.filter(({ kind, main }) => kind !== 'single' || !diffusion.has(main));
}

/** What the column says about a folder beside its name. */
export function groupDetails({ kind, main, members }: SeriesFolder): string {
  if (kind === 'dwi') {
    const values = (main.bGroup ?? []).map(({ bValue }) => bValue ?? '?').join(', ');
    return `b=${values}${members.some((one) => isMap(one) || one.derived) ? ' + ADC' : ''}`;
  }
  if (kind !== 'dyn') return '';
  const n = members.length;
  return `${T(`${n} ${plural(n, 'фаза', 'фазы', 'фаз')}`)}${main.cardiac ? ' R-R' : ''}`;
}
