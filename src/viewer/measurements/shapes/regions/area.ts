/*
 * Computes a region's area from its points alone, unclipped by any image; fewer than two points
 * give 0.
 */
import type { Mark } from '../mark.ts';
import { kindOf } from '../tools.ts';

/** Square pixels inside a closed region. */
export function areaOf({ type, pts }: Pick<Mark, 'type' | 'pts'>): number {
  const [p, q] = pts;
  if (!p || !q) return 0;
  const box = Math.abs((q[0] - p[0]) * (q[1] - p[1]));
  const { shape } = kindOf(type);
  if (shape === 'rectangle') return box;
  if (shape === 'ellipse') return (Math.PI / 4) * box;
  // Signed cross products, starting with the closing side; the direction of drawing only flips the
  // sign.
  let sum = 0;
  let a = pts.at(-1)!;
  for (const b of pts) {
    sum += a[0] * b[1] - b[0] * a[1];
    a = b;
  }
  return Math.abs(sum) / 2;
}
