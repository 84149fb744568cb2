/*
 * Takes an overlay off its viewport, and ties hints about it to its being there.
 */
import { showHint } from '../../kit/status/status.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { type FusionOverlay, isCurrent, overlayOf } from './state.ts';

/** What the status line says of an overlay goes with it. */
export const tellOf = (overlay: FusionOverlay, text: string, holds = () => true): void =>
  showHint(text, () => isCurrent(overlay) && holds());

export function stop(viewport: Viewport): void {
  const overlay = overlayOf(viewport);
  if (!overlay) return;
  clearInterval(overlay.timer);
  overlay.bar?.remove();
  // From here on `isCurrent` is false for it, which ends its hints and lets a running search give
  // up.
  viewport.fusion = null;
  viewport.draw();
  refreshUi();
}
