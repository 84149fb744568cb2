/*
 * Checks the rules by which regions pass between a series and its maps, on small hand-made lists.
 * The builders below give ovals, axes and mirror pairs whose first x tells them apart, so a whole
 * list can be compared as short strings. The later tests feed the result of one call into the
 * next, since what a region becomes depends on the mapCopy flag set the time before.
 */
import { expect, test } from 'vitest';
import type { Measurement, MirrorAxis, Region } from '../../../base/records/measurements.ts';
import { copyForMap, joinedLists, withPairs } from './sharedLists.ts';

const oval = (x: number, more: Partial<Region> = {}): Region => ({
  type: 'oval',
  slice: 2,
  pts: [
    [x, 0],
    [x + 5, 5],
  ],
  ...more,
});
const axisAt = (x: number): MirrorAxis => ({
  type: 'mirror',
  slice: 0,
  pts: [
    [x, 0],
    [x, 9],
  ],
});
/**
 * The partner starts at x reflected across an axis at 30, so 1 gives 59 and 8 gives 52.
 */
const pairAt = (x: number, mid: string) => [
  oval(x, { mid, hasMirror: true }),
  oval(60 - x, { of: mid, mirrored: true }),
];
const places = (list: Measurement[]) => list.map(({ type, pts }) => `${type} ${pts[0]?.[0]}`);

test('lists join without doubles and with one axis; regions grown from one slice are not doubles', () => {
  const grown = (x: number): Measurement => ({
    type: 'grow3d',
    slice: 2,
    pts: [],
    sl: [2],
    cs: { 2: [{ pts: [], edge: [[x, 0]] }] },
  });
  const joined = joinedLists(
    [oval(1), axisAt(30), grown(1)],
    [oval(1), oval(1, { slice: 3 }), axisAt(31), grown(2), oval(1, { slice: 3 })],
  );
  expect(joined).toEqual([oval(1), axisAt(30), grown(1), oval(1, { slice: 3 }), grown(2)]);
  const copy = copyForMap(joined);
  expect(places(copy)).toEqual(['oval 1', 'mirror 30', 'oval 1']);
  expect(copy[0]!.pts).not.toBe(joined[0]!.pts);
});

test("a mirror pair replaces its earlier copies and leaves the doctor's own regions", () => {
  const once = withPairs([oval(20), axisAt(29)], pairAt(1, 'a'), axisAt(30), 2);
  expect(places(once)).toEqual(['oval 20', 'mirror 30', 'oval 1', 'oval 59']);
  expect(withPairs(once, pairAt(1, 'a'), axisAt(30), 2)).toEqual(once);
  // Pair b shares neither mid nor shape with pair a, which goes all the same because its regions
  // carry mapCopy.
  expect(places(withPairs(once, pairAt(8, 'b'), axisAt(30), 2))).toEqual(['oval 20', 'mirror 30', 'oval 8', 'oval 52']);
});

test('a pair that comes back from another map stays the own of the map it was drawn on', () => {
  const copies = withPairs([], pairAt(1, 'a'), undefined, 2) as Region[];
  const back = withPairs(pairAt(1, 'a'), copies, undefined, 2);
  // Coming back left pair a without mapCopy, so pair b is added beside it.
  expect(places(withPairs(back, pairAt(8, 'b'), undefined, 2))).toEqual(['oval 1', 'oval 59', 'oval 8', 'oval 52']);
});
