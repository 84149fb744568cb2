/*
 * Checks the automatic contour on a small synthetic image: which pixels a click takes, the outline
 * around them, and the values that labelText derives from it. A second test covers how a sideways
 * drag changes the range of values.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { GrowCore } from './growCore.ts';
import { labelText } from './labelText.ts';

/** Points such as "0 0, 20 0". */
const at = (text: string) => text.split(', ').map((point) => point.split(' ').map(Number) as ImagePoint);

/** 64 × 64 zeros with a block of 100 whose middle has a hole. */
function block() {
  const pixels = new Int16Array(64 * 64);
  const fill = (from: number, to: number, value: number) => {
    // Fills a square, as the same bounds serve for rows and columns; pixels lie row by row.
    for (let y = from; y < to; y++) pixels.fill(value, y * 64 + from, y * 64 + to);
  };
  fill(20, 40, 100);
  // This must follow the larger fill, which would otherwise cover the hole.
  fill(28, 32, 0);
  return { pixels, cols: 64, rows: 64 };
}

test('takes the clicked structure with its holes, and draws around as much area', () => {
  const image = block();
  const grown = GrowCore.contour(image, [22.5, 22.5], 200)!;
  // Half the range is 0.15 × 200 = 30, hence 70 to 130 around 100. The 400 pixels are the full 20
  // × 20 square, including the 16 of the hole.
  expect(grown).toMatchObject({ pixels: 400, ran: false, seed: 100, lo: 70, hi: 130 });
  expect(grown.edge).toEqual(at('20 20, 40 20, 40 40, 20 40'));
  expect(grown.pts.length).toBeGreaterThan(8);
  expect(GrowCore.area(grown.pts)).toBeCloseTo(400, 6);
  const record = { ...image, modality: 'MR', imageType: '', colSpacing: 1, rowSpacing: 1 } as unknown as ImageRecord;
  // The statistics do count the hole's zeros: 384 × 100 / 400 = 96.
  expect(labelText(record, { type: 'pencil', pts: grown.pts, edge: grown.edge, auto: true })).toBe(
    'Среднее: 96  SD: 19,6\nМин: 0  Макс: 100\nПлощадь: 4,00 см²',
  );
  // Corners alone don't connect.
  image.pixels[19 * 64 + 19] = 100;
  expect(GrowCore.contour(image, [22.5, 22.5], 200)!.pixels).toBe(400);
  // A single pixel has four corners, too few for smoothing, so they come back unchanged.
  expect(GrowCore.contour(image, [19.5, 19.5], 200)).toMatchObject({ pixels: 1, pts: { length: 4 } });
  // The background has far more than a quarter of the 4096 pixels, so growth stops at the limit of
  // 1024.
  expect(GrowCore.contour(image, [2, 2], 200)).toMatchObject({ ran: true });
  expect(GrowCore.contour(image, [64, 2], 200)).toBeNull();
});

test('dragging sideways widens and narrows the range', () => {
  // The first 6 pixels count for nothing, so 166 is a move of 160, which doubles 0.15, and -166
  // halves it. The extremes stop at 0.6 and 0.01.
  expect([0, 6, -6, 166, -166, 2000, -2000].map(GrowCore.share)).toEqual([0.15, 0.15, 0.15, 0.3, 0.075, 0.6, 0.01]);
});
