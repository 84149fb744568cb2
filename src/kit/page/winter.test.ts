/*
 * Checks both edges of the season in local time; months count from 0, so [11, 1] is 1 December and
 * [0, 15] is 15 January.
 */
import { expect, test } from 'vitest';
import { winterSeason } from './winter.ts';

test('the season lasts from 1 December to 14 January', () => {
  const days = [
    [10, 30],
    [11, 1],
    [11, 31],
    [0, 1],
    [0, 14],
    [0, 15],
  ] as const;
  expect(days.map(([month, day]) => winterSeason(new Date(2025, month, day)))).toEqual([
    false,
    true,
    true,
    true,
    true,
    false,
  ]);
});
