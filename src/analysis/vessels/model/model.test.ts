/*
 * Checks the way from labels to vessel lines on shapes of known geometry, so that the expected
 * numbers can be worked out by hand. Masks are built from a condition on cell coordinates and go
 * to the centre line, the choice of the fine box or the whole of `vesselLines`. The resampling
 * tests instead fill a volume with a field that gives away the position, and compare it at the
 * places that `worldOf` names.
 */
import { describe, expect, test } from 'vitest';
import { volumeOf } from '../../../../test/studies/volumes.ts';
import type { Triple } from '../../../base/geometry/vectors.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { centerline } from './centerline.ts';
import { cellOf, gridOf, resample, wholeGrid, worldOf } from './rasGrid.ts';
import { HEART } from './tubes.ts';
import { fineBox, vesselLines } from './vesselLines.ts';

const maskOf = (size: Triple, label: (...cell: Triple) => number | boolean) =>
  Uint8Array.from({ length: size[0] * size[1] * size[2] }, (_, at) => Number(label(...cellOf(size, at))));

describe('a centre line', () => {
  const SIZE = [60, 13, 13] as const;
  const cylinder = (cut: (x: number) => boolean) => maskOf(SIZE, (x, y, z) => Math.hypot(y - 6, z - 6) <= 4 && !cut(x));

  // Closing first spreads the mask by two cells from each side. That fills cells 20 to 23, but of
  // 20 to 24 the cell 22 stays empty, and the shrinking opens the gap again. The larger piece, 25
  // to 59, is then kept over 0 to 19.
  test.each([
    ['a whole cylinder', () => false, [0, 59]],
    ['a gap of four cells', (x: number) => x >= 20 && x < 24, [0, 59]],
    ['a gap of five cells', (x: number) => x >= 20 && x < 25, [25, 59]],
  ])('of %s runs on the axis to the ends', (_name, cut, ends) => {
    const line = centerline(cylinder(cut), SIZE, 1.5, [-5, 6, 6])!;
    expect([line[0]![0], line.at(-1)![0]]).toEqual(ends.map((x) => expect.closeTo(x, 0)));
    expect(Math.max(...line.map(([, y, z]) => Math.hypot(y - 6, z - 6)))).toBeLessThan(0.1);
  });

  test('follows an arch', () => {
    const away = (x: number, y: number, z: number) => Math.hypot(Math.hypot(x - 30, y) - 22, z - 6);
    const line = centerline(
      maskOf([61, 30, 13], (...cell) => away(...cell) <= 5),
      [61, 30, 13],
      1.5,
      [60, 0, 6],
    )!;
    expect(Math.max(...line.map((point) => away(...point)))).toBeLessThan(1.5);
    expect([line[0]![0] > 49, line.at(-1)![0] < 11]).toEqual([true, true]);
  });

  test.each([0, 1])('needs more than %d cells', (cells) => {
    expect(
      centerline(
        maskOf(SIZE, (x, y, z) => x + y + z < cells),
        SIZE,
        1.5,
      ),
    ).toBeNull();
  });
});

describe("the model's grid", () => {
  // Each axis has its own weight, so a swapped or reversed axis shows in the values.
  const field = (x: number, y: number, z: number) => 100 * x + 10 * y + z;
  const sagittal: Volume = {
    ...volumeOf([12, 18, 24], 1, (i, j, k) => field(-6 - (k + 12), -9 + (i + 6), -12 - (j + 9))),
    axes: [
      [0, 1, 0],
      [0, 0, -1],
      [-1, 0, 0],
    ],
  };

  test.each([
    ['axial', volumeOf([12, 18, 24], 1, field)],
    ['sagittal', sagittal],
  ])('runs to the right, the front and the head of a %s volume', async (_name, volume) => {
    const grid = gridOf(volume, 3);
    const values = await resample(volume, grid, wholeGrid(grid));
    const places = [...values.keys()].map((at) => worldOf(volume, grid, cellOf(grid.m, at)));
    // Rounding to whole numbers alone can cost 0.5.
    expect(Math.max(...places.map(([x, y, z], at) => Math.abs(values[at]! - field(x, y, z))))).toBeLessThan(0.51);
    const [first, last] = [places[0]!, places.at(-1)!];
    // Patient x falls to the right and y to the front, while z rises to the head.
    expect([last[0] < first[0], last[1] < first[1], last[2] >= first[2]]).toEqual([true, true, true]);
  });

  test('is looked at finely around the vessels, 128 cells wide where there is room', () => {
    const [coarse, fine] = [[100, 100, 30] as const, [200, 200, 60] as const];
    const labelled = (label: number) => maskOf(coarse, (x, y) => (x === 95 && y >= 20 && y < 80 ? label : 0));
    // Along x, 2 * (95 - 8) = 174 to 200 is only 26 cells, so the side is widened to 128 and
    // pushed back from the edge to 72. Along y, 24 to 176 is wide enough; z has just 60 cells and
    // takes them all.
    expect(fineBox(labelled(HEART), coarse, fine)).toEqual({ from: [72, 24, 0], size: [128, 152, 60] });
    expect(fineBox(labelled(HEART + 1), coarse, fine)).toBeNull();
  });
});

test('the aorta starts at the heart, its branch at the aorta, and a stub is left out', async () => {
  const volume = volumeOf([88.5, 28.5, 88.5], 1.5, () => 0);
  const grid = gridOf(volume, 1.5);
  // The stub under label 9 is 8 cells or 12 mm long, below the 20 mm that a line needs. The
  // heart's ball has about 900 cells, well over the 300 that a centre requires.
  const labels = maskOf(grid.m, (x, y, z) => {
    if (Math.hypot(x - 8, y - 10) <= 4) return 1;
    if (Math.hypot(z - 45, y - 10) <= 2.5 && x > 12) return 2;
    if (Math.hypot(x - 20, y - 10) <= 2 && z < 8) return 9;
    return Math.hypot(x - 50, y - 10, z - 8) <= 6 ? HEART : 0;
  });
  const found = await vesselLines([volume, grid, wholeGrid(grid)], labels, async () => {});
  expect(found.map(({ key, pts }) => [key, pts[0]!.map((mm) => Math.round(mm / 5) * 5 + 0)])).toEqual([
    ['aorta', [30, 0, -45]],
    ['brachiocephalic_trunk', [25, 0, 25]],
  ]);
});
