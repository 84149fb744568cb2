/** The six maps, and the settings that they are computed with. */
import * as v from 'valibot';
import type { ArterialInput } from './arteries.ts';

export const MAPS = [
  { id: 'rcbv', name: 'rCBV', unit: 'отн.' },
  { id: 'rcbf', name: 'rCBF', unit: 'отн.' },
  { id: 'mtt', name: 'rMTT', unit: 'с' },
  { id: 'ttp', name: 'TTP', unit: 'с' },
  { id: 'pbp', name: 'PBP', unit: '%' },
  { id: 'tmax', name: 'Tmax', unit: 'с' },
] as const;

export type MapKind = (typeof MAPS)[number];
export type MapId = MapKind['id'];

/** With an artery these maps are absolute. */
const AIF_NAMES: Partial<Record<MapId, string>> = { rcbv: 'CBV', rcbf: 'CBF', mtt: 'MTT' };
const AIF_UNITS: Partial<Record<MapId, string>> = { rcbv: 'мл/100 г', rcbf: 'мл/100 г/мин' };

export const nameOf = ({ id, name }: MapKind, aif: boolean): string => (aif && AIF_NAMES[id]) || name;
export const unitOf = ({ id, unit }: MapKind, aif: boolean): string => (aif && AIF_UNITS[id]) || unit;

export interface PerfusionSettings {
  /** Of the brain mask, in percent of the bright end. */
  threshold: number;
  /** Radius of the blur. */
  kernel: number;
  /** Pixels with more than so many times the median blood volume leave the maps; 0 is off. */
  vessels: number;
  /** Phase indices; null is found automatically. */
  baseFrom: number | null;
  baseTo: number | null;
  end: number | null;
  leak: boolean;
  /** Frequencies of the artery below this percentage of the strongest are dropped. */
  svd: number;
  aif: ArterialInput | null;
}

export const DEFAULTS: Readonly<PerfusionSettings> = {
  threshold: 10,
  kernel: 0,
  vessels: 0,
  baseFrom: null,
  baseTo: null,
  end: null,
  leak: false,
  svd: 10,
  aif: null,
};

const between = (least: number, most: number) => v.pipe(v.number(), v.minValue(least), v.maxValue(most));

/** What suits any series; phases and arteries belong to one. */
const Stored = v.object({
  threshold: v.fallback(between(1, 50), DEFAULTS.threshold),
  kernel: v.fallback(v.picklist([0, 1, 2]), 0),
  vessels: v.fallback(between(0, 10), DEFAULTS.vessels),
  leak: v.fallback(v.boolean(), DEFAULTS.leak),
  svd: v.fallback(between(0, 100), DEFAULTS.svd),
});

export const storedText = (settings: PerfusionSettings): string => JSON.stringify(v.parse(Stored, settings));

/** The factory's settings under those that the doctor stored, as far as these can be read. */
export function settingsFrom(text: string): PerfusionSettings {
  const stored = v.safeParse(v.pipe(v.string(), v.parseJson(), Stored), text);
  return { ...DEFAULTS, ...(stored.success && stored.output) };
}
