import { expect, test } from 'vitest';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import { levelAt, nextLevel } from './levels.ts';

const label = (name: string, z: number, at = 0): VertebraLabel => ({
  type: 'vert',
  name,
  pos: [0, 0, z],
  slice: -1,
  pts: [],
  at,
});

test.each([
  ['L2', -1, 'L3'],
  ['L2', 0, 'L1'],
  ['L1', 1, 'Th12'],
  ['S5', -1, 'Co'],
  ['Co', -1, undefined],
  ['C1', 1, undefined],
])('after %s, a click %d mm higher is %s', (name, z, next) => {
  expect(nextLevel([label('Th3', 500, 1), label(name, 0, 2), label('Th4', 480, 1)], z)).toBe(next);
});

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
  expect(levelAt([label('L5', 0), label('L3', 60), label('L4', 30)], z)).toBe(level);
});
