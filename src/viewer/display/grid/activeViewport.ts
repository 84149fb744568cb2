import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { redrawOthers, refreshUi } from '../redraw.ts';
import { checkShown } from '../shown.ts';
import type { Viewport } from '../viewport.ts';

/** Makes a viewport the one that the toolbar, the keys and the panels work on. */
export function setActive(viewport: Viewport): void {
  const changed = app.active !== viewport;
  app.active = viewport;
  app.touched = viewport;
  checkShown();
  viewerEvents.emit('viewportTouched', viewport);
  if (changed) redrawOthers(null);
  for (const other of app.viewports) other.el.classList.toggle('active', other === viewport);
  refreshUi();
}
