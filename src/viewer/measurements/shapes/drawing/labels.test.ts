/*
 * Draws three length marks that lie close together through drawMark and checks that their value
 * boxes end up at separate heights. The three calls share one list, into which drawLabel puts each
 * box and from which the next call learns what to avoid. A fake canvas context stands in for the
 * browser.
 */
import { expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ImagePoint } from '../../../../base/records/points.ts';
import type { Mark } from '../mark.ts';
import { drawMark } from './drawMark.ts';
import type { Box } from './labels.ts';

test('in a picture the values of a lesion’s two sizes stand beside each other, each to be read', () => {
  vi.stubGlobal('document', { body: {} });
  vi.stubGlobal('getComputedStyle', () => ({ fontFamily: 'Inter' }));
  // It has only the methods that this path calls; a drawing step that needs another, such as arc,
  // would throw here.
  const context = {
    canvas: { width: 500, height: 200 },
    getTransform: () => ({ a: 1, d: 1 }),
    // Eight pixels a character make the label widths predictable.
    measureText: (text: string) => ({ width: 8 * text.length }),
    ...Object.fromEntries(
      ['save', 'restore', 'beginPath', 'moveTo', 'lineTo', 'stroke', 'setLineDash', 'fillRect', 'fillText'].map(
        (name) => [name, vi.fn()],
      ),
    ),
  } as unknown as CanvasRenderingContext2D;
  const t = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0, scale: 1, fit: 1 };
  const taken: Box[] = [];
  const draw = (...pts: [number, number][]) =>
    drawMark(
      context,
      t,
      { colSpacing: 1, rowSpacing: 1 } as ImageRecord,
      { type: 'length', pts: pts as ImagePoint[] } as Mark,
      false,
      { taken },
    );
  draw([100, 90], [150, 110]);
  draw([130, 85], [140, 120]);
  draw([120, 88], [145, 88]);
  // Each pair must be apart vertically, which is stricter than not overlapping.
  for (const one of taken)
    for (const other of taken)
      if (one !== other)
        expect(one.y + one.h <= other.y || other.y + other.h <= one.y, JSON.stringify(taken)).toBe(true);
  // The loop would also pass on an empty list, so the count proves that all three values were
  // drawn.
  expect(taken).toHaveLength(3);
});
