/** What a selection frame caught, to be moved as one. */

import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { markOnSlice } from '../../measurements/onSlice.ts';
import { selectable } from '../../measurements/selection.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { vertOnImage } from '../../measurements/vertebrae/plates.ts';
import { vertAt } from '../../measurements/vertebrae/shownLabels.ts';
import { hitAt } from './hitAt.ts';

/**
 * Viewport pixels added on each side of the members' bounding box.
 */
const MARGIN = 6;

/** Where a measurement or a vertebra label shows in the viewport. */
export function pointsOf(viewport: Viewport, t: ViewTransform, one: Measurement): ViewportPoint[] {
  const { image } = viewport;
  if (!image) return [];
  if (one.type === 'vert') {
    const point = vertOnImage(image, one.pos);
    return point ? [toScreen(t, point)] : [];
  }
  // If the measurement has no form of its own on this slice, its stored points are used. `vpts`
  // goes before `pts` where a mark has it.
  const mark: Mark = markOnSlice(viewport, one, image) ?? one;
  return (mark.vpts ?? mark.pts).map((point) => toScreen(t, point));
}

/** With `inside`, the empty space between the members takes hold of them too. */
export function groupAt(
  viewport: Viewport,
  t: ViewTransform,
  x: number,
  y: number,
  inside: boolean,
): Measurement[] | null {
  if (app.multi.size < 2) return null;
  // The set may hold measurements that can't be selected in this viewport. They don't count, so
  // the number is checked again after filtering.
  const members = selectable(viewport).filter((one) => app.multi.has(one));
  if (members.length < 2) return null;
  // With `inside`, closed regions are hit over their whole area, otherwise near the outline. A
  // vertebra label is looked for when no measurement is hit.
  const hit = hitAt(viewport, t, x, y, !inside) ?? vertAt(viewport, x, y);
  if (hit && members.includes(hit)) return members;
  const points = members.flatMap((one) => pointsOf(viewport, t, one));
  return inside && isAround(points, x, y) ? members : null;
}

/**
 * Tests the box around all points, not the shapes themselves: points from 100 to 200 across take
 * in 94 to 206. Without any points the limits are infinite the wrong way round, and the answer is
 * false.
 */
function isAround(points: readonly ViewportPoint[], x: number, y: number): boolean {
  const within = (value: number, all: number[]) =>
    value >= Math.min(...all) - MARGIN && value <= Math.max(...all) + MARGIN;
  return (
    within(
      x,
      points.map((point) => point[0]),
    ) &&
    within(
      y,
      points.map((point) => point[1]),
    )
  );
}
