/** Whether the echo times of a series tell fat from water at all. */
import { fatPhasors, shape } from './dixonFit.ts';

/** An ordinary liver: the share of fat and R2*. */
const [FAT, RATE] = [0.15, 50];
/** Percentage points of fat that noise of 1 % of the signal makes uncertain. Usual echo times stay below 1. */
const MOST_UNCERTAIN = 3.5;

const dot = (a: Float64Array, b: Float64Array) => a.reduce((sum, value, i) => sum + value * b[i]!, 0);
/** What of `a` no multiple of `b` explains. */
const without = (a: Float64Array, b: Float64Array) => a.map((value, i) => value - (dot(a, b) / dot(b, b)) * b[i]!);

/**
 * Fat shows by how it turns against water from echo to echo. In echoes that are all in phase, or all opposed, more fat
 * looks like less signal or another decay, and any fraction fits.
 */
export function tellsFat(times: readonly number[], field: number): boolean {
  const phasors = fatPhasors(times, field);
  const signal = (fat: number, rate: number) => shape(phasors, times, fat, rate, new Float64Array(times.length));
  const usual = signal(FAT, RATE);
  const moreBy = (step: number, other: Float64Array) => other.map((value, i) => (value - usual[i]!) / step);
  const decay = without(moreBy(1, signal(FAT, RATE + 1)), usual);
  const fat = without(without(moreBy(0.001, signal(FAT + 0.001, RATE)), usual), decay);
  return 1 / Math.sqrt(dot(fat, fat)) < MOST_UNCERTAIN;
}
