/** The points by which a measurement can be changed. */

import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresHere } from '../../measurements/lists/viewportLists.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { curveHandles } from '../../measurements/shapes/openCurve.ts';
import { isViewingTool } from '../../measurements/shapes/toolNames.ts';
import { kindOf } from '../../measurements/shapes/tools.ts';
import { isHit } from './hitAt.ts';

export const POINT_REACH = 8;

/** Of a measurement on several slices, only the points of the shown one. */
export const isPointHere = ({ index }: Viewport, { sl }: Mark, i: number): boolean => !sl || sl[i] === index;

/** Each point that can be taken hold of, with its distance from the mouse. */
function reachable(viewport: Viewport, mark: Mark, t: ViewTransform, x: number, y: number): [i: number, px: number][] {
  const pts = mark.pts.map((point) => toScreen(t, point));
  const indices = kindOf(mark.type).pulled ? curveHandles(pts) : [...pts.keys()];
  return indices
    .filter((i) => isPointHere(viewport, mark, i))
    .map((i): [number, number] => [i, Math.hypot(pts[i]![0] - x, pts[i]![1] - y)])
    .filter(([, px]) => px < POINT_REACH);
}

/** −1 when no point is near enough. */
export function nearestHandle(viewport: Viewport, mark: Mark, t: ViewTransform, x: number, y: number): number {
  const near = reachable(viewport, mark, t, x, y);
  return near.reduce((best, one) => (one[1] < best[1] ? one : best), [-1, Number.POSITIVE_INFINITY])[0];
}

/**
 * The measurement whose edit points show under the mouse. While a drawing tool is taken up others show none, so that a
 * new line can start right at the end of an old one.
 */
export function markAt(viewport: Viewport, t: ViewTransform, x: number, y: number): Measurement | undefined {
  const { left } = app.tools;
  const editing = left === 'select' || isViewingTool(left);
  const offers = (one: Measurement) =>
    kindOf(one.type).points === 'hover' &&
    !one.findingHidden &&
    (editing || one.type === 'oval' || one === app.selected);
  return measuresHere(viewport).findLast(
    (one) => offers(one) && (isHit(viewport, one, t, x, y) || nearestHandle(viewport, one, t, x, y) >= 0),
  );
}

export function showOvalHandles(viewport: Viewport, m: Measurement | undefined): void {
  const { image, hoveredMark: shown } = viewport;
  const next = m && image ? { m, image } : null;
  if (shown?.m === next?.m && shown?.image === next?.image) return;
  viewport.hoveredMark = next;
  viewport.draw();
}

/**
 * A point of the selected measurement under the mouse; −1 for none, and while a shape is being drawn, whose next point may
 * lie there.
 */
export function selectedPointAt(viewport: Viewport, t: ViewTransform, x: number, y: number): number {
  const { selected } = app;
  if (!selected || viewport.draft || ['none', 'fixed'].includes(kindOf(selected.type).points)) return -1;
  if (!measuresHere(viewport).includes(selected)) return -1;
  return nearestHandle(viewport, selected, t, x, y);
}
