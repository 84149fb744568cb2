/*
 * Checks that whole typed dates become YYYY-MM-DD, impossible or partial ones become empty, and
 * valid days survive being shown and reread.
 */
import { expect, test } from 'vitest';
import { dayIn, shownDay } from './dayField.ts';

test.each([
  ['03.04.2024', '2024-04-03'],
  ['3/4/2024', '2024-04-03'],
  ['2024-04-03', '2024-04-03'],
  ['29.02.2023', ''],
  ['12.31.2024', ''],
  ['04.2024', ''],
  ['', ''],
])('«%s» is the day "%s"', (typed, day) => {
  expect(dayIn(typed)).toBe(day);
  if (day) expect(dayIn(shownDay(day))).toBe(day);
});
