/** Where planes across the ventricle cut a long-axis image. Points are image millimetres. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { dot } from '../../../../base/geometry/vectors.ts';
import { clamp } from '../../../../base/numbers.ts';
import type { Vector } from '../../../../base/records/points.ts';
import { type Point, sizeInMm } from '../../shared/view.ts';
import { gap } from '../core/contourLines.ts';
import { gridToPatient, NO_CROP } from '../core/gridSpace.ts';
import { between } from '../core/strokes.ts';

export type Segment = [Point, Point];

/** How far along the axis a point of the image lies. */
export const levelAt = (image: PlacedImage, axis: Vector, point: Point): number =>
  dot(gridToPatient(image, NO_CROP, point), axis);

/** The line of the image's points at a level, from edge to edge; nothing when the plane misses the image. */
export function cutAt(image: PlacedImage, axis: Vector, level: number): Segment | undefined {
  const { width, height } = sizeInMm(image);
  // biome-ignore format: one list
  const corners: Point[] = [[0, 0], [width, 0], [width, height], [0, height]];
  const [first, second] = corners.flatMap((from, i) => {
    const to = corners[(i + 1) % 4]!;
    const [before, after] = [levelAt(image, axis, from) - level, levelAt(image, axis, to) - level];
    return before < 0 !== after < 0 ? [between(from, to, before / (before - after))] : [];
  });
  return first && second && [first, second];
}

function distanceTo([a, b]: Segment, point: Point): number {
  const along = ((point[0] - a[0]) * (b[0] - a[0]) + (point[1] - a[1]) * (b[1] - a[1])) / (gap(a, b) ** 2 || 1);
  return gap(point, between(a, b, clamp(along, 0, 1)));
}

export function nearestSegment<L extends { ends: Segment }>(lines: readonly L[], point: Point, reach: number) {
  const away = ({ ends }: L) => distanceTo(ends, point);
  return lines.filter((line) => away(line) < reach).sort((a, b) => away(a) - away(b))[0];
}
