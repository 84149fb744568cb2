/*
 * Checks the shift search, the change painting and the placing of slices on made-up input. Small
 * pictures computed from formulas go to the search and to paintChanges, whose result is read from
 * the alpha of the painted pixels. Image records with nothing but size, spacing, directions and
 * position go to the placing, so the expected numbers can be worked out by hand.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import { nativeStack } from '../../viewer/display/viewport/nativeStack.ts';
import { type Direction, paintChanges } from './difference.ts';
import { mapping, matchingIndex } from './placing.ts';
import { bestShift, NO_SIMILARITY } from './similarity.ts';

const SIDE = 64;
/**
 * Calls `level` with column and row, row by row. The byte array drops fractions, so 100.5 is
 * stored as 100.
 */
const picture = (level: (x: number, y: number) => number) =>
  Uint8Array.from({ length: SIDE * SIDE }, (_, i) => level(i % SIDE, Math.floor(i / SIDE)));
const grid = (levels: Uint8Array) => ({ levels, width: SIDE, height: SIDE });
/**
 * A sloping disc on black: 60 + 32 + 16 = 108 at its centre, and 0 from a radius of 22 outwards.
 */
const disc = (x: number, y: number) => (Math.hypot(x - 32, y - 32) < 22 ? 60 + x + y / 2 : 0);

test('the search finds an odd shift, and none in a flat picture', () => {
  const base = grid(picture(disc));
  const match = (level: (x: number, y: number) => number) => bestShift([{ base, overlay: grid(picture(level)) }]);
  // The overlay's disc lies 7 columns to the right and 3 rows up, and the answer is the shift that
  // takes it back.
  expect(match((x, y) => disc(x - 7, y + 3))).toMatchObject({ x: -7, y: 3 });
  expect(match(() => 90).score).toBe(NO_SIMILARITY);
});

/**
 * Gives the indices of the pixels that paintChanges left with some alpha. The overlay counts as
 * present only in the columns below `reach`.
 */
function redPixels(base: Uint8Array, overlay: Uint8Array, dir: Direction = 'any', sign: 1 | -1 = 1, reach = SIDE) {
  const rgba = new Uint8ClampedArray(4 * base.length);
  const covered = picture((x) => Number(x < reach));
  paintChanges(rgba, { width: SIDE, height: SIDE, base, overlay, covered }, { sign, dir, sens: 50 });
  return [...base.keys()].filter((i) => rgba[4 * i + 3]);
}

test('another brightness and an edge moved by a pixel are no change', () => {
  // Both at once: at (32, 32) the base has 108, and the overlay has 107 / 3, stored as 35.
  const dimmer = picture((x, y) => disc(x - 1, y) / 3);
  expect(redPixels(picture(disc), dimmer)).toEqual([]);
});

test('a focus is found beside bone when densities are compared, and equal tissue is no change for being rarer', () => {
  // Half of the picture is bone, which the other one lacks.
  const head = (x: number, y: number) => (x > 40 ? 255 : Math.hypot(x - 20, y - 20) < 4 ? 180 : 100);
  // Bone begins at column 51 here and at column 41 in the other picture, so the columns between
  // differ.
  const before = picture((x) => (x > 50 ? 255 : 100));
  const rgba = new Uint8ClampedArray(4 * before.length);
  const pair = { width: SIDE, height: SIDE, base: picture(head), overlay: before, covered: picture(() => 1) };
  paintChanges(rgba, { ...pair, absolute: true }, { sign: 1, dir: 'any', sens: 50 });
  const isRed = (x: number, y: number) => rgba[4 * (y * SIDE + x) + 3]! > 0;
  // In order: the focus, 180 against 100; tissue, 100 in both; new bone, 255 against 100; bone in
  // both.
  expect([isRed(20, 20), isRed(20, 50), isRed(45, 50), isRed(60, 50)]).toEqual([true, false, true, false]);
});

test.each([
  ['any', 1, SIDE, true],
  ['up', 1, SIDE, true],
  ['down', 1, SIDE, false],
  ['up', -1, SIDE, false],
  ['down', -1, SIDE, true],
  ['any', 1, 20, false],
] as const)('a bright focus of the base: direction %s, sign %i, overlay up to column %i', (dir, sign, reach, red) => {
  // The focus has 250 where the plain disc has 99. Its centre is in column 26, so an overlay that
  // ends before column 20 can't be compared there.
  const withFocus = picture((x, y) => (Math.hypot(x - 26, y - 26) < 3 ? 250 : disc(x, y)));
  expect(redPixels(withFocus, picture(disc), dir, sign, reach).includes(26 * SIDE + 26)).toBe(red);
});

const image = (more: object) =>
  ({
    cols: 200,
    rows: 200,
    colSpacing: 1,
    rowSpacing: 1,
    rowDir: [1, 0, 0],
    colDir: [0, 1, 0],
    ...more,
  }) as ImageRecord;

test('the overlay is placed by the centres of its pixels, or fitted when it has no place', () => {
  const base = image({ position: [0, 0, 0] });
  // The first pixel's centre is at 10 mm, which is 10.5 in base pixels. Half of its width of 2
  // taken off gives 9.5, and down the rows 20.5 - 2 = 18.5.
  expect(mapping(base, image({ position: [10, 20, 5], colSpacing: 2, rowSpacing: 4 }))).toEqual([
    2, 0, 0, 4, 9.5, 18.5,
  ]);
  // Without a position the smaller of the scales 200 / 100 and 200 / 50 is used, and the height of
  // 100 is centred by 50.
  expect(mapping(base, image({ cols: 100, rows: 50 }))).toEqual([2, 0, 0, 2, 0, 50]);
});

test('a differently angled image gets the slice through its middle, not the one at its corner', () => {
  const images = Array.from({ length: 40 }, (_, z) => image({ position: [-50, -50, z] }));
  const stack = nativeStack({ images } as Parameters<typeof nativeStack>[0]);
  // The column direction climbs 0.1 mm per row, so from z = 10 at the corner the middle, some 100
  // rows down, reaches about 20.
  const angled = image({ position: [0, 0, 10], colDir: [0, Math.sqrt(0.99), 0.1] });
  expect(matchingIndex(stack, angled, { index: 0, stack: null })).toBe(20);
  // Beyond the ends the levels are counted on, or an offset would mean another shift there.
  const levels = [-70, -1, 0, 39, 60].map((z) => image({ position: [-50, -50, z] }));
  expect(levels.map((one) => matchingIndex(stack, one, { index: 0, stack: null }))).toEqual([-70, -1, 0, 39, 60]);
});
