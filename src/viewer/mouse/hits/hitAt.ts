/** Which measurement lies under a point of the viewport. The one drawn on top wins. */

import type { Measurement } from '../../../base/records/measurements.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresHere } from '../../measurements/lists/viewportLists.ts';
import { markOnSlice } from '../../measurements/onSlice.ts';
import { labelAt } from '../../measurements/shapes/drawing/labels.ts';
import { hitTest } from '../../measurements/shapes/hitTest.ts';

/** With `edge`, a closed region is hit near its outline only, so that one can work inside it. */
export function hitAt(viewport: Viewport, t: ViewTransform, x: number, y: number, edge: boolean): Measurement | null {
  return measuresHere(viewport).findLast((one) => isHit(viewport, one, t, x, y, edge)) ?? null;
}

export function isHit(
  viewport: Viewport,
  measurement: Measurement,
  t: ViewTransform,
  x: number,
  y: number,
  edge = false,
): boolean {
  const { image } = viewport;
  const mark = image && !measurement.findingHidden && markOnSlice(viewport, measurement, image);
  if (!mark) return false;
  // At the right border a text stands beside its point.
  return hitTest(t, mark, x, y, edge) || (mark.type === 'text' && labelAt(viewport.canvas, mark, x, y));
}
