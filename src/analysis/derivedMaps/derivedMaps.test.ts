/*
 * Checks the way of a computed map to its saved form: values become 16-bit integers, and a map
 * made from one frame finds its way back to that frame's file and place.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import { mapImage, mapSeries } from './records.ts';
import { mapSlices, storedValues } from './storedValues.ts';

test('stored values are rounded, limited to 16 bits and padded', () => {
  // NaN becomes the padding -1, and 0.3684 / 0.001 = 368.4 is rounded to 368.
  expect([...storedValues([Number.NaN, 0, 0.5, 0.3684], 0.001, -1)]).toEqual([-1, 0, 500, 368]);
  // 4000 / 0.1 = 40000 lies beyond 16 bits and stops at 32767.
  expect([...storedValues([6.67, 4000, -4000], 0.1)]).toEqual([67, 32767, -32768]);
});

test('a map of a multi-frame file has no file of its own, and is saved at the place of its frame', () => {
  const frame = { filePath: '/a.dcm', enhanced: true, frameIndex: 4, frames: 1, rows: 1, cols: 2 } as ImageRecord;
  // The frame lists itself, so the test can see that the map does not inherit the siblings.
  frame.siblings = [frame];
  const pixels = Float32Array.of(1, 2);
  const image = mapImage(frame, { pixels, min: 1, max: 2, windowCenter: 1, windowWidth: 2, seriesDesc: 'Map' });
  expect([image.filePath, image.siblings]).toEqual(['', undefined]);
  const source = { uid: '1', desc: '', number: 5, modality: 'MR', images: [frame] };
  // frameIndex counts from 0 and sourceFrame from 1, so 4 becomes 5.
  expect(mapSlices(mapSeries(source, '#map', { desc: 'Map', images: [image] }))).toEqual([
    { src: '/a.dcm', sourceFrame: 5, pixels: Int16Array.of(1, 2), rows: 1, cols: 2 },
  ]);
});
