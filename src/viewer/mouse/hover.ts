/** What follows the mouse while no button is held. */

import { toImage } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { VertebraLabel } from '../../base/records/measurements.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import { isLoaded } from '../display/pixels/pixelCache.ts';
import { redrawOthers } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { BY_ID } from '../measurements/shapes/tools.ts';
import { vertAt } from '../measurements/vertebrae/shownLabels.ts';
import { ellipsoidGrabbed } from './claimants/editEllipsoid.ts';
import { MARK_REACH } from './claimants/moveCursorMark.ts';
import { crossAt, markerAt } from './cursor3d.ts';
import { awaitRest } from './hint/viewHint.ts';
import { markAt, nearestHandle, selectedPointAt, showOvalHandles } from './hits/editPoints.ts';
import { groupAt } from './hits/groupAt.ts';
import { hitAt } from './hits/hitAt.ts';
import { isPressed } from './press.ts';
import { toolCursor } from './toolCursor.ts';
import { growingShape } from './tools/pointByPoint.ts';

export function hover(viewport: Viewport, event: MouseEvent): void {
  const { image, locRect, locX } = viewport;
  const { offsetX: x, offsetY: y } = event;
  // Kept up to date even during a press or before the image has loaded, as both end this function
  // further down.
  viewport.mouseAt = [x, y];
  locX?.classList.toggle('show', !!locRect && isInBox(locRect, x, y));
  if (!image || !isLoaded(image)) return;
  const transform = viewport.transform(image);
  const point = toImage(transform, x, y);
  if (isPressed()) return;

  const shape = growingShape(viewport);
  if (shape) {
    // The last point of a growing shape is the loose one that follows the mouse. It is replaced on
    // each move, and the points already set stay: of three points the first two are kept.
    shape.pts = [...shape.pts.slice(0, -1), point];
    viewport.draw();
  }
  if (app.ortho && event.shiftKey) crossAt(viewport, point);
  // Must come before `pointer`, which reads `app.vertHover` to choose the cursor.
  lightVertebra(viewport, vertAt(viewport, x, y));
  viewport.canvas.style.cursor = pointer(viewport, image, transform, event);
  awaitRest(viewport, event, image, transform);
  viewport.overlays(image);
}

function lightVertebra(viewport: Viewport, label: VertebraLabel | null): void {
  // Most moves change nothing here, and leaving early spares a redraw of all viewports. An unset
  // value counts as null.
  if ((app.vertHover ?? null) === label) return;
  app.vertHover = label;
  viewport.draw();
  redrawOthers(viewport);
}

const isInBox = ([left, top, width, height]: [number, number, number, number], x: number, y: number) =>
  x >= left && x <= left + width && y >= top && y <= top + height;

/** Shows what a press would take hold of. */
function pointer(viewport: Viewport, image: ImageRecord, t: ViewTransform, event: MouseEvent): string {
  // The order of the checks is the order of precedence: the first thing found decides the cursor.
  // It should agree with the order in which a press is claimed, or the cursor promises something
  // else than the press does.
  const { offsetX: x, offsetY: y, altKey, shiftKey } = event;
  const { left } = app.tools;
  const selecting = left === 'select';
  const under = altKey || viewport.draft ? undefined : markAt(viewport, t, x, y);
  // Not just a query: this also shows or removes the edit points of the measurement under the
  // mouse, which is why it runs before the first return.
  showOvalHandles(viewport, under);
  if (under && nearestHandle(viewport, under, t, x, y) >= 0) return 'move';
  if (selectedPointAt(viewport, t, x, y) >= 0) return 'move';
  // With the selection tool the space between the members counts too, so the cursor changes
  // anywhere within the group's box.
  if (!altKey && !shiftKey && groupAt(viewport, t, x, y, selecting)) return 'move';
  if (app.vertHover) return 'pointer';
  const grabbed = app.ortho ? use('orthoGrab')?.(viewport, x, y) : null;
  // A grab is either the word "ring" or an object. The ring and a line are moved, anything else is
  // shown as a grab.
  if (grabbed) return grabbed === 'ring' || 'line' in grabbed ? 'move' : 'grab';
  if (viewport.fusion && use('Fusion')?.nearSwipe(viewport, x)) return 'ew-resize';
  if (viewport.fusion && altKey) return 'grab';
  if (!altKey && ellipsoidGrabbed(viewport, t, x, y, left)) return 'move';
  const mark = markerAt(image, t, left);
  if (mark && Math.hypot(mark[0] - x, mark[1] - y) <= MARK_REACH) return 'move';
  // The selection tool hits closed regions over their whole area. Other tools hit the outline, as
  // they can start a new shape inside.
  if (!BY_ID.get(left)?.overMarks && !viewport.draft && hitAt(viewport, t, x, y, !selecting)) return 'pointer';
  // An empty string takes the inline cursor away, and the style sheet decides.
  return toolCursor(left) ?? '';
}

/**
 * Undoes what `hover` left behind: the mouse position, the edit points and the lit vertebra, which
 * may also be lit in other viewports.
 */
export function leave(viewport: Viewport, { relatedTarget: next }: MouseEvent): void {
  const { image, locX } = viewport;
  viewport.mouseIn = false;
  viewport.mouseAt = null;
  // The way onto the button is no way out of the picture under it.
  if (next !== locX) locX?.classList.remove('show');
  showOvalHandles(viewport, undefined);
  lightVertebra(viewport, null);
  // In the orthogonal planes the whole viewport is drawn again, otherwise refreshing the overlays
  // is enough.
  if (app.ortho) viewport.draw();
  else viewport.overlays(image);
}
