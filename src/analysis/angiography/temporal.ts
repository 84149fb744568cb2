/** The numbers of a contrast passage: phase times, projections, the arterial peak and the maps over time. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { inCourse, pastMidnight, startOf } from '../../dicom/grouping/phaseTimes.ts';

/** The arteries count as filled from this part of the greatest brightness on; the veins add the rest later. */
const PEAK_REACHED = 0.9;

const allKnown = (values: (number | null | undefined)[]): values is number[] =>
  values.every((value) => typeof value === 'number');

const fromFirst = (times: number[]) => times.map((time) => time - times[0]!);

/** Seconds from the first phase; null when the files tell none, or none that run forward. */
export function phaseSeconds(phases: readonly Pick<SeriesRecord, 'phaseTime' | 'images'>[]): number[] | null {
  const given = phases.map(({ phaseTime }) => phaseTime);
  if (allKnown(given)) return fromFirst(given);
  const starts = phases.map(({ images }) => startOf({ images: images.slice(0, 1) }));
  return allKnown(starts) && inCourse(starts) ? fromFirst(pastMidnight(starts)) : null;
}

/** Raises a projection to a slice's values. */
export function addToMip(mip: Float32Array, pixels: ArrayLike<number>): void {
  for (let i = 0; i < mip.length; i++) if (pixels[i]! > mip[i]!) mip[i] = pixels[i]!;
}

export function peakPhase(brightness: readonly number[]): number {
  const reached = PEAK_REACHED * Math.max(...brightness);
  return brightness.findIndex((value) => value >= reached);
}

/** A phase well after the arterial peak, to compare it with. */
export const laterPhase = (peak: number, count: number): number =>
  Math.min(count - 1, peak + Math.max(3, Math.round(count / 3)));

export interface TemporalSlice {
  /** The brightest that each pixel has been. */
  tmip: Float32Array;
  /** When a pixel passed half of its own peak; 0 outside the vessels. */
  arrival: Float32Array;
  max: number;
}

/** `signals` are one slice in every phase. A pixel whose peak lies above `threshold` is a vessel. */
export function temporalSlice(
  signals: readonly ArrayLike<number>[],
  times: readonly number[],
  threshold: number,
): TemporalSlice {
  const tmip = new Float32Array(signals[0]!.length);
  const arrival = new Float32Array(tmip.length);
  let max = 0;
  for (let i = 0; i < tmip.length; i++) {
    let peak = Number.NEGATIVE_INFINITY;
    for (const signal of signals) if (signal[i]! > peak) peak = signal[i]!;
    // Padding in every phase.
    if (!Number.isFinite(peak)) continue;
    tmip[i] = peak;
    if (peak > max) max = peak;
    if (peak > threshold) arrival[i] = crossingTime(signals, i, times, peak / 2);
  }
  return { tmip, arrival, max };
}

function crossingTime(signals: readonly ArrayLike<number>[], pixel: number, times: readonly number[], level: number) {
  let j = 0;
  while (!(signals[j]![pixel]! >= level)) j++;
  const before = j ? signals[j - 1]![pixel]! : Number.NaN;
  if (Number.isNaN(before)) return times[j]!;
  const part = (level - before) / Math.max(1e-6, signals[j]![pixel]! - before);
  return times[j - 1]! + (times[j]! - times[j - 1]!) * part;
}
