/*
 * Checks the naming rules on labels given as a name and a height in millimetres. One group covers
 * what a click is called: the next name, whether a vertebra may have been skipped, and which names
 * are free. The other covers the level of a slice, which is passed in as a function for the signed
 * height of a place above it, so flat and tilted slices run through the same code.
 */
import { expect, test } from 'vitest';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import { freeLevel, levelAt, mayHaveSkipped, nextLevel } from './levels.ts';

const label = (name: string, z: number, y = 0): VertebraLabel => ({
  type: 'vert',
  name,
  pos: [0, y, z],
  slice: -1,
  pts: [],
  at: 0,
});

test.each([
  ['upwards', ['L5 0', 'L4 35', 'L3 70', 'L2 104'], -32, 'S1'],
  ['downwards', ['Th12 140', 'L1 110', 'L2 78', 'L3 45'], 170, 'Th11'],
  ['from the middle', ['Th8 0', 'Th9 -22', 'Th7 21', 'Th10 -45'], 43, 'Th6'],
  ['with a gap', ['C4 0', 'C3 16', 'C6 -33'], -17, 'C5'],
  ['at both ends', ['L1 140', 'L5 0'], 72, 'L3'],
  ['at both ends, on the lowest free one', ['L1 140', 'L5 0'], 33, 'L4'],
  ['at both ends, with a click near a label', ['Th12 104', 'L2 36'], 50, 'L1'],
  ['at the same height', ['L2 0', 'L4 -70'], 0, 'L1'],
  ['before the end', ['S5 0', 'S4 10'], -9, 'Co'],
  ['past the end', ['Co 0', 'S5 10'], -9, undefined],
  ['past the head', ['C1 0'], 9, undefined],
])('labels placed %s: %j, a click at %d mm is %s', (_, placed, z, next) => {
  const labels = placed.map((one) => label(one.split(' ')[0]!, Number(one.split(' ')[1])));
  // The click lies a little aside from the labels, as a real one would. Between L1 at 140 and L5
  // at 0, a click at 33 mm is about 0.76 of the way; times 4 levels that rounds to 3, hence L4.
  expect(nextLevel(labels, [4, 2, z] as unknown as PatientPoint)).toBe(next);
});

test.each([
  ['the next one', ['L5 0', 'L4 35'], 69, false],
  ['one further on', ['L5 0', 'L4 35'], 103, true],
  ['one between two labels', ['L5 0', 'L1 140'], 70, false],
  ['the next one after a gap', ['L5 0', 'L3 68'], 102, false],
  ['L5 above a short sacrum', ['S2 -52', 'S1 -32'], 0, false],
  ['any beside a single label', ['L5 0'], 90, false],
])('a click on %s, with labels at %j', (_, placed, z, skipped) => {
  const labels = placed.map((one) => label(one.split(' ')[0]!, Number(one.split(' ')[1])));
  // The limit is 1.7 times the spacing per level. S1 and S2 lie 20 mm apart, which allows 34 mm,
  // so L5 at 32 mm passes.
  expect(mayHaveSkipped(labels, [0, 0, z] as unknown as PatientPoint)).toBe(skipped);
});

test('the free names lie beyond those that are taken', () => {
  const labels = ['L5', 'L4', 'L3', 'L1'].map((name) => label(name, 0));
  // Upwards from L5 the search passes L4 and L3 and stops at L2, before it meets L1.
  expect([freeLevel(labels, 'L5', -1), freeLevel(labels, 'L3', 1), freeLevel([label('C1', 0)], 'C1', -1)]).toEqual([
    'L2',
    'S1',
    undefined,
  ]);
});

const above = (z: number) => (place: PatientPoint) => place[2] - z;

test.each([
  [71, ''],
  [68, 'L3'],
  [52, 'L3'],
  [50, 'L3–L4'],
  [40, 'L3–L4'],
  [38, 'L4'],
  [30, 'L4'],
  [15, 'L4–L5'],
  [2, 'L5'],
  [-8, 'L5'],
  [-10, ''],
])('a slice at %d mm lies at "%s"', (z, level) => {
  // The labels come unsorted on purpose. They lie 30 mm apart, so a slice within 9 mm of one is at
  // that vertebra: 52 mm is L3, 50 mm already the disc.
  expect(levelAt([label('L5', 0), label('L3', 60), label('L4', 30)], above(z))).toBe(level);
});

test.each([
  [104, 'L2'],
  // The disc below L2, and the body of L3: all that is known is between which labels they lie.
  [87, 'L2–L5'],
  [70, 'L2–L5'],
  [8, 'L5'],
])('where vertebrae between two labels have none, a slice at %d mm lies at "%s"', (z, level) => {
  // Three levels share 105 mm, so the spacing is 35 mm and a body reaches 10.5 mm from its label.
  expect(levelAt([label('L2', 105), label('L5', 0)], above(z))).toBe(level);
});

test.each([
  [35, -17, 'L5–S1'],
  [-25, -17, 'L5–S1'],
  [30, 14, 'L4–L5'],
  [30, 0, 'L5'],
])('a slice tilted by %d° crosses the spine at %d mm, at %s', (tilt, z, level) => {
  // The spine lies behind the middle of the slice, and leans.
  const spine = [label('L4', 30, 64), label('L5', 0, 60), label('S1', -34, 72)];
  const [sin, cos] = [Math.sin((tilt * Math.PI) / 180), Math.cos((tilt * Math.PI) / 180)];
  // The point where the line through the labels has height z. The slice passes through it, so z is
  // the height at the spine: tilted by 35°, the slice at −17 mm is at about 29 mm where y is 0,
  // close to L4.
  const y = z < 0 ? 60 + (12 * -z) / 34 : 60 + (4 * z) / 30;
  expect(levelAt(spine, (place) => (place[1] - y) * sin + (place[2] - z) * cos)).toBe(level);
});
