/** What the viewing tools do while the mouse moves. */

import { use } from '../../../kit/registry.ts';
import { refreshUi } from '../../display/redraw.ts';
import { isEadc } from '../../display/valueText.ts';
import { clampZoom } from '../../display/viewport/viewportView.ts';
import type { ViewingTool } from '../../measurements/shapes/toolNames.ts';
import type { Motion, Press } from '../press.ts';
import { panTo } from './panTo.ts';

/** As many pixels to the right double the window's width. */
export const DOUBLING_PX = 300;
/** As many pixels upwards enlarge by the factor e. */
const ZOOM_PX = 150;
/**
 * Vertical pixels of a drag for one slice.
 */
const SLICE_PX = 6;

/**
 * Distances count from the press, so every motion is worked out anew from the view held in
 * `press`, not added to the last result.
 */
function changeBrightness({ viewport, image, view, overlay }: Press, { dx, dy }: Motion): void {
  if (overlay) {
    use('Fusion')?.adjustWin(viewport, overlay, dx, dy);
    return;
  }
  // A window of 400 changes by 400 / 300 per pixel, so 300 pixels to the right make it 800. The
  // level uses the same rate.
  const perPixel = view.ww / DOUBLING_PX;
  viewport.view.ww = Math.max(isEadc(image) ? 0.001 : 1, view.ww + dx * perPixel);
  viewport.view.wc = view.wc + dy * perPixel;
  viewport.preset = 'custom';
  viewport.pendingPreset = null;
  refreshUi();
  viewport.draw();
}

export const VIEWING_DRAGS: Record<ViewingTool, (press: Press, motion: Motion) => void> = {
  wl: changeBrightness,
  pan({ viewport, view }, { dx, dy }) {
    panTo(viewport, view.panX + dx, view.panY + dy);
    viewport.draw();
  },
  zoom({ viewport, view }, { dy }) {
    viewport.view.zoom = clampZoom(view.zoom * Math.exp(-dy / ZOOM_PX));
    viewport.draw();
  },
  scroll({ viewport, index }, { dy }) {
    // The target is counted from the slice at the press: from index 10, 20 pixels down aim at 13.
    // If the viewport is already at 12, it steps by 1.
    const by = index + Math.round(dy / SLICE_PX) - viewport.index;
    if (by) viewport.step(by);
  },
};
