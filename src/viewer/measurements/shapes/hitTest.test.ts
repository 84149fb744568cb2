/*
 * Pins which cursor positions count as touching a mark, and how far a dragged curve follows. The
 * hit cases are written in image points and carried to the screen by a helper. As `hitTest`
 * measures on the screen and the view is at double size, its limits are halved in image pixels
 * here.
 */
import { expect, test } from 'vitest';
import type { ImagePoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { hitTest } from './hitTest.ts';
import type { Mark } from './mark.ts';
import { editOpenCurve } from './openCurve.ts';

/** A quarter turn at double size: image point (x, y) stands at (400 − 2y, 2x). */
const turned: ViewTransform = { a: 0, b: 2, c: -2, d: 0, e: 400, f: 0, scale: 2, fit: 1 };

test('marks are hit near their lines, regions inside as well unless only the edge counts', () => {
  // Applies the formula of `turned` by hand, so the expected positions don't depend on `toScreen`.
  const hits = (type: Mark['type'], pts: ImagePoint[], [x, y]: ImagePoint, edge = false, more: Partial<Mark> = {}) =>
    hitTest(turned, { type, pts, ...more }, 400 - 2 * y, 2 * x, edge);
  const box: ImagePoint[] = [
    [20, 20],
    [80, 60],
  ];
  const triangle: ImagePoint[] = [...box, [20, 60]];
  // The limit of 6 on the screen is 3 image pixels: below the side at y = 60, 62 is 4 away and
  // hits, 64 is 8 away and misses.
  const cases: [boolean, boolean][] = [
    [hits('length', box, [50, 42]), true],
    [hits('length', box, [50, 45]), false],
    [hits('rect', box, [50, 40]), true],
    [hits('rect', box, [50, 40], true), false],
    [hits('rect', box, [50, 62], true), true],
    [hits('rect', box, [50, 62]), true],
    [hits('rect', box, [50, 64]), false],
    [hits('oval', box, [22, 22]), false],
    [hits('oval', box, [50, 58], true), true],
    [hits('oval', box, [50, 40], true), false],
    // A hair outside its line, at its side and at its far end.
    [hits('oval', box, [50, 61]), true],
    [hits('oval', box, [81, 40]), true],
    [hits('oval', box, [84, 40]), false],
    [hits('ell3d', triangle, [18, 40]), true],
    [hits('polygon', triangle, [30, 50]), true],
    [hits('polygon', triangle, [30, 45], true), false],
    // The side that closes it.
    [hits('polygon', triangle, [18, 40], true), true],
    [hits('mirror', box, [110, 80]), true],
    [hits('mirror', box, [110, 80], false, { locked: true }), false],
    [hits('cobb', box, [50, 40], false, { cobbSegments: [{ pts: box, remote: true }] }), false],
  ];
  expect(cases.map(([got]) => got)).toEqual(cases.map(([, wanted]) => wanted));
});

test('a dragged point pulls the curve along, but neither its ends nor a loop that passes close by', () => {
  const there = Array.from({ length: 31 }, (_, i): ImagePoint => [i * 4, 0]);
  const back = there.map(([x]): ImagePoint => [x, 1]).reverse();
  const curve = [...there, ...back];
  const moved = editOpenCurve(curve, 10, [40, 8], 32, turned);
  expect(moved[10]).toEqual([40, 8]);
  // One step is 8 on the screen, a quarter of the radius: weight 0.75² × 1.5 lifts the neighbour
  // by 6.75. Two steps give 0.5 and 4.
  expect([moved[9]![1], moved[8]![1]].map((y) => Math.round(y * 10))).toEqual([68, 40]);
  // The way back passes 1 pixel from the grabbed point, but along the curve it starts 162 away on
  // the screen.
  expect(moved.slice(31)).toEqual(back);
  // By distance alone the far end would get a weight of about 0.96; an end that isn't grabbed is
  // pinned.
  const end = editOpenCurve(there, 0, [0, 8], 1000);
  expect([end[0]![1], end.at(-1)![1]]).toEqual([8, 0]);
});
