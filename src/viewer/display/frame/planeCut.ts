/** Where another plane cuts an image. */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import { samePt } from '../../../base/geometry/viewTransform.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../../base/records/points.ts';

/** a·x + b·y + c = 0 in the image's pixels, in millimetres along the plane's normal. */
export interface CutLine {
  a: number;
  b: number;
  c: number;
}

type Segment = [from: ImagePoint, to: ImagePoint];

/** Null when the planes are nearly parallel: `least` is the sine of the smallest angle that counts. */
export function cutLine(image: PlacedImage, normal: Vector, point: PatientPoint, least: number): CutLine | null {
  const across = dot(image.rowDir, normal);
  const down = dot(image.colDir, normal);
  if (Math.hypot(across, down) < least) return null;
  const a = image.colSpacing * across;
  const b = image.rowSpacing * down;
  return { a, b, c: dot(image.position, normal) - dot(point, normal) - 0.5 * a - 0.5 * b };
}

/** The part of the line that lies on the image; null when it misses the image. */
export function withinImage({ a, b, c }: CutLine, cols: number, rows: number): Segment | null {
  const points: ImagePoint[] = [];
  if (Math.abs(b) > 1e-9) {
    for (const x of [0, cols]) {
      const y = -(a * x + c) / b;
      if (y >= 0 && y <= rows) points.push([x, y]);
    }
  }
  if (Math.abs(a) > 1e-9) {
    for (const y of [0, rows]) {
      const x = -(b * y + c) / a;
      if (x >= 0 && x <= cols) points.push([x, y]);
    }
  }
  const [first, ...others] = points;
  // A line through a corner meets two borders there.
  const last = others.findLast((point) => !first || !samePt(first, point));
  return first && last ? [first, last] : null;
}

/** The planes of the orthogonal reformat are cut down to a few degrees. */
const NEARLY_PARALLEL = 0.05;

export function planeLine(image: PlacedImage, other: PlacedImage): Segment | null {
  const line = cutLine(image, normalOf(other)!, other.position, NEARLY_PARALLEL);
  return line && withinImage(line, image.cols, image.rows);
}
