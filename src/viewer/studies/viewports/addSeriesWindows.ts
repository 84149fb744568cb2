/** Gives series viewports of their own. Viewports that show something keep their place and their view. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { setClean, toggleMaximize } from '../../display/grid/enlarging.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { gridSize, layoutForCount } from '../../display/grid/gridSpec.ts';
import type { Viewport } from '../../display/viewport.ts';

const MOST = 64;
const MOST_ROWS = 8;
/** A single viewport gives way to a grid that suits the number, up to this many. */
const SUITED = 12;

export const filledViewports = (): Viewport[] => app.viewports.filter(({ series }) => series);

/** Modes in which the viewports belong together and none can come between them. */
const windowsAreFixed = (): boolean => !!(app.mpr3d || app.preMirror || use('Cpr')?.on || app.fuseMode);

export const sayDragInstead = (): void => showStatus('В этом режиме перетащите серию в нужное окно');

function gridFor(total: number): string {
  if (app.viewports.length === 1 && total <= SUITED) return layoutForCount(total);
  const [rows, oldColumns] = gridSize(app.layout);
  const columns = Math.max(oldColumns, Math.ceil(total / MOST_ROWS));
  return `${Math.max(rows, Math.ceil(total / columns))}x${columns}`;
}

function makeRoom(total: number): void {
  if (total > app.viewports.length) setLayout(gridFor(total), { keepEmpty: true, extend: true });
  else if (app.maxVp) toggleMaximize(app.maxVp);
  else setClean(false);
}

/**
 * Series that a viewport shows already are left out. `align` puts a filled viewport on its slice before it is drawn.
 * Gives the filled viewports.
 */
export function addSeriesWindows(
  series: readonly SeriesRecord[],
  align: (viewport: Viewport) => void,
  showLimit = true,
): Viewport[] {
  const shown = new Set(app.viewports.map((viewport) => viewport.series?.uid));
  const pending = [...new Map(series.map((one) => [one.uid, one])).values()].filter(({ uid }) => !shown.has(uid));
  if (!pending.length) return [];
  if (windowsAreFixed()) {
    if (showLimit) sayDragInstead();
    return [];
  }
  const total = filledViewports().length + pending.length;
  if (total > MOST) {
    if (showLimit) showStatus('Все окна заняты');
    return [];
  }
  makeRoom(total);
  const empty = app.viewports.filter((viewport) => !viewport.series).slice(0, pending.length);
  empty.forEach((viewport, i) => {
    viewport.setSeries(pending[i]!);
    align(viewport);
    viewport.draw();
  });
  return empty;
}
