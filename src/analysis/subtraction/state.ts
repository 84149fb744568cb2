/** The subtraction window's state: what the doctor chose, and the results of that choice. */
import type { PhaseList, SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { latestRecord } from '../../viewer/launcher/seriesChoice.ts';
import { removeMaps } from '../derivedMaps/placing.ts';
import { areSeparate, candidatesOf } from './candidates.ts';
import { compare, type SubtractionCheck } from './core/compare.ts';
import { dynamicPlan } from './core/maskPlan.ts';
import type { ChosenPair, SubtractionEntry } from './entry.ts';

/** The phases of one dynamic, or any separate series. */
export type Mode = 'dyn' | 'man';

interface Choice {
  mask: SeriesRecord | null;
  /** UIDs of the contrast series. */
  picked: Set<string>;
}

export interface Result extends SubtractionEntry {
  /** Shows it in the study until it is saved or dropped. */
  preview: SeriesRecord;
}

interface SubtractionState extends Record<Mode, Choice> {
  mode: Mode;
  dynamic: PhaseList | null;
  results: Result[];
  current: Result | undefined;
  /** Grows with every change of choice. Work of an older generation ends at its next wait. */
  generation: number;
  /** A computation waits or runs. */
  busy: boolean;
  /** Ends when the running save does, whatever its outcome. */
  saving: Promise<void> | undefined;
  saved: boolean;
  /** Of the series that this window saved: it doesn't list them, but their numbers are taken. */
  savedNumbers: Set<number>;
  /** Negative values are shown too. */
  wide: boolean;
}

export const state: SubtractionState = {
  mode: 'dyn',
  dynamic: null,
  dyn: { mask: null, picked: new Set() },
  man: { mask: null, picked: new Set() },
  results: [],
  current: undefined,
  generation: 0,
  busy: false,
  saving: undefined,
  saved: false,
  savedNumbers: new Set(),
  wide: false,
};

export const toolStudy = (): StudyRecord | undefined => app.toolSeries && studyOf(latestRecord(app.toolSeries));

export const choice = (): Choice => state[state.mode];

/** Gives the question to ask after each wait. */
export function thisGeneration(): () => boolean {
  const { generation } = state;
  return () => generation === state.generation && !!toolStudy();
}

/** Begins a new generation, without results. */
export function invalidate(): void {
  removeMaps(state.results.map(({ preview }) => preview));
  Object.assign(state, {
    generation: state.generation + 1,
    busy: false,
    saved: false,
    results: [],
    current: undefined,
  });
}

const checks = new WeakMap<SeriesRecord, WeakMap<SeriesRecord, SubtractionCheck>>();

export function checkOf(mask: SeriesRecord, contrast: SeriesRecord): SubtractionCheck {
  const known = checks.get(mask) ?? new WeakMap<SeriesRecord, SubtractionCheck>();
  checks.set(mask, known);
  if (!known.has(contrast)) known.set(contrast, compare(mask.images, contrast.images, areSeparate({ mask, contrast })));
  return known.get(contrast)!;
}

/** The series among which the mode has its mask and its contrast series. */
export const modeSeries = (): SeriesRecord[] =>
  state.mode === 'dyn' ? (state.dynamic ?? []) : candidatesOf(toolStudy());

export const contrastCandidates = (): SeriesRecord[] => modeSeries().filter((series) => series !== choice().mask);

/** The pairs to subtract now. What is picked but can't be compared with the mask stays out. */
export function selection(): ChosenPair[] {
  const { mask, picked } = choice();
  if (!mask) return [];
  return contrastCandidates().flatMap((contrast) => {
    const check = picked.has(contrast.uid) && checkOf(mask, contrast);
    return check && check.problem === undefined ? [{ mask, contrast, check }] : [];
  });
}

export const uidsOf = (series: readonly SeriesRecord[]): Set<string> => new Set(series.map(({ uid }) => uid));

export function setDynamic(phases: PhaseList | null): void {
  const { mask, post } = dynamicPlan(phases ?? [], toolStudy()?.series);
  state.dynamic = phases;
  state.dyn = { mask, picked: uidsOf(post) };
}

/** In a dynamic the phases after the mask get picked; the doctor may tick earlier ones. */
export function setMask(mask: SeriesRecord): void {
  const phases = state.mode === 'dyn' ? modeSeries() : [];
  state[state.mode] = { mask, picked: uidsOf(phases.slice(phases.indexOf(mask) + 1)) };
}
