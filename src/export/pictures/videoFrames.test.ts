/*
 * Pins the size of frames and the range of a clip at their limits.
 */
import { expect, test } from 'vitest';
import { clipRange, fitVideo } from './videoFrames.ts';

test.each([
  [2048, 1024, [1280, 640]],
  [511, 301, [512, 302]],
  [4000, 1, [1280, 2]],
])('a frame of %i × %i', (width, height, size) => {
  expect(fitVideo(width, height)).toEqual(size);
});

// At index 99 of 100, min(39, 69) gives 39.
test.each([
  [40, 35, [0, 39]],
  [100, 0, [0, 60]],
  [100, 50, [20, 80]],
  [100, 99, [39, 99]],
])('the clip of %i slices at index %i', (count, index, range) => {
  expect(clipRange(count, index)).toEqual(range);
});
