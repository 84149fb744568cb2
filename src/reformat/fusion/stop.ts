import { showStatus, statusText } from '../../kit/status/status.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { overlayOf } from './state.ts';

// no-i18n
const OWN_STATUS = /^(?:Наложение|Совмещено|Совмещение…)/;

/** What other parts of the viewer have written since stays. */
export function clearOwnStatus(): void {
  if (OWN_STATUS.test(statusText())) showStatus('');
}

export function stop(viewport: Viewport): void {
  const overlay = overlayOf(viewport);
  if (!overlay) return;
  clearInterval(overlay.timer);
  overlay.bar?.remove();
  viewport.fusion = null;
  clearOwnStatus();
  viewport.draw();
  refreshUi();
}
