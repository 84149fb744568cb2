/** Pixels may be oblong, so lengths and angles are worked out in millimetres. Without a spacing a pixel counts as one. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import type { Mark } from './mark.ts';

export type Spaced = Pick<ImageRecord, 'colSpacing' | 'rowSpacing'>;
type Plane = [x: number, y: number];

export const hasSpacing = ({ colSpacing, rowSpacing }: Spaced): boolean => colSpacing > 0 && rowSpacing > 0;

/** From one image point to another, in millimetres. */
export function mmStep(image: Spaced, a: ImagePoint, b: ImagePoint): Plane {
  return [(b[0] - a[0]) * (image.colSpacing || 1), (b[1] - a[1]) * (image.rowSpacing || 1)];
}

export const mmDist = (image: Spaced, a: ImagePoint, b: ImagePoint): number => Math.hypot(...mmStep(image, a, b));

export function fmtLen(image: Spaced, mm: number): string {
  if (!hasSpacing(image)) return `${fixed(mm, 1)} пикс.`;
  return mm >= 10 ? `${fixed(mm / 10, 2)} см` : `${fixed(mm, 1)} мм`;
}

/** The point that lies some millimetres away along a direction of length 1. */
function moved(image: Spaced, [x, y]: ImagePoint, [nx, ny]: Plane, mm: number): ImagePoint {
  return [x + (nx * mm) / (image.colSpacing || 1), y + (ny * mm) / (image.rowSpacing || 1)];
}

/** At a right angle to a line, of length 1. */
function normal(image: Spaced, a: ImagePoint, b: ImagePoint): Plane {
  const [x, y] = mmStep(image, a, b);
  const size = Math.hypot(x, y) || 1;
  return [-y / size, x / size];
}

const dot = (a: Plane, b: Plane) => a[0] * b[0] + a[1] * b[1];

/** The points of two lines that cross at a right angle, with that angle applied; other marks as they are. */
export function shapePts(image: Spaced, { type, pts }: Pick<Mark, 'type' | 'pts'>): ImagePoint[] {
  const [a, b, c, d] = pts;
  if (!a || !b || !c) return pts;
  const across = normal(image, a, b);
  if (type === 'perp' && d) return [a, b, c, moved(image, c, across, dot(mmStep(image, c, d), across))];
  if (type !== 'axis') return pts;
  const middle: ImagePoint = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
  const half = Math.abs(dot(mmStep(image, middle, c), across));
  return [a, b, moved(image, middle, across, -half), moved(image, middle, across, half)];
}

/** The same two lines after an end of the first one moved: the second turns with it and keeps its length. */
export function turnedLines(
  image: Spaced,
  { type, pts }: Pick<Mark, 'type' | 'pts'>,
  [a, b]: readonly ImagePoint[],
): ImagePoint[] {
  const [oldA, oldB, c, d] = pts as [ImagePoint, ImagePoint, ImagePoint, ImagePoint];
  const length = dot(mmStep(image, c, d), normal(image, oldA, oldB));
  const across = normal(image, a!, b!);
  if (type === 'perp') return [a!, b!, c, moved(image, c, across, length)];
  const middle: ImagePoint = [(a![0] + b![0]) / 2, (a![1] + b![1]) / 2];
  return [a!, b!, moved(image, middle, across, -length / 2), moved(image, middle, across, length / 2)];
}

/** Reflects points across the line of a symmetry axis. */
export function mirrorAcross(image: Spaced, axis: Pick<Mark, 'pts'>): (point: ImagePoint) => ImagePoint {
  const [a, b] = axis.pts as [ImagePoint, ImagePoint];
  const across = normal(image, a, b);
  return (point) => moved(image, point, across, -2 * dot(mmStep(image, a, point), across));
}
