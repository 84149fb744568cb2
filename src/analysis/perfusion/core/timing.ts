/** When the bolus passes, and what it does to a pixel's signal. */
import { clamp } from '../../../base/numbers.ts';
import { upperMedian } from '../../../dicom/grouping/lists.ts';
import type { Pixels } from './brain.ts';
import { lowestAt, meanOf, smooth3 } from './curves.ts';
import type { PerfusionSettings } from './settings.ts';

/** Phase indices. The baseline is `skip` to `baseEnd`, the first pass `arrival` to `end`, all four included. */
export interface BolusTiming {
  skip: number;
  baseEnd: number;
  arrival: number;
  /** The lowest mean signal. */
  peak: number;
  end: number;
  /** The mean brain curve, smoothed from `skip` on, and its level before the bolus. */
  curve: readonly number[];
  b0: number;
  /** The doctor set no end, so each pixel may have a later one. */
  autoEnd: boolean;
}

/** The phases that tell the level and the noise before the bolus. */
const QUIET_PHASES = 5;
const SHORTEST_DECAY = 4;

/** The first phase is always left out; with a low flip angle the next ones may be too bright as well. */
const MOST_UNSTEADY = 5;
/** Phases in a row that differ by no more than this share are steady. */
const STEADY_PHASES = 3;
const STEADY_WITHIN = 0.02;

/** The first phase of the steady state. A bolus that comes at once is none: the signal returns from it. */
function steadyFrom(curve: readonly number[]): number {
  const usual = upperMedian([...curve]);
  for (let first = 1; first <= MOST_UNSTEADY; first++) {
    const run = curve.slice(first, first + STEADY_PHASES);
    const least = Math.min(...run);
    if (Math.max(...run) - least <= STEADY_WITHIN * usual && least >= (1 - STEADY_WITHIN) * usual) return first;
  }
  return 1;
}

/** `measured` is the mean brain curve as it was measured. */
export function timing(
  measured: readonly number[],
  settings: Pick<PerfusionSettings, 'baseFrom' | 'baseTo' | 'end'>,
): BolusTiming {
  const last = measured.length - 1;
  const skip = clamp(settings.baseFrom ?? steadyFrom(measured), 0, last - 2);
  // The phases before the steady state are brighter, and would spread into the baseline.
  const curve = [...measured.slice(0, skip), ...smooth3(measured.slice(skip))];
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
/** Bright phases before the steady state. */
const UNSTEADY_PHASES = 2;

/** A bolus leaves the brain again. With less of its fall made good the scan ended too early. */
const LEAST_RETURN = 0.5;
/** So many phases after the signal began to fall, that is after its first tenth, a bolus is past its lowest point. */
const FALLING = 0.1;
const LONGEST_FALL = 12;

/** One phase alone that is darker or brighter has seen a movement or a fault of the scanner, never contrast. */
const withoutSpikes = (curve: readonly number[]): number[] =>
  curve.map((value, i) => upperMedian([curve[i - 1] ?? value, value, curve[i + 1] ?? value]));

/** Whether contrast passes through the brain: not at all, until after the scan's end, or wholly. */
export function passage(curve: readonly number[]): 'none' | 'cut' | 'whole' {
  const steady = smooth3(withoutSpikes(curve.slice(UNSTEADY_PHASES)));
  // Most phases lie outside the bolus. One at the very start leaves none before it.
  const levelAt = (phase: number) => upperMedian(phase < QUIET_PHASES ? steady : steady.slice(0, phase));
  const falls = steady.flatMap((value, phase) => {
    const fall = levelAt(phase) - value;
    return fall > LEAST_FALL * (value + fall) ? { phase, value, fall } : [];
  });
  if (falls.some(({ phase, value, fall }) => Math.max(...steady.slice(phase)) >= value + LEAST_RETURN * fall))
    return 'whole';
  // A signal that stays low has drifted, or the head has moved.
  const lowest = lowestAt(steady);
  const limit = levelAt(lowest) - FALLING * (levelAt(lowest) - steady[lowest]!);
  const since = steady.length - steady.findIndex((value) => value < limit);
  return falls.length && since <= LONGEST_FALL ? 'cut' : 'none';
}

/** ΔR2* in 1/s; 0 where there is no signal. */
export const deltaR2 = (signal: number, s0: number, te: number): number =>
  signal > 0 && s0 > 0 ? -Math.log(signal / s0) / te : 0;

/** A pixel's signal as the mean of a phase and its two neighbours, none of them before `skip`. */
export const smoothedSignal = (row: readonly Pixels[], pixel: number, phase: number, skip: number): number =>
  (row[Math.max(skip, phase - 1)]![pixel]! + row[phase]![pixel]! + row[Math.min(row.length - 1, phase + 1)]![pixel]!) /
  3;

/**
 * Writes a pixel's ΔR2* curve into `out` and gives its baseline signal; 0, with `out` untouched, when it has none.
 * Values below 0 are kept only when `raw` is set. Phases before `skip` have no contrast, whatever their signal.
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
  out.fill(0, 0, skip);
  for (let phase = skip; phase < row.length; phase++) {
    const signal = smoothedSignal(row, pixel, phase, skip);
    out[phase] = raw || signal < s0 ? deltaR2(signal, s0, te) : 0;
  }
  return s0;
}
