/** How a straightened image lies: so that it reads like the standard plane nearest to it. */
import { add, cross, direction, distance, length, unit } from '../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import type { CurveAxis } from '../../volumes/curvedStack.ts';

export interface CurveLayout {
  /** The points from the image's top, or from its left. */
  pts: PatientPoint[];
  /** The direction across the image, in which the curve is swept. */
  n: Vector;
  /** Of that direction about the curve, in radians. */
  turn: number;
  along: CurveAxis;
}

/** A curve that encloses more than this part of its span's square is bent, and is swept square to its own plane. */
const BENT = 0.04;
const MAINLY = 0.7;
const ORIGIN: Vector = [0, 0, 0];

/** Square to the plane that the points lie in; its length is twice the area that they enclose with their mean. */
function areaNormal(points: readonly PatientPoint[]): Vector {
  const mean = points.reduce((sum: Vector, point) => add(sum, point, 1 / points.length), ORIGIN);
  const rays = points.map((point) => add(point, mean, -1));
  return rays.slice(1).reduce((sum, ray, i) => add(sum, cross(rays[i]!, ray)), ORIGIN);
}

function spanOf(points: readonly PatientPoint[]): number {
  let span = 0;
  for (const a of points) for (const b of points) span = Math.max(span, distance(a, b));
  return span;
}

function sweepOf(points: readonly PatientPoint[]): Pick<CurveLayout, 'n' | 'along'> {
  const normal = areaNormal(points);
  if (points.length < 3 || length(normal) / 2 <= BENT * spanOf(points) ** 2) {
    const frontToBack = Math.abs(direction(points[0]!, points.at(-1)!)[1]) >= MAINLY;
    return { n: frontToBack ? [0, 0, -1] : [0, 1, 0], along: 'y' };
  }
  const n = unit(normal);
  const extent = (axis: 0 | 1 | 2) => {
    const levels = points.map((point) => point[axis]);
    return Math.max(...levels) - Math.min(...levels);
  };
  const lying = Math.abs(n[2]) > MAINLY || extent(2) < Math.max(extent(0), extent(1));
  return { n, along: lying ? 'x' : 'y' };
}

/** Down the image the front or the right is on the left; across it the head is at the top. */
function facesAway([x, y, z]: Vector, along: CurveAxis): boolean {
  if (along === 'y') return (Math.abs(x) > Math.abs(y) ? x : y) < 0;
  return Math.abs(z) > 0.3 ? z > 0 : y < 0;
}

/** Takes two points or more, and the turn about the curve in degrees. */
export function cprLayout(points: readonly PatientPoint[], angle: number): CurveLayout {
  const { n: sweep, along } = sweepOf(points);
  const [first, last] = [points[0]!, points.at(-1)!];
  const backwards = along === 'y' ? first[2] < last[2] : first[0] > last[0];
  const pts = backwards ? points.toReversed() : [...points];
  const n = facesAway(sweep, along) ? add(ORIGIN, sweep, -1) : sweep;
  return { pts, along, n, turn: (angle * Math.PI) / 180 };
}
