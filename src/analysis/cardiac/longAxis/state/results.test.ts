/*
 * Checks which sentences reportLines writes for a given set of measurements. Each case overrides a
 * few fields of an otherwise empty set.
 */
import { expect, test } from 'vitest';
import { type LaxNumbers, reportLines } from './results.ts';

const NONE = { max: null, min: null, paired: false, stroke: Number.NaN, fraction: Number.NaN };
const numbers = (some: Partial<LaxNumbers>) =>
  ({ lv: NONE, la: NONE, mapse: Number.NaN, tapse: Number.NaN, bsa: 0, ...some }) as LaxNumbers;
const diastole = { ...NONE, max: { v: 120, biplane: true } };
const systole = { ...NONE, min: { v: 30, biplane: false } };

test.each([
  [{ bsa: 2 }, []],
  [{ mapse: 12.34 }, ['MAPSE 12,3 мм.']],
  [{ tapse: 20 }, ['TAPSE 20,0 мм.']],
  [{ lv: diastole, la: systole }, ['ЛЖ: КДО 120 мл.', 'ЛП: объём минимальный 30 мл (одна плоскость).']],
])('the report tells only what was measured: %o', (some, lines) => {
  // slice(1) drops the heading. With bsa alone the list must already be empty.
  expect(reportLines(numbers(some), []).slice(1)).toEqual(lines);
});
