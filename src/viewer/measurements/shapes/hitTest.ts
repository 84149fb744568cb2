/** Whether the mouse touches a mark. All distances are on the screen, the same at any zoom. */
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import type { Mark } from './mark.ts';
import { ellipseOf, pointInPolygon } from './regions/insideTest.ts';
import { kindOf } from './tools.ts';

const NEAR = 6;
const NEAR_POINT = 10;
const NEAR_TTTG_POINT = 8;
/** Around a text's top left corner, however long the text is. */
const TEXT_BOX = { left: -4, right: 160, top: -4, bottom: 22 };
/** A symmetry axis runs on beyond its points. */
export const AXIS_REACH = 4000;

type Point = readonly [x: number, y: number];

export function segDist(px: number, py: number, a: Point, b: Point): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const along = ((px - a[0]) * dx + (py - a[1]) * dy) / (dx * dx + dy * dy || 1);
  const t = Math.min(1, Math.max(0, along));
  return Math.hypot(px - a[0] - t * dx, py - a[1] - t * dy);
}

/** The two ends of a line, carried on to both sides. */
export function stretched([a, b]: readonly ViewportPoint[], by: number): [ViewportPoint, ViewportPoint] {
  const [dx, dy] = [b![0] - a![0], b![1] - a![1]];
  const k = by / (Math.hypot(dx, dy) || 1);
  return [
    [a![0] - dx * k, a![1] - dy * k],
    [b![0] + dx * k, b![1] + dy * k],
  ];
}

/** A closed region is hit near its outline and inside; with `edge` not inside, so that one can work there. */
export function hitTest(t: ViewTransform, mark: Mark, x: number, y: number, edge = false): boolean {
  const near = (a?: Point, b?: Point) => !!a && !!b && segDist(x, y, a, b) < NEAR;
  if (mark.cobbSegments)
    return mark.cobbSegments.some(({ pts: [a, b], remote }) => !remote && b && near(toScreen(t, a!), toScreen(t, b)));

  const pts = (mark.vpts ?? mark.pts).map((point) => toScreen(t, point));
  const [a, b, c, d] = pts;
  const nearPath = () => pts.some((point, i) => near(pts[i - 1], point));
  if (!a) return false;
  switch (kindOf(mark.type).shape) {
    case 'point':
      return Math.hypot(x - a[0], y - a[1]) < NEAR_POINT;
    case 'text': {
      const [dx, dy] = [x - a[0], y - a[1]];
      return dx > TEXT_BOX.left && dx < TEXT_BOX.right && dy > TEXT_BOX.top && dy < TEXT_BOX.bottom;
    }
    case 'rectangle':
      return !!b && hitsBox(a, b, x, y, edge);
    case 'ellipse':
      return !!b && hitsEllipse(pts, x, y, edge);
    case 'twoLines':
    case 'cobb':
    case 'ventricles':
      return near(a, b) || near(c, d);
    case 'mirror':
      return !mark.locked && !!b && near(...stretched(pts, AXIS_REACH));
    case 'tttg':
      return near(a, b) || pts.some((point) => Math.hypot(x - point[0], y - point[1]) < NEAR_TTTG_POINT);
    case 'pieces':
      return [mark.pts, ...(mark.pieces ?? [])].some((piece) => hitTest(t, { type: 'pencil', pts: piece }, x, y, edge));
    case 'outline':
    case 'ellipsoid':
      return (!edge && pointInPolygon(pts, x, y)) || (pts.length > 2 && near(pts.at(-1), a)) || nearPath();
    case 'path':
    case 'arrow':
    case 'freehand':
    case 'dashedCurve':
    case 'none':
      return nearPath();
  }
}

function hitsBox(a: Point, b: Point, x: number, y: number, edge: boolean): boolean {
  const [left, right] = a[0] < b[0] ? [a[0], b[0]] : [b[0], a[0]];
  const [top, bottom] = a[1] < b[1] ? [a[1], b[1]] : [b[1], a[1]];
  if (!edge && x >= left && x <= right && y >= top && y <= bottom) return true;
  const corners: Point[] = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ];
  return corners.some((corner, i) => segDist(x, y, corner, corners[(i + 1) % 4]!) < NEAR);
}

function hitsEllipse(corners: readonly Point[], x: number, y: number, edge: boolean): boolean {
  const { cx, cy, rx, ry } = ellipseOf(corners);
  const [dx, dy] = [(x - cx) / rx, (y - cy) / ry];
  const out = Math.hypot(dx, dy);
  // How far the outline lies from here, by how fast `out` grows.
  const away = (Math.abs(out - 1) * out) / Math.hypot(dx / rx, dy / ry);
  return (!edge && out <= 1) || away < NEAR;
}
