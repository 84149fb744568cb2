/*
 * Checks which kind of hint `judge` gives for uniform spots above or below the brightness window,
 * and when it gives none, using small made-up CT and MR images.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { judge } from './clippingHint.ts';

/**
 * Two viewport pixels for each image pixel: the mouse at 100, 100 rests on pixel 50, 50, and the
 * judged spot has a radius of 4.5 pixels, well within the disc of 8.
 */
const t: ViewTransform = { a: 2, b: 0, c: 0, d: 2, e: 0, f: 0, scale: 2, fit: 2 };

/** Rests on the middle of an image of 100 × 100 pixels, of which `value` fills a disc around it. */
function kindOf(value: number, [wc, ww]: [number, number], more: { around?: number; head?: boolean; mr?: true } = {}) {
  const { around = value, head = false, mr } = more;
  const near = (i: number) => Math.hypot((i % 100) - 50, Math.floor(i / 100) - 50) < 8;
  const pixels = Float32Array.from({ length: 10_000 }, (_, i) => (near(i) ? value : around));
  const modality = mr ? 'MR' : 'CT';
  const image = { cols: 100, rows: 100, modality, pixels, min: 0, max: 1000 } as Partial<ImageRecord> as ImageRecord;
  return judge({ view: { wc, ww } as never }, image, t, 100, 100, head)?.kind;
}

test('what a cut-off spot is told about', () => {
  expect(kindOf(1000, [40, 400])).toBe('hi-bone');
  // This window ends at 500 + 700 = 1200, where the bone window is no longer suggested.
  expect(kindOf(3000, [500, 1400])).toBe('hi');
  expect(kindOf(400, [40, 400])).toBe('hi');
  expect(kindOf(100, [40, 400])).toBeUndefined();

  const soft: [number, number] = [40, 400];
  expect(kindOf(-800, soft)).toBe('lo-lung');
  expect(kindOf(-800, soft, { head: true })).toBe('lo');
  expect(kindOf(-800, soft, { around: 40 })).toBe('lo');
  expect(kindOf(-1000, soft)).toBeUndefined();

  // The air around a patient in the scanner is black in any window.
  expect(kindOf(50, [800, 200], { mr: true })).toBeUndefined();
  // With values from 0 to 1000 the background ends at 120, so 50 is passed over and 300 is
  // reported.
  expect(kindOf(300, [800, 200], { mr: true })).toBe('lo');
});
