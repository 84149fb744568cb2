/** What is kept for each DWI: the options of its calculation, and how far its maps have come. */
import type { DiffusionGroup, SeriesRecord } from '../../base/records/series.ts';
import type { SaveState } from '../derivedMaps/saveButton.ts';
import type { FitLimits } from './fit.ts';

/** Above this b-value the signal no longer falls as one exponential. */
const HIGH_B = 1500;
export const DEFAULT_NOISE = 0.01;

export interface AdcOptions extends FitLimits {
  /** The b-values that go into the fit. */
  use: ReadonlySet<number>;
}

export interface DiffusionState extends SaveState {
  /** Replaced as a whole, so that a calculation keeps those that it began with. */
  options: AdcOptions;
  /** What the present maps were made from; `total` counts the slices of a full map. */
  made?: { bValues: number[]; total: number };
  building?: Promise<SeriesRecord | null>;
  /** The options changed since the maps were made. */
  dirty: boolean;
  /** The program has a calculation running. */
  busy: boolean;
  optionsOpen: boolean;
}

const states = new WeakMap<DiffusionGroup, DiffusionState>();

/** The members that were acquired, not computed by the scanner, in ascending b. */
export const measured = (group: DiffusionGroup): SeriesRecord[] =>
  group.filter(({ synthetic, bValue }) => !synthetic && Number.isFinite(bValue)).sort((a, b) => a.bValue! - b.bValue!);

export const bValuesOf = (members: readonly SeriesRecord[]): number[] => [
  ...new Set(members.map(({ bValue }) => bValue!)),
];

function defaultOptions(group: DiffusionGroup): AdcOptions {
  const all = bValuesOf(measured(group));
  const low = all.filter((b) => b <= HIGH_B);
  return { use: new Set(low.length > 1 ? low : all), noise: DEFAULT_NOISE, fit: 0 };
}

export function stateOf(group: DiffusionGroup): DiffusionState {
  const state = states.get(group) ?? {
    options: defaultOptions(group),
    dirty: false,
    busy: false,
    optionsOpen: false,
    saved: false,
    saving: false,
  };
  states.set(group, state);
  return state;
}

export const membersInUse = (group: DiffusionGroup): SeriesRecord[] =>
  measured(group).filter(({ bValue }) => stateOf(group).options.use.has(bValue!));

export const bValuesInUse = (group: DiffusionGroup): number[] => bValuesOf(membersInUse(group));

/** The maps on the screen stay until the doctor computes again. */
export function changeOptions(group: DiffusionGroup, change: Partial<AdcOptions>): void {
  const state = stateOf(group);
  Object.assign(state, { options: { ...state.options, ...change }, dirty: true, saved: false });
}

/** Empty when the map has every slice. */
export function partialText(group: DiffusionGroup): string {
  const slices = group.adc?.images.length ?? 0;
  const total = stateOf(group).made?.total ?? 0;
  return slices && slices < total ? `Рассчитана часть срезов ADC · ${slices} / ${total}` : '';
}
