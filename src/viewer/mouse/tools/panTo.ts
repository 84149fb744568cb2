import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { redrawOthers } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';

/** Linked viewports move by the same way on the screen, each from where it stands, since their planes may differ. */
export function panTo(viewport: Viewport, x: number, y: number): void {
  const { view } = viewport;
  const [dx, dy] = [x - view.panX, y - view.panY];
  view.panX = x;
  view.panY = y;
  if ((!dx && !dy) || !viewport.series || !use('zoomPanLinked')?.(true)) return;
  for (const other of app.viewports) {
    if (other === viewport || !other.series) continue;
    other.view.panX += dx;
    other.view.panY += dy;
  }
  app.linkKey = '';
  viewerEvents.emit('linkedPanned', viewport, [dx, dy]);
  if (viewport !== app.active) redrawOthers(viewport);
}
