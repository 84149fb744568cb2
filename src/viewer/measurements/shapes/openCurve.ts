/** A freehand curve keeps all its points for its length; few of them are shown to take hold of. */
import type { ImagePoint, ViewportPoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';

/** Between two handles on the screen. */
const HANDLE_STEP = 24;

type Linear = Pick<ViewTransform, 'a' | 'b' | 'c' | 'd'>;
const IDENTITY: Linear = { a: 1, b: 0, c: 0, d: 1 };

/** How far apart two image points are on the screen. */
export function screenDistance(a: ImagePoint, b: ImagePoint, t: Linear): number {
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  return Math.hypot(t.a * dx + t.c * dy, t.b * dx + t.d * dy);
}

/** Indices of the points that carry handles; both ends always do. */
export function curveHandles(points: readonly ViewportPoint[]): number[] {
  if (!points.length) return [];
  const handles = [0];
  let since = 0;
  for (let i = 1; i < points.length - 1; i++) {
    since += Math.hypot(points[i]![0] - points[i - 1]![0], points[i]![1] - points[i - 1]![1]);
    if (since < HANDLE_STEP) continue;
    handles.push(i);
    since = 0;
  }
  if (points.length > 1) handles.push(points.length - 1);
  return handles;
}

/**
 * Moves one point and pulls its neighbours along the curve with it, less and less up to `radius` on the screen. A part
 * of the curve that only passes close by stays. Start from the points of the press: then repeated moves don't add up.
 */
export function editOpenCurve(
  points: readonly ImagePoint[],
  index: number,
  target: ImagePoint,
  radius: number,
  transform: Linear = IDENTITY,
): ImagePoint[] {
  const grabbed = points[index];
  if (!grabbed) return points.map(([x, y]) => [x, y]);
  let length = 0;
  const arc = points.map((point, i) => {
    if (i) length += screenDistance(points[i - 1]!, point, transform);
    return length;
  });
  const [dx, dy] = [target[0] - grabbed[0], target[1] - grabbed[1]];
  return points.map(([x, y], i) => {
    const isEnd = i === 0 || i === points.length - 1;
    const away = Math.min(1, Math.abs(arc[i]! - arc[index]!) / Math.max(radius, 1e-6));
    const weight = i === index ? 1 : isEnd ? 0 : (1 - away) ** 2 * (1 + 2 * away);
    return [x + weight * dx, y + weight * dy];
  });
}
