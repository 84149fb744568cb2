/** A folder dropped on a viewport opens what is read, not every series it holds. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { leaveModes } from '../../display/modes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { levelLike } from '../../display/viewport/inSight.ts';
import type { Viewport } from '../../display/viewport.ts';
import { seriesPicked } from '../compare/comparison.ts';
import type { SeriesFolder } from '../seriesFolders.ts';
import { addSeriesWindows, filledViewports } from './addSeriesWindows.ts';
import { openGroup } from './openGroup.ts';

/**
 * The folder's kind decides how much opens. A cardiac or subtracted dynamic goes to `openGroup`,
 * which isn't told of `viewport` and works from the active one, so the caller makes the viewport
 * active first.
 */
export function dropGroup(folder: SeriesFolder | undefined, viewport: Viewport): void {
  if (!folder) return;
  const { kind, main } = folder;
  if (kind === 'dyn' && (main.cardiac || main.subtraction)) openGroup(folder);
  else if (kind === 'dyn') {
    // Emitted before the series changes, so listeners still find the old one in the viewport.
    viewerEvents.emit('beforeSeriesPick', viewport);
    showAtLevel(viewport, main);
  } else {
    leaveModes('planes');
    if (kind === 'dwi') showDiffusion(folder, viewport);
    else {
      viewport.setSeries(main);
      seriesPicked(viewport);
    }
  }
  refreshUi();
}

function showAtLevel(viewport: Viewport, series: SeriesRecord): void {
  // Read before `setSeries` replaces the image. The slice is then set before `draw`, so the
  // viewport is first drawn here at the old level.
  const before = viewport.image;
  viewport.setSeries(series);
  levelLike(viewport, before);
  viewport.draw();
  seriesPicked(viewport);
}

/** Diffusion is read from the highest b-value and the ADC map beside it. */
function showDiffusion({ main, members }: SeriesFolder, viewport: Viewport): void {
  // A series without a b-value counts as -1 and ranks below b=0. Of b=0, b=1000 and one without a
  // value, `reduce` picks 1000; among equals the first stays. The list must hold at least one
  // series.
  const strength = ({ bValue = -1 }: SeriesRecord) => bValue;
  const highest = (main.bGroup ?? members).reduce((best, one) => (strength(one) > strength(best) ? one : best));
  const map = members.find(({ images, derived }) => images[0]?.isAdc || derived);
  // A viewport that already shows this series keeps its slice.
  if (viewport.series !== highest) showAtLevel(viewport, highest);
  if (!map) return;
  // Taken after the diffusion series is in place, so the map opens at the level that is now in
  // sight. The map may get no viewport, because it is shown already or there is no room; then the
  // active viewport and the links stay as they are.
  const reference = viewport.image;
  const added = addSeriesWindows([map], (beside) => levelLike(beside, reference), false);
  if (!added.length) return;
  setActive(viewport);
  const link = app.autoWindowLinks && filledViewports().length === 2;
  if (link) use('setLink')?.('slices', true);
  showStatus(link ? T(`DWI b=${highest.bValue ?? '?'} и карта ADC рядом, срезы листаются вместе`) : '');
}
