/** Between the pixels of an image and the points of its viewport. */
import type { ImagePoint, Vector, ViewportPoint } from '../records/points.ts';
import type { ViewTransform } from '../records/views.ts';
import type { PlacedImage } from './imagePlane.ts';
import { along } from './vectors.ts';

type Linear = Pick<ViewTransform, 'a' | 'b' | 'c' | 'd'>;

export function toScreen({ a, b, c, d, e, f }: ViewTransform, [x, y]: ImagePoint): ViewportPoint {
  return [a * x + c * y + e, b * x + d * y + f];
}

export function toImage(t: ViewTransform, x: number, y: number): ImagePoint {
  return imageShift(t, x - t.e, y - t.f) as ImagePoint;
}

/** The step in image pixels that a step on the screen makes. */
export function imageShift({ a, b, c, d }: Linear, dx: number, dy: number): [x: number, y: number] {
  const det = a * d - b * c;
  return [(d * dx - c * dy) / det, (a * dy - b * dx) / det];
}

/** Which way in the patient a step on the screen leads. Not of length 1. */
export function screenDir(
  image: Partial<Pick<PlacedImage, 'rowDir' | 'colDir' | 'colSpacing' | 'rowSpacing'>>,
  t: Linear,
  dx: number,
  dy: number,
): Vector | undefined {
  const { rowDir, colDir } = image;
  if (!rowDir || !colDir) return undefined;
  const [x, y] = imageShift(t, dx, dy);
  return along([0, 0, 0], rowDir, x * (image.colSpacing || 1), colDir, y * (image.rowSpacing || 1)) as Vector;
}

export function samePt(p: ImagePoint, q: ImagePoint): boolean {
  return Math.abs(p[0] - q[0]) < 1e-6 && Math.abs(p[1] - q[1]) < 1e-6;
}
