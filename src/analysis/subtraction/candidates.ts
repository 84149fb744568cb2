/** What a study offers for subtraction. */
import type { PhaseList, SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { isDsc } from '../../dicom/recognising/dynamics.ts';
import { inputProblem } from './core/inputs.ts';
import type { SeriesPair } from './names.ts';

/** The test reads every image, and menus ask at every refresh. */
const judged = new WeakMap<SeriesRecord, boolean>();

export function isCandidate(series: SeriesRecord): boolean {
  if (!judged.has(series)) judged.set(series, !inputProblem(series) && !isDsc(series));
  return judged.get(series)!;
}

export const candidatesOf = (study: StudyRecord | undefined): SeriesRecord[] => study?.series.filter(isCandidate) ?? [];

export function dynamicsOf(study: StudyRecord | undefined): PhaseList[] {
  const groups = new Set(study?.series.flatMap(({ phases }) => (phases ? [phases] : [])));
  return [...groups].filter((phases) => isCandidate(phases[0]!));
}

/** They are no phases of one dynamic. */
export const areSeparate = ({ mask, contrast }: SeriesPair): boolean => !mask.phases || mask.phases !== contrast.phases;
