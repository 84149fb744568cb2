// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement, Region } from '../../../base/records/measurements.ts';
import { app } from '../../display/app.ts';
import { Viewport } from '../../display/viewport.ts';
import { followChange } from './reflections.ts';

afterEach(() => app.measures.clear());

const IMAGE = { colSpacing: 1, rowSpacing: 1 } as ImageRecord;
/**
 * These fields give the key `s|native`, under which the test stores its list. `followChange` finds
 * the axis and the regions through it.
 */
const VIEW = { series: { uid: 's', images: [] }, orientation: 'native', slab: { mode: 'none', mm: 20 }, obl: null };

test('a reflection follows the axis and its region until the doctor moves it', () => {
  // biome-ignore format: points
  const region = { type: 'rect', slice: 0, mid: 'a', pts: [[8, 8], [16, 20]] } as Region;
  // biome-ignore format: points
  const axis = { type: 'mirror', slice: 0, locked: false, pts: [[32, 0], [32, 60]] } as Measurement;
  // biome-ignore format: points
  const reflection = { type: 'rect', slice: 0, of: 'a', mirrored: true, pts: [[56, 8], [48, 20]] } as Region;
  app.measures.set('s|native', [region, axis, reflection]);
  const viewport = Object.assign(Object.create(Viewport.prototype), VIEW) as Viewport;
  // The points change first, because `followChange` computes the reflection from the points as
  // they stand.
  const moved = (one: Measurement, by: number) => {
    one.pts = one.pts.map(([x, y]) => [x + by, y]);
    followChange(viewport, IMAGE, one);
    return reflection.pts.flat();
  };
  // The axis is now at x = 34, so 8 and 16 reflect to 68 − 8 = 60 and 68 − 16 = 52.
  expect(moved(axis, 2)).toEqual([60, 8, 52, 20]);
  expect(moved(region, 1)).toEqual([59, 8, 51, 20]);
  // Moving the reflection itself sets its `moved` flag, which ends the following.
  expect(moved(reflection, 5)).toEqual([64, 8, 56, 20]);
  // With the axis at 36 a following reflection would stand at 63 and 55.
  expect(moved(axis, 2)).toEqual([64, 8, 56, 20]);
});
