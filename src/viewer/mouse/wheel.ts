/** The wheel goes through the slices; with Ctrl or Cmd it zooms. */

import { closeContext } from '../../kit/menu/contextMenu.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import { create } from './wheelSteps.ts';
import { wheelZoom } from './wheelZoom.ts';

/** Degrees about the curve for each event. */
const CURVE_STEP = 5;

/** With Alt: the slice of an overlaid series, or the turn of a straightened curve. */
function turnOther(viewport: Viewport, by: 1 | -1): boolean {
  if (viewport.fusion) {
    use('Fusion')?.stepSlice(viewport, by);
    return true;
  }
  const cpr = use('Cpr');
  if (!cpr?.on || viewport.orientation !== 'curved') return false;
  cpr.angle = ((cpr.angle + CURVE_STEP * by + 540) % 360) - 180;
  void use('cprRebuild')?.();
  return true;
}

export function bindWheel(viewport: Viewport): void {
  const steps = create();
  const turn = (event: WheelEvent) => {
    event.preventDefault();
    closeContext();
    app.touched = viewport;
    if (!event.ctrlKey && !event.metaKey && use('Angio')?.wheel(viewport, event)) return;
    if (event.altKey && turnOther(viewport, (event.deltaY || event.deltaX) > 0 ? 1 : -1)) return;
    if (event.ctrlKey || event.metaKey) {
      viewport.zoomAt(wheelZoom(event), event.offsetX, event.offsetY);
      return;
    }
    const step = steps.feed(event, app.wheelSpeed);
    if (step) viewport.step(step);
  };
  viewport.canvas.addEventListener('wheel', turn, { passive: false });
}
