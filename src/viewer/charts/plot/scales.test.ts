/*
 * Checks the round axis ticks and the extents from which a plot is mapped, including empty,
 * single-point and zoomed graphs.
 */
import { expect, test } from 'vitest';
import type { ChartSpec } from '../records.ts';
import { nice, plotMap } from './scales.ts';

test.each([
  [0, 100, 5, [0, 20, 40, 60, 80, 100]],
  [0, 1, 7, [0, 0.2, 0.4, 0.6, 0.8, 1]],
  [-5, 100, 5, [0, 25, 50, 75, 100]],
  [-90, 240, 7, [-50, 0, 50, 100, 150, 200]],
])('ticks from %d to %d', (lo, hi, n, ticks) => {
  expect(nice(lo, hi, n)).toEqual(ticks);
});

const line = (...pts: [number, number][]) => ({ lines: [{ color: '', pts }] });

// With bars, the top is the highest count plus 8% of the height: 25 + 2 = 27.
test.each<[string, ChartSpec, object | null]>([
  ['no value', line([1, Number.NaN]), null],
  ['one point', line([5, 0], [9, Number.NaN]), { x0: 5, x1: 6, y0: 0, y1: 1 }],
  ['values far from 0', line([0, 50], [1, 100]), { y0: 0, y1: 108 }],
  ['a free y axis', { ...line([0, 50], [1, 100]), yFree: true }, { y0: 50, y1: 104 }],
  ['a zoomed axis', { ...line([0, 1], [9, 1]), range: [2, 3] }, { x0: 2, x1: 3 }],
  ['bars', { bars: { lo: -4, w: 2, counts: [1, 25], color: '' } }, { x0: -4, x1: 0, y1: 27 }],
])('the extent of %s', (_, spec, extent) => {
  // A null row must match exactly; the others compare only the fields they list.
  expect(plotMap(spec, 400, 300)).toEqual(extent && expect.objectContaining(extent));
});
