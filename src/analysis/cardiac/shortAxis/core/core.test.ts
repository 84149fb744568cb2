/*
 * Checks the calculations behind the short-axis contours on small made-up slices, where the
 * expected numbers can be worked out by hand. One synthetic heart serves the edits, the lines and
 * the septum marks, and its cell counts before and after an edit show which labels gave cells and
 * which took them. The model's input and the following of right ventricular regions get simpler
 * patterns of their own.
 */
import { describe, expect, test } from 'vitest';
import { DIASTOLE, heartLabel, labelVolume } from '../../../../../test/studies/heart.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import type { Point } from '../../shared/view.ts';
import { applyOutline, applyRegion, dab, rasterize, stamp, thresholdFill } from './cellEdits.ts';
import { linesOf } from './contourLines.ts';
import { CELLS, G, isAboveValve, type Slice, talliesOf } from './labels.ts';
import { LEGACY_PREPROCESSING, normalize, resample, segmentVolume } from './modelInput.ts';
import { planRvEdit, type RvEdit, rvRegions } from './rvRegions.ts';
import { segmentOf } from './segments.ts';
import { marksOf } from './sliceMarks.ts';
import { gripAt, spliceStroke } from './strokes.ts';

const sliceWith = (label: (x: number, y: number) => number) => labelVolume(1, label);
/**
 * Holds 1250 cells of right cavity, 850 of wall and 1250 of left cavity; the counts expected from
 * the edits below start from these.
 */
const heart = sliceWith((x, y) => heartLabel(DIASTOLE, x, y));
const counts = (slice: Slice) => Object.values(talliesOf(slice)).map(({ count }) => count);
// biome-ignore format: one list
const box = (left: number, top: number, right: number, bottom: number): Point[] => [[left, top], [right, top], [right, bottom], [left, bottom]];

describe('the model’s input', () => {
  test('a cell takes the value at its centre, counted from the corner of the first pixel', () => {
    // A pixel's value is its column plus 100 times its row, so one interpolated number tells both
    // positions.
    const pixels = Float32Array.from({ length: 100 }, (_, i) => (i % 10) + 100 * Math.floor(i / 10));
    const volume = new Float32Array(CELLS * 2);
    // In pixels the cell lies at column 4.5 / 2 - 0.5 = 1.75 and row 5.5 / 4 - 0.5 = 0.875. Cell 0
    // is centred at -0.5 mm, left of the image, and stays 0. Slices alternate within a cell, hence
    // the index `cell * 2 + 1` for the second of two.
    resample({ pixels, cols: 10, rows: 10, colSpacing: 2, rowSpacing: 4 } as ImageRecord, [-1, 3], volume, 1);
    // Cell (5, 2) lies at 4.5 and 5.5 mm.
    expect([volume[(5 * G + 2) * 2 + 1], volume[1]]).toEqual([1.75 + 87.5, 0]);
  });

  test('brightness is cut at the quantiles, except for older labels', () => {
    // Each value equals its index, so the expected limits can be read as places in the sorted
    // order. Every call makes a new array, so one normalization cannot affect the next.
    const ramp = () => Float32Array.from({ length: 2001 }, (_, i) => i);
    expect(normalize(ramp())).toEqual([19, 1 / (1990 - 19)]);
    expect(normalize(ramp(), LEGACY_PREPROCESSING)).toEqual([0, 1 / 2000]);
    expect(() => normalize(Float32Array.of(1, Number.NaN))).toThrow('некорректные');
  });

  test.each([
    [10, '1111111111'],
    [17, '11111111133333333'],
    [30, '111111111111113333333111111111'],
  ])('of %i slices each takes the window where it lies deepest', async (depth, expected) => {
    // The fake model answers 1 and 3 in turn, so neighbouring windows can be told apart in the
    // result: 17 slices take nine from the first and eight from the second, 30 take 14, 7 and 9
    // from three.
    let windows = 0;
    const labels = await segmentVolume(new Float32Array(CELLS * depth), async ({ length }) =>
      new Uint8Array(length).fill(windows++ % 2 ? 3 : 1),
    );
    // The labels of one cell through all slices lie side by side, so the first `depth` values are
    // cell 0 from the first slice to the last.
    expect(labels.slice(0, depth).join('')).toBe(expected);
  });
});

