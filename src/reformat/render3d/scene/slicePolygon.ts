import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { add, cross, distance, dot, type Triple } from '../../../base/geometry/vectors.ts';
import type { SampleGrid } from './sampledVolume.ts';

const ON_PLANE_MM = 1e-6;
const SAME_POINT_MM = 1e-5;

type Plane = Pick<PlacedImage, 'position' | 'rowDir' | 'colDir'>;

/** Where an image's plane cuts the volume's box, in order around the outline; empty when it misses the box. */
export function slicePlanePolygon({ O, R, C, N, size, s }: SampleGrid, { position, rowDir, colDir }: Plane): Triple[] {
  const normal = cross(rowDir, colDir);
  // Bit k of a corner's number tells its side along axis k.
  const corners = Array.from({ length: 8 }, (_, corner) =>
    [R, C, N].reduce<Triple>((point, axis, k) => add(point, axis, ((corner >> k) & 1) * size[k]! - s[k]! / 2), O),
  );
  const heights = corners.map((corner) => dot(normal, add(corner, position, -1)));
  const points: Triple[] = [];
  const keep = (point: Triple) => {
    if (points.every((other) => distance(point, other) >= SAME_POINT_MM)) points.push(point);
  };
  corners.forEach((corner, i) => {
    const a = heights[i]!;
    if (Math.abs(a) < ON_PLANE_MM) keep(corner);
    for (const other of [i | 1, i | 2, i | 4]) {
      const b = heights[other]!;
      if (a * b < 0) keep(add(corner, add(corners[other]!, corner, -1), a / (a - b)));
    }
  });
  if (points.length < 3) return [];
  const mean = points.reduce<Triple>((sum, point) => add(sum, point, 1 / points.length), [0, 0, 0]);
  const angle = (point: Triple) => Math.atan2(dot(add(point, mean, -1), colDir), dot(add(point, mean, -1), rowDir));
  return points.sort((a, b) => angle(a) - angle(b));
}
