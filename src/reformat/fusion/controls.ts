/** What the mouse, the keys and the bar change on an overlay. */
import { toImage } from '../../base/geometry/viewTransform.ts';
import { clamp } from '../../base/numbers.ts';
import type { ViewportPoint } from '../../base/records/points.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { OverlayWindow } from '../../viewer/display/overlay.ts';
import { DOUBLING_PX } from '../../viewer/mouse/tools/viewing.ts';
import { refreshTexts } from './bar/texts.ts';
import { roles } from './roles.ts';
import type { FusionMode, FusionOverlay, Side } from './state.ts';

const FLICKER_MS = 650;
const SWIPE_REACH_PX = 10;

/**
 * What needs no more than a redraw and new readings. The mode is not among them, because it also
 * owns a timer: it goes through `setMode`.
 */
type Settings = Pick<FusionOverlay, 'opacity' | 'clut' | 'dx' | 'dy' | 'offset' | 'swipe' | 'sens' | 'dir' | 'win'>;

export function change(overlay: FusionOverlay, settings: Partial<Settings>): void {
  Object.assign(overlay, settings);
  overlay.vp.draw();
  refreshTexts(overlay);
}

export function setMode(overlay: FusionOverlay, mode: FusionMode): void {
  // Cleared whatever the new mode is: choosing `flicker` twice would otherwise leave two timers
  // running, the first beyond reach.
  clearInterval(overlay.timer);
  // `phase` starts as true, so leaving `flicker` in the middle of a blink doesn't leave it false.
  Object.assign(overlay, { mode, phase: true });
  if (mode === 'flicker')
    overlay.timer = window.setInterval(() => {
      overlay.phase = !overlay.phase;
      overlay.vp.draw();
    }, FLICKER_MS);
  overlay.vp.draw();
}

export function setTarget(overlay: FusionOverlay, target: Side): void {
  overlay.wlTarget = target;
  const { tag, text } = roles(overlay)[target];
  showStatus(`${T('Яркость и контраст')}: ${T(tag)} (${text})`);
}

export function nearSwipe({ mode, swipe, vp }: FusionOverlay, x: number): boolean {
  // `swipe` is a share of the viewport's width: 0.5 of 800 pixels puts the line at 400, and 391 to
  // 409 are near it.
  return mode === 'swipe' && Math.abs(x - swipe * vp.size[0]) < SWIPE_REACH_PX;
}

export function moveSwipe(overlay: FusionOverlay, x: number): void {
  change(overlay, { swipe: clamp(x / overlay.vp.size[0], 0, 1) });
}

/**
 * `dx` and `dy` are the shift that held when the mouse was at `from`, not the present one. Both
 * points are taken to image pixels first, so the picture follows the mouse at any zoom: from 100
 * to 112 with `dx` 5 gives 17.
 */
export function shiftBy(overlay: FusionOverlay, from: ViewportPoint, to: ViewportPoint, dx: number, dy: number): void {
  const { vp } = overlay;
  if (!vp.image) return;
  const transform = vp.transform(vp.image);
  const [x0, y0] = toImage(transform, from[0], from[1]);
  const [x1, y1] = toImage(transform, to[0], to[1]);
  // A shift by hand ends the unaligned state, and it must do so before `change` draws.
  overlay.unaligned = false;
  change(overlay, { dx: dx + x1 - x0, dy: dy + y1 - y0 });
}

export function stepSlice(overlay: FusionOverlay, by: 1 | -1): void {
  overlay.unaligned = false;
  change(overlay, { offset: overlay.offset + by });
}

/**
 * `ww` and `wc` are the window from which `dx` and `dy` are counted. A move of `DOUBLING_PX` to
 * the right doubles the width; the same distance in `dy` raises the centre by one width. The floor
 * of 0.001 keeps the width above 0 on a long move left.
 */
export function adjustWin(overlay: FusionOverlay, { ww, wc }: OverlayWindow, dx: number, dy: number): void {
  const perPixel = ww / DOUBLING_PX;
  change(overlay, { win: { ww: Math.max(0.001, ww + dx * perPixel), wc: wc + dy * perPixel } });
}