// Deleting the endocardium turns its 1250 cells into wall, 850 + 1250 = 2100. The epicardial box
// has 40 × 60 = 2400 cells, and 1250 of left and 250 of right cavity leave 900 for the wall. The
// brush covers 29 cells: 27 of wall and one of each cavity, so painting adds 28 to the left cavity
// and erasing takes 27 from the wall.
describe('edits trade cells between two labels only', () => {
  // As an endocardial mask this covers the whole grid, yet only the wall turns into cavity: the
  // background and the right cavity are not part of that trade.
  const all = new Uint8Array(CELLS).fill(1);
  const empty = new Uint8Array(CELLS);
  // Right cavity, wall, left cavity.
  test.each([
    ['the endocardium is deleted', applyRegion(heart, 'endo', null), [1250, 2100, 0]],
    ['the epicardium is deleted', applyRegion(heart, 'epi', null), [1250, 0, 1250]],
    ['the endocardium is drawn beyond the wall', applyRegion(heart, 'endo', all), [1250, 0, 2100]],
    [
      'the epicardium crosses the right cavity',
      applyRegion(heart, 'epi', rasterize(box(50, 25, 90, 85))),
      [1250, 900, 1250],
    ],
    [
      'the right cavity is pushed into the septum',
      stamp(heart, [[58, 55]], { kind: 'rv', grow: true, r: 8 }),
      [1250, 850, 1250],
    ],
    ['the brush paints over the wall', dab(heart, [[57.2, 55.9]], 3, false), [1249, 823, 1278]],
    ['the brush erases its own label', dab(heart, [[57.2, 55.9]], 2, true), [1250, 823, 1250]],
  ])('%s', (_name, slice, expected) => expect(counts(slice)).toEqual(expected));

  test('a cavity drawn on an empty slice comes with a wall', () => {
    const circle = Array.from(
      { length: 90 },
      (_, i): Point => [90 + 10 * Math.cos(i / 14.3), 90 + 10 * Math.sin(i / 14.3)],
    );
    // On an empty slice the endocardium alone would find no wall to trade with, so the outline
    // first makes one. The area of a circle of radius 10 is about 314 cells.
    const slice = applyOutline(empty, 'endo', circle);
    expect(talliesOf(slice).lv.count / 314).toBeCloseTo(1, 1);
    // Taking the wall away leaves the cavity cells, and that alone makes the slice count as above
    // the valve.
    expect([isAboveValve(slice), isAboveValve(applyRegion(slice, 'epi', null))]).toEqual([false, true]);
  });

  test('the threshold leaves dark muscle out and stays inside the epicardium', () => {
    // The background is as bright as the heart, so it is the labels and not the signal that stop
    // the fill at the epicardium. The one dark cell lies inside it and is missing from the 2100 of
    // cavity and wall.
    const signal = Float32Array.from({ length: CELLS }, (_, cell) => (cell === 70 * G + 40 ? 0 : 1));
    expect(thresholdFill(heart, signal, [70, 60], 0.5).filter(Boolean).length).toBe(2100 - 1);
  });
});

test('lines follow the edges of their cells, and a stroke replaces the shorter stretch', () => {
  const lines = linesOf(heart);
  expect(lines.map(({ kind }) => kind)).toEqual(['epi', 'endo', 'rv']);
  const xs = lines[1]!.pts.map(([x]) => x);
  expect([Math.min(...xs), Math.max(...xs)].map((x) => x.toFixed(2))).toEqual(['60.00', '85.00']);
  // biome-ignore format: one stroke
  const stroke: Point[] = [[85, 40], [80, 40], [80, 60], [85, 60]];
  // The stroke cuts a notch of 5 × 20 cells from the cavity, 1250 - 100 = 1150, whichever way it
  // is drawn. The tolerance allows for the rounded corners of the smoothed line.
  for (const way of [stroke, stroke.toReversed()])
    expect(Math.abs(rasterize(spliceStroke(lines[1]!.pts, way)!).filter(Boolean).length - 1150)).toBeLessThan(15);
  // A stroke that ends far from the line replaces nothing.
  expect(spliceStroke(lines[1]!.pts, [stroke[0]!, [110, 50]])).toBeUndefined();
  // The point is 1 mm inside the edge at x = 85, so the shift is 84 - 85 = -1.
  expect(gripAt(heart, lines, [84, 55.5])).toMatchObject({
    kind: 'endo',
    grow: true,
    r: 2,
    shift: [expect.closeTo(-1), 0],
  });
});

