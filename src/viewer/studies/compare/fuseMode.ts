/** While this mode is on, the next series that is dragged or clicked lies over a viewport's own one. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { use } from '../../../kit/registry.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';

export function setFuseMode(on: boolean): void {
  // app.fuseMode may be unset, hence the double negation. Switching off a mode that isn't on must
  // not clear a status message of something else.
  if (on === !!app.fuseMode) return;
  app.fuseMode = on;
  document.body.classList.toggle('fuse-mode', on);
  refreshUi();
  if (on) showHint(T('Перетащите серию на окно или щёлкните в списке · Esc — отмена'), () => !!app.fuseMode);
  else showStatus('');
}

export function fuseInto(viewport: Viewport, series: SeriesRecord): void {
  // Comes first because leaving the mode empties the status line, which would wipe the message
  // below. Choosing the same series therefore ends the mode too.
  setFuseMode(false);
  if (viewport.series === series) showStatus(T('Эта серия уже открыта в окне — выберите другую'));
  else void use('Fusion')?.start(viewport, series);
}
