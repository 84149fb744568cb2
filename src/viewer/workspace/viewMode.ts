/** The simple view shows what reading needs; the full view every button and the right panel. */

import { changePref, followPref, pref } from '../../kit/preferences/preferences.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fitToolbar } from '../../kit/toolbarFit.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { redrawOthers } from '../display/redraw.ts';

const TOLD = {
  simple: 'Простой вид: анализ — в кнопке «Анализ», остальное — в «Ещё». Полный вид — там же, в «Ещё»',
  full: 'Полный вид: все кнопки и правая панель. Простой вид — в «Ещё»',
};

/**
 * The view is stored in `app` and the class set before the event goes out, so its listeners
 * already find the new mode.
 */
function applyView(): void {
  app.view = pref('osr_view_1');
  document.body.classList.toggle('simple', app.view === 'simple');
  viewerEvents.emit('viewModeChanged');
  fitToolbar();
  redrawOthers(null);
}

/**
 * Changes only the preference; `applyView` does the switching through the subscription made in
 * `followView`. Without that subscription the message would appear but the page would stay as it
 * was.
 */
export function setView(view: 'simple' | 'full'): void {
  changePref('osr_view_1', view);
  showStatus(TOLD[view]);
}

export const followView = (): void => followPref('osr_view_1', applyView);
