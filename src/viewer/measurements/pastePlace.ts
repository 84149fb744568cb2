/** Where the points of a copied mark go on another image. */
import { dropOnto, normalOf, type PlacedImage, worldAt } from '../../base/geometry/imagePlane.ts';
import { cross, dot, length, rotate, unit } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { DrawnMeasurement } from '../../base/records/measurements.ts';
import type { ImagePoint, Vector } from '../../base/records/points.ts';
import { hasSpacing } from './shapes/millimetres.ts';
import { isClosed, kindOf } from './shapes/tools.ts';

type Carry = (point: ImagePoint) => ImagePoint;
export type Picture = Pick<ImageRecord, 'cols' | 'rows' | 'colSpacing' | 'rowSpacing'>;

/** The cosine of the tilt from which on a plane shows another section through the tissue. */
const CROSSING = Math.SQRT1_2;
/** In millimetres. What leaves a plane by less lies in it. */
const IN_PLANE = 1;

/** The point that keeps its place, while the rest of the mark lies around it: what an arrow points at, else the middle. */
function anchorOf({ type, pts }: DrawnMeasurement): ImagePoint {
  if (kindOf(type).shape === 'arrow') return pts[0]!;
  const mean = (axis: 0 | 1) => pts.reduce((sum, point) => sum + point[axis], 0) / pts.length;
  return [mean(0), mean(1)];
}

/** From the anchor's new place, so far for each column and each row. */
function around(anchor: ImagePoint, to: ImagePoint, column: ImagePoint, row: ImagePoint): Carry {
  return (point) => {
    const [x, y] = [point[0] - anchor[0], point[1] - anchor[1]];
    return [to[0] + x * column[0] + y * row[0], to[1] + x * column[1] + y * row[1]];
  };
}

/** Regions never lie in a plane that crosses theirs; a line may lie where the two planes meet. */
function liesInBoth(src: PlacedImage, mark: DrawnMeasurement, normal: Vector): boolean {
  const [x, y] = [src.colSpacing * dot(src.rowDir, normal), src.rowSpacing * dot(src.colDir, normal)];
  const heights = mark.pts.map((point) => point[0] * x + point[1] * y);
  return !isClosed(mark) && Math.max(...heights) - Math.min(...heights) <= IN_PLANE;
}

/**
 * To the same place of the body. On a tilted plane the mark is tilted with it and keeps its sizes, which a projection
 * would shorten. Nothing on a crossing plane, for a mark whose value would say nothing there.
 */
export function carryInBody(src: PlacedImage, onto: PlacedImage, mark: DrawnMeasurement): Carry | undefined {
  const [own, normal] = [normalOf(src)!, normalOf(onto)!];
  const cosine = dot(own, normal);
  const hasValue = kindOf(mark.type).value !== 'none';
  if (Math.abs(cosine) < CROSSING && hasValue && !liesInBoth(src, mark, normal)) return undefined;
  const axis = cross(own, normal);
  // Of the plane's two sides the nearer one.
  const angle = Math.atan2(length(axis), Math.abs(cosine)) * (cosine < 0 ? -1 : 1);
  const step = (way: Vector, spacing: number): ImagePoint => {
    const turned = rotate(way, unit(axis), angle);
    const along = (direction: Vector, own: number) => (dot(turned, direction) * spacing) / own;
    return [along(onto.rowDir, onto.colSpacing), along(onto.colDir, onto.rowSpacing)];
  };
  const anchor = anchorOf(mark);
  const { point } = dropOnto(onto, worldAt(src, anchor)!);
  return around(anchor, point, step(src.rowDir, src.colSpacing), step(src.colDir, src.rowSpacing));
}

/** To the same place of the picture, with the same sizes where both pictures tell them. */
export function carryOnPicture(src: Picture, onto: Picture, mark: DrawnMeasurement): Carry {
  const anchor = anchorOf(mark);
  const [x, y] = [onto.cols / src.cols, onto.rows / src.rows];
  const inMm = hasSpacing(src) && hasSpacing(onto);
  const column = inMm ? src.colSpacing / onto.colSpacing : x;
  const row = inMm ? src.rowSpacing / onto.rowSpacing : y;
  return around(anchor, [anchor[0] * x, anchor[1] * y], [column, 0], [0, row]);
}
