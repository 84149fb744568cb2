/** Shapes that one drag draws. */

import type { ImagePoint } from '../../../base/records/points.ts';
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import { commit } from '../../measurements/commit.ts';
import type { Draft } from '../../measurements/draft.ts';
import { screenDistance } from '../../measurements/shapes/openCurve.ts';
import { kindOf, type MarkTool } from '../../measurements/shapes/tools.ts';
import { hitAt } from '../hits/hitAt.ts';
import type { Press, PressDrag } from '../press.ts';

/** On the screen, between two points of a stroke. */
const STROKE_STEP = 2;
/** In image pixels, between the ends of a shape. */
const SMALLEST = 1;

/** Of a region twice the shorter side: a level drag gives it no area. */
function sizeOf({ type, pts }: Draft): number {
  const [a, b] = pts as [ImagePoint, ImagePoint];
  const sides = [Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])];
  const { shape } = kindOf(type);
  return ['rectangle', 'ellipse', 'ellipsoid'].includes(shape) ? 2 * Math.min(...sides) : Math.hypot(...sides);
}

export function drawShape(press: Press, { id: type }: MarkTool): PressDrag {
  const { viewport, point: first, index: slice } = press;
  const draft: Draft = { type, slice, pts: [first, first] };
  viewport.draft = draft;
  return {
    move({ point }) {
      if (!point || viewport.draft !== draft) return;
      draft.pts = [first, point];
      viewport.draw();
    },
    release() {
      // On large images a shaking hand goes over several pixels.
      finishDrawn(press, draft, press.moved && sizeOf(draft) > SMALLEST);
    },
  };
}

export function drawFreehand(press: Press, { id: type, pulled }: MarkTool): PressDrag {
  const { viewport, transform, point: first, index: slice } = press;
  const draft: Draft = { type, slice, pts: [first] };
  viewport.draft = draft;
  const fromLast = (point: ImagePoint) => screenDistance(draft.pts.at(-1)!, point, transform);
  return {
    move({ point }) {
      if (!point || viewport.draft !== draft || fromLast(point) <= STROKE_STEP) return;
      draft.pts.push(point);
      viewport.draw();
    },
    release(motion) {
      const end = motion?.point;
      // The curve ends where the button was let go, however quick the stroke.
      if (pulled && end && fromLast(end) > 1e-6) draft.pts.push(end);
      const far = draft.pts.some((point) => screenDistance(first, point, transform) > STROKE_STEP);
      finishDrawn(press, draft, pulled ? far : draft.pts.length >= 3);
    },
  };
}

/** What is too small was a click, which selects what lies under it, also from inside a region. */
export function finishDrawn({ viewport, transform, x, y }: Press, draft: Draft, isLarge: boolean): void {
  // Esc has dropped it.
  if (viewport.draft !== draft) return;
  if (isLarge) {
    commit(viewport, draft);
    return;
  }
  viewport.draft = null;
  app.selected = hitAt(viewport, transform, x, y, false);
  drawAll();
}
