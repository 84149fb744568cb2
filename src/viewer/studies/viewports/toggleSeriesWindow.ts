/*
 * Switches a series between having a viewport and having none. `shows` finds a viewport that
 * displays the series or its group; if there is one it is removed, otherwise `addSeriesWindows`
 * provides a new one at the level of the active image. Both paths end with a UI refresh and a
 * status line that counts the filled viewports.
 */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { LAYOUTS, layoutForCount } from '../../display/grid/gridSpec.ts';
import { leaveModes } from '../../display/modes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { levelLike } from '../../display/viewport/inSight.ts';
import type { Viewport } from '../../display/viewport.ts';
import { seriesPicked } from '../compare/comparison.ts';
import { addSeriesWindows, filledViewports, sayDragInstead } from './addSeriesWindows.ts';

/** A viewport on one phase, b-value or linked echo shows the whole group. */
function shows({ series: shown }: Viewport, series: SeriesRecord): boolean {
  // An empty viewport shows no series, so it never counts as a match.
  if (!shown) return false;
  const { phases, bGroup, echoGroup, linkedEchoes } = shown;
  return (
    shown === series || [phases, bGroup, linkedEchoes && echoGroup].some((group) => group && group.indexOf(series) >= 0)
  );
}

function removeViewport(viewport: Viewport): void {
  leaveModes('planes');
  // Empty viewports aren't counted as remaining, so removing one of two filled viewports in a grid
  // of four leaves one. The last filled viewport is only cleared, because the window needs at
  // least one.
  const rest = filledViewports().filter((other) => other !== viewport);
  if (!rest.length) {
    viewport.clear();
    refreshUi();
    showStatus('Окно очищено');
    return;
  }
  // Told before the list is replaced, and for the empty viewports that go too. A running film, for
  // one, stops on this event when its viewport closes.
  for (const dropped of app.viewports) if (!rest.includes(dropped)) viewerEvents.emit('viewportClosed', dropped);
  const present = app.layout ?? '1x1';
  // A layout listed in `LAYOUTS` is refitted to the number that remains; any other grid keeps its
  // shape.
  const spec = LAYOUTS.includes(present) ? layoutForCount(rest.length) : present;
  app.viewports = rest;
  setLayout(spec, { keepEmpty: true });
  refreshUi();
  showStatus(`Окно убрано · окон с сериями: ${rest.length}`);
}

function addViewport(series: SeriesRecord): void {
  // Counted before adding: going from one filled viewport to two links their slices, while a third
  // leaves the links as they are.
  const before = filledViewports().length;
  const reference = app.active?.image;
  const [added] = addSeriesWindows([series], (viewport) => levelLike(viewport, reference));
  if (!added) return;
  setActive(added);
  if (before === 1 && app.autoWindowLinks) use('setLink')?.('slices', true);
  seriesPicked(added);
  refreshUi();
  showStatus(`Окно добавлено · окон с сериями: ${filledViewports().length} · ⌘/Ctrl + щелчок по этой серии — убрать`);
}

/** Gives the series a viewport, or takes its viewport away. */
export function toggleSeriesWindow(series: SeriesRecord): void {
  if (app.tool || use('Cpr')?.on || app.fuseMode) {
    sayDragInstead();
    return;
  }
  // If several viewports show the series, the last one goes first, and each further call removes
  // another.
  const shown = app.viewports.findLast((viewport) => shows(viewport, series));
  if (shown) removeViewport(shown);
  else addViewport(series);
}
