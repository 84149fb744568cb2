/** Pictures taken around an axis, such as a turning projection: each lies in a plane of its own. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { add, cross, dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { joined } from './labels.ts';
import { byInstance } from './order.ts';

/** Fewer pictures don't play as a turn. */
const LEAST_TURNING = 4;

/** A view along the axis would break the turn when it is played: it goes apart. */
export function rotationParts(series: SeriesRecord): SeriesRecord[] {
  const images = series.images.toSorted(byInstance);
  const axis = turningAxis(images);
  const length = Math.hypot(...axis);
  const isAlong = (image: ImageRecord) => {
    const normal = normalOf(image);
    return normal !== undefined && length > 0.000001 && Math.abs(dot(normal, axis)) / length > 0.5;
  };
  const along = images.filter(isAlong);
  const turning = images.filter((image) => !isAlong(image));
  const rotation = { ...series, uid: `${series.uid}#rot`, rotation: true } as const;
  if (turning.length < LEAST_TURNING || !along.length) return [{ ...rotation, images }];
  const view = { ...series, uid: `${series.uid}#axis`, desc: joined(series.desc, 'вид вдоль оси'), images: along };
  return [{ ...rotation, images: turning }, view];
}

/** Neighbours that turn either way agree on the axis, so their products are summed with one sign. */
function turningAxis(images: ImageRecord[]): Vector {
  const normals = images.map((image) => normalOf(image) ?? ([0, 0, 0] as Vector));
  return normals.slice(1).reduce<Vector>(
    (sum, normal, i) => {
      const turn = cross(normals[i]!, normal);
      return add(sum, turn, dot(turn, sum) < 0 ? -1 : 1);
    },
    [0, 0, 0],
  );
}
