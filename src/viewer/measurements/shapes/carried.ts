/** A mark's shape carried to another place of an image, where it may lie turned. */

import type { ImagePoint } from '../../../base/records/points.ts';
import type { Mark } from './mark.ts';
import { kindOf } from './tools.ts';

/** In pixels. A side that runs off by less still counts as level. */
const LEVEL = 0.05;
const OUTLINE_POINTS = 72;
/** An outline's chords cut off a little of the ellipse; this much larger, it holds the same area. */
const AROUND = Math.sqrt((2 * Math.PI) / (OUTLINE_POINTS * Math.sin((2 * Math.PI) / OUTLINE_POINTS)));

/**
 * The points where `carry` puts them. A rectangle and an ellipse are stored by two corners, which say nothing of a turn:
 * a turned one becomes the outline that it has there.
 */
export function carriedShape<M extends Pick<Mark, 'type' | 'pts'>>(
  { type, pts }: M,
  carry: (point: ImagePoint) => ImagePoint,
): Pick<M, 'type' | 'pts'> {
  const { shape } = kindOf(type);
  const [p, q] = pts;
  if ((shape !== 'rectangle' && shape !== 'ellipse') || !p || !q) return { type, pts: pts.map(carry) };
  const corners = [p, [q[0], p[1]], q, [p[0], q[1]]].map((corner) => carry(corner as ImagePoint));
  const [a, b, c, d] = corners as [ImagePoint, ImagePoint, ImagePoint, ImagePoint];
  if (isLevel(a, b) && isLevel(b, c)) return { type, pts: [a, c] };
  if (shape === 'rectangle') return { type: 'polygon', pts: corners } as Pick<M, 'type' | 'pts'>;
  const outline = Array.from({ length: OUTLINE_POINTS }, (_, i): ImagePoint => {
    const angle = (2 * Math.PI * i) / OUTLINE_POINTS;
    const [x, y] = [(AROUND * Math.cos(angle)) / 2, (AROUND * Math.sin(angle)) / 2];
    const at = (axis: 0 | 1) => (a[axis] + c[axis]) / 2 + x * (b[axis] - a[axis]) + y * (d[axis] - a[axis]);
    return [at(0), at(1)];
  });
  return { type: 'pencil', pts: outline } as Pick<M, 'type' | 'pts'>;
}

const isLevel = (a: ImagePoint, b: ImagePoint) => Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) < LEVEL;
