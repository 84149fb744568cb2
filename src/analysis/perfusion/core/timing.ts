/** When the bolus passes, and what it does to a pixel's signal. */
import { clamp } from '../../../base/numbers.ts';
import { upperMedian } from '../../../dicom/grouping/lists.ts';
import type { Pixels } from './brain.ts';
import { lowestAt, meanOf } from './curves.ts';
import type { PerfusionSettings } from './settings.ts';

/** Phase indices. The baseline is `skip` to `baseEnd`, the first pass `arrival` to `end`, all four included. */
export interface BolusTiming {
  skip: number;
  baseEnd: number;
  arrival: number;
  /** The lowest mean signal. */
  peak: number;
  end: number;
  /** The mean brain curve, and its level before the bolus. */
  curve: readonly number[];
  b0: number;
  /** The doctor set no end, so each pixel may have a later one. */
  autoEnd: boolean;
}

/** The phases that tell the level and the noise before the bolus. */
const QUIET_PHASES = 5;
const SHORTEST_DECAY = 4;

export function timing(
  curve: readonly number[],
  settings: Pick<PerfusionSettings, 'baseFrom' | 'baseTo' | 'end'>,
): BolusTiming {
  const last = curve.length - 1;
  const skip = clamp(settings.baseFrom ?? 1, 0, last - 2);
  const quiet = curve.slice(skip, skip + QUIET_PHASES);
  const b0 = meanOf(quiet);
  const noise = Math.sqrt(meanOf(quiet.map((value) => (value - b0) ** 2)));
  const inBolus = b0 - Math.max(3 * noise, 0.02 * b0);

  let peak = lowestAt(curve, skip + 1);
  let arrival = peak;
  while (arrival > skip + 2 && curve[arrival - 1]! < inBolus) arrival--;
  const baseEnd = clamp(settings.baseTo ?? Math.max(skip + 1, arrival - 1), skip, last - 2);
  arrival = Math.max(arrival, baseEnd + 1);
  peak = Math.max(peak, arrival);
  const end = clamp(settings.end ?? peak + Math.max(SHORTEST_DECAY, peak - arrival), arrival + 1, last);
  return { skip, baseEnd, arrival, peak, end, curve, b0, autoEnd: settings.end === null };
}

/**
 * Contrast darkens the mean brain by at least this share. Without it, as in an fMRI, the signal stays within a percent
 * or drifts slowly.
 */
const LEAST_FALL = 0.03;
/** Bright phases before the steady state, as the smoothed curve holds them. */
const UNSTEADY_PHASES = 3;

/** Whether contrast passes at all. Most phases lie outside the bolus, so their median is the level that it falls from. */
export function hasBolus(curve: readonly number[]): boolean {
  const steady = curve.slice(UNSTEADY_PHASES);
  return Math.min(...steady) < (1 - LEAST_FALL) * upperMedian(steady);
}

/** ΔR2* in 1/s; 0 where there is no signal. */
export const deltaR2 = (signal: number, s0: number, te: number): number =>
  signal > 0 && s0 > 0 ? -Math.log(signal / s0) / te : 0;

/** A pixel's signal as the mean of a phase and its two neighbours. */
export const smoothedSignal = (row: readonly Pixels[], pixel: number, phase: number): number =>
  (row[Math.max(0, phase - 1)]![pixel]! + row[phase]![pixel]! + row[Math.min(row.length - 1, phase + 1)]![pixel]!) / 3;

/**
 * Writes a pixel's ΔR2* curve into `out` and gives its baseline signal; 0, with `out` untouched, when it has none.
 * Values below 0 are kept only when `raw` is set.
 */
export function concentration(
  row: readonly Pixels[],
  pixel: number,
  { skip, baseEnd }: BolusTiming,
  te: number,
  out: Float64Array,
  raw = false,
): number {
  let sum = 0;
  for (let phase = skip; phase <= baseEnd; phase++) sum += row[phase]![pixel]!;
  const s0 = sum / (baseEnd - skip + 1);
  if (!(s0 > 0)) return 0;
  for (let phase = 0; phase < row.length; phase++) {
    const signal = smoothedSignal(row, pixel, phase);
    out[phase] = raw || signal < s0 ? deltaR2(signal, s0, te) : 0;
  }
  return s0;
}
