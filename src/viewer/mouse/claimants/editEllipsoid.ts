/** An ellipsoid is resized by the handles of its section, and moved by its inside. */
import { toImage } from '../../../base/geometry/viewTransform.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { app, type ToolId } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { isViewingTool } from '../../measurements/shapes/toolNames.ts';
import { Ell3d } from '../../measurements/spatial/ellipsoid.ts';
import { ellHit } from '../../measurements/spatial/ellipsoids.ts';
import type { Claim, Press } from '../press.ts';

/** What a press with a tool would take hold of. Other tools go on working inside an ellipsoid. */
export function ellipsoidGrabbed(viewport: Viewport, t: ViewTransform, x: number, y: number, tool: ToolId) {
  // While a shape is still being drawn, its next press must not be caught by an ellipsoid beneath
  // it.
  const hit = viewport.draft ? undefined : ellHit(viewport, t, x, y);
  if (!hit || tool === 'ell3d' || tool === 'select') return hit;
  // A negative handle means the inside. Viewing tools get hold of handles alone, and other tools
  // only of the handles of the ellipsoid already selected, so drawing inside one stays possible.
  return hit.handle >= 0 && (isViewingTool(tool) || app.selected === hit.ellipsoid) ? hit : undefined;
}

export function editEllipsoid(press: Press): Claim {
  const { viewport, image, transform, event, tool, point, x, y } = press;
  const hit = event.altKey ? undefined : ellipsoidGrabbed(viewport, transform, x, y, tool);
  if (!hit) return null;
  const { ellipsoid, section, handle } = hit;
  // Each move is worked out from this starting shape and not from the last one, so the steps of a
  // drag don't add up.
  const before = { c: ellipsoid.c, ax: ellipsoid.ax };
  app.selected = ellipsoid;
  drawAll();
  return {
    move(motion) {
      if (!press.moved) return;
      const to = toImage(transform, motion.x, motion.y);
      // The inside shifts by the way from the pressed point in image pixels: from (100, 80) to
      // (110, 75) is +10 and −5. A handle is given the new position itself.
      const shape =
        handle < 0
          ? Ell3d.move(before, image, to[0] - point[0], to[1] - point[1])
          : Ell3d.resize(before, image, section, handle, to);
      Object.assign(ellipsoid, shape);
      drawAll();
    },
    // A press without movement has only selected the ellipsoid, so no change is announced.
    release: () => press.moved && measuresChanged(),
  };
}
