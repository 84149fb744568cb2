/*
 * Intersects two rectangles axis by axis; ones that only touch or lie apart give 0.
 */
import type { Rectangle } from './types.ts';

/** The area that two rectangles share. */
export function overlap(a: Rectangle, b: Rectangle): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  // Clamped one by one, since two negative sides would multiply to a positive area.
  return Math.max(0, width) * Math.max(0, height);
}