// The given points at x = 75 lie slightly right of the centre at 72.5, so the shorter arc between
// them is on the right. The middle is still expected on the left, where the right ventricle is.
// Cosines are compared because the same direction may be given as 180° or -180°.
test('the septum lies between the insertion points, on the side of the right ventricle', () => {
  const { c, mid, ins } = marksOf(heart)!;
  expect([c, ins!.map(([x]) => x), Math.cos(mid!)]).toEqual([[72.5, 55], [55.5, 55.5], expect.closeTo(-1)]);
  // biome-ignore format: two points
  expect(Math.cos(marksOf(heart, [[75, 25], [75, 85]])!.mid!)).toBeCloseTo(-1);
});

// The angles test the borders: a sector includes its lower one, so -45° is already 14 while -46°
// is still 13, and 119.9° is the end of 10. Rings 0 and 1 have sectors of 60°, ring 2 of 90°.
test.each([
  [0, -180, 6],
  [0, -60, 2],
  [0, 0, 3],
  [1, 119.9, 10],
  [2, 45, 15],
  [2, -45, 14],
  [2, -46, 13],
  [2, 180, 16],
])('ring %i at %d° is segment %i', (ring, phi, segment) => expect(segmentOf(ring, phi)).toBe(segment));

// A string draws one slice, and signs without a space between them form one region. The edit
// starts at the first sign. Where a neighbouring slice has no clear counterpart, following stops
// and is counted for review; slices beyond it are neither changed nor counted, as in the case of
// the whole ventricle, where the third slice matches again.
describe('a region of the right ventricle is followed', () => {
  /** Each sign is a square of 4 × 4 cells. */
  const regionsOf = (signs: string) => rvRegions(sliceWith((x, y) => Number(y < 4 && signs[x >> 2] === '#')));
  // `phases[t][z]` is the drawing of one slice. The result reads as phase, slice and squares
  // removed: '01:1' is one square in phase 0, slice 1.
  function plan(phases: string[][], more: Partial<RvEdit> = {}) {
    // `more` is spread last so that a case can replace the defaults, `isAligned` included.
    const { frames, review } = planRvEdit({
      ...{ nt: phases.length, nz: phases[0]!.length, t: 0, z: 0, seed: 0, mode: 'remove', scope: 'series' },
      regionsAt: (t, z) => regionsOf(phases[t]![z]!),
      isAligned: () => true,
      ...more,
    });
    // A square has 4 × 4 = 16 cells, so the division gives whole squares.
    return [frames.map(({ t, z, cells }) => `${t}${z}:${cells.length / 16}`).join(' '), review];
  }
  // biome-ignore format: one case a line
  test.each<[string, string[][], Partial<RvEdit>, unknown[]]>([
    ['through slices and phases', [['## #', '#  #'], ['## #', '## #']], {}, ['00:2 01:1 10:2 11:2', 0]],
    ['within the phase', [['## #', '#  #'], ['## #', '## #']], { scope: 'phase' }, ['00:2 01:1', 0]],
    ['and kept', [['# # ##']], { mode: 'keep' }, ['00:3', 0]],
    ['not past a whole ventricle', [['## #', '####', '## #']], {}, ['00:2', 1]],
    ['not through a split', [['### #', '# # #']], {}, ['00:3', 1]],
    ['not into a merge', [['## # #', '#### #']], {}, ['00:2', 1]],
    ['not by a small overlap', [['#    #', '###  #']], {}, ['00:1', 1]],
    ['not onto a shifted image', [['## #', '## #']], { isAligned: () => false }, ['00:2', 1]],
  ])('%s', (_name, phases, more, expected) => expect(plan(phases, more)).toEqual(expected));
});
