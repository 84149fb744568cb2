/*
 * Compares the spans from `rowSpans` with `insideTest`, asked pixel by pixel, for pseudo-random
 * shapes of four types on a 40 by 40 grid.
 */
import { expect, test } from 'vitest';
import type { ImagePoint } from '../../../../base/records/points.ts';
import { insideTest } from './insideTest.ts';
import { rowSpans } from './rowSpans.ts';

const SIZE = 40;

test('the spans of a region hold the pixels whose centres lie inside', () => {
  let seed = 1;
  const random = () => {
    // The seed starts at 1 in every run, so a failing shape comes back; the product stays below
    // 2^53 and is exact.
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  // Half and whole numbers lie on centres and borders of pixels.
  const place = () => Math.round(random() * 4 * SIZE) / 4;
  const points = (count: number): ImagePoint[] => Array.from({ length: count }, () => [place(), place()]);
  for (const [type, count] of [
    ['rect', 2] as const,
    ['oval', 2] as const,
    ['polygon', 7] as const,
    ['pencil', 30] as const,
  ])
    for (let i = 0; i < 60; i++) {
      const shape = { type, pts: points(count) };
      const inside = insideTest(shape);
      const spansOf = rowSpans(shape);
      const [found, wanted]: [number[], number[]] = [[], []];
      for (let row = 0; row < SIZE; row++)
        for (let x = 0; x < SIZE; x++) {
          // A span whose first column exceeds its last holds nothing, and overlapping spans add a
          // pixel once.
          if (spansOf(row).some(([first, last]) => x >= first && x <= last)) found.push(row * SIZE + x);
          if (inside(x + 0.5, row + 0.5)) wanted.push(row * SIZE + x);
        }
      // Both lists fill in the same scan order, so no sorting is needed.
      expect(found).toEqual(wanted);
    }
});
