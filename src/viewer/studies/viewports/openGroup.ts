/*
 * Spreads the series of a folder over viewports. A dynamic goes to the registered `spreadGroup` if
 * there is one; everything else, and a dynamic without it, is opened side by side by
 * `addSeriesWindows`, which skips series already shown. Each new viewport is aligned to the image
 * that was active beforehand.
 */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { refreshUi } from '../../display/redraw.ts';
import { levelLike } from '../../display/viewport/inSight.ts';
import type { SeriesFolder } from '../seriesFolders.ts';
import { addSeriesWindows, filledViewports } from './addSeriesWindows.ts';

const MOST = 9;

/** Opens the series of a folder, each in a viewport of its own. */
export function openGroup(folder: SeriesFolder | undefined): void {
  if (!folder) return;
  // The folder's own choice in `open` goes before its full membership; either way, series after
  // the ninth are left out.
  const list = (folder.open ?? folder.members).slice(0, MOST);
  const spread = folder.kind === 'dyn' && use('spreadGroup');
  if (spread) spread(app.active, list);
  else openSideBySide(list);
  refreshUi();
}

function openSideBySide(list: SeriesRecord[]): void {
  const reference = app.active?.image;
  const filled = filledViewports();
  // Decided before viewports are added. Slices are linked only if nothing was open, or a single
  // series from this same list; an unrelated image in sight prevents it.
  const link = app.autoWindowLinks && filled.length <= 1 && filled.every(({ series }) => list.includes(series!));
  const added = addSeriesWindows(list, (viewport) => levelLike(viewport, reference));
  if (!added.length) return;
  // An active viewport that shows something stays active.
  if (!app.active?.series) setActive(added[0]!);
  if (link) use('setLink')?.('slices', true);
  showStatus(link ? T(`Открыто по окнам: ${added.length} · срезы связаны (кнопка «Вместе»)`) : '');
}
