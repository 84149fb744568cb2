/*
 * Checks on made-up courses of radius, wall and thickness, without images, whether a doubtful
 * slice at the base still counts when the ventricle is emptiest.
 */
import { expect, test } from 'vitest';
import type { Cavity } from './leftVentricle.ts';
import type { TracedSlice } from './traceBeat.ts';
import { ventricleSlices } from './ventricleEnds.ts';

const PHASES = 20;
const systole = Array.from({ length: PHASES }, (_, t) => Math.sin((Math.PI * t) / PHASES) ** 2);

interface Course {
  radius: number;
  /** By how much it shrinks. */
  emptying?: number;
  /** In systole. */
  open?: number;
  thickness?: number;
}

const traced = ({ radius, emptying = 0.35, open = 0, thickness = 12 }: Course, z: number): TracedSlice => ({
  z,
  cavities: systole.map((share): Cavity => {
    // At the peak, in phase 10, 27 mm become 17.55, but 20.52 in the slice that empties by 0.24.
    const now = radius * (1 - emptying * share);
    return { centre: [96, 96], endo: [now], radius: now, blood: 1, muscle: 0.3, closed: 1 - open * share };
  }),
  walled: systole.map((share) => 1 - open * share),
  thickness: systole.map((share) => 9 + (thickness - 9) * share),
});

// With 5 mm at the peak the median thickness is 7, and log(7 / 5) - 0.1 = 0.24 of thinning takes
// about 2.4 from the odds. With 11 mm nothing is taken.
test.each([
  ['gets thicker, is an outflow tract of the ventricle', 11, 6],
  ['gets thinner, has become atrium', 5, 5],
])('a half-open slice at the base whose wall %s in systole', (_name, thickness, counted) => {
  const middle = [12, 20, 25, 27, 27].map((radius) => ({ radius }));
  const slices = [...middle, { radius: 27, emptying: 0.24, open: 0.2, thickness }].map(traced);
  const kept = ventricleSlices(slices, 3);
  expect([kept[0]!.length, kept[PHASES / 2]!.length]).toEqual([6, counted]);
});
