/** The wheel goes through the slices; with Ctrl or Cmd it zooms. */
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import { closeContext } from '../kit/menu/contextMenu.ts';
import { create } from '../kit/wheelSteps.ts';

/** As much wheel distance zooms by the factor e. */
const ZOOM_DISTANCE = 300;

export function bindWheel(viewport: Viewport): void {
  const steps = create();
  const turn = (event: WheelEvent) => {
    event.preventDefault();
    closeContext();
    app.touched = viewport;
    if (event.ctrlKey || event.metaKey) {
      viewport.zoomAt(Math.exp(-event.deltaY / ZOOM_DISTANCE), event.offsetX, event.offsetY);
      return;
    }
    const step = steps.feed(event, app.wheelSpeed);
    if (step) viewport.step(step);
  };
  viewport.canvas.addEventListener('wheel', turn, { passive: false });
}
