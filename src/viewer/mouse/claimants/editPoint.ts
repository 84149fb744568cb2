/** A point of a measurement changes its shape. */
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import { markAt, nearestHandle, selectedPointAt, showOvalHandles } from '../hits/editPoints.ts';
import type { Claim, Press } from '../press.ts';
import { dragPoint } from '../tools/dragPoint.ts';

/**
 * Tries the mark under the mouse first and the points of the selected measurement second. Only the
 * first attempt selects something new.
 */
export function editPoint(press: Press): Claim {
  const { viewport, transform, event, x, y } = press;
  // Alt or an unfinished drawing skips this first attempt alone; the selected measurement's points
  // can still be taken below.
  const under = event.altKey || viewport.draft ? undefined : markAt(viewport, transform, x, y);
  const handle = under ? nearestHandle(viewport, under, transform, x, y) : -1;
  if (under && handle >= 0) {
    app.selected = under;
    showOvalHandles(viewport, under);
    drawAll();
    return dragPoint(press, under, handle);
  }
  const own = selectedPointAt(viewport, transform, x, y);
  // An index of zero or more can only belong to a selected measurement, hence the assertion.
  return own < 0 ? null : dragPoint(press, app.selected!, own);
}
