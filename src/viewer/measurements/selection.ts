/** The selected measurements. */

import type { Measurement } from '../../base/records/measurements.ts';
import { T } from '../../i18n/language.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { drawAll } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresHere } from './lists/viewportLists.ts';
import { isOnSlice, visibleVertebrae } from './vertebrae/shownLabels.ts';

/** All of a multi-selection, or the one that is selected. */
export function selection(): Measurement[] {
  const { selected, multi } = app;
  if (!selected) return [];
  // A multi-selection counts only while it holds the selected measurement. Setting app.selected to
  // one outside it is therefore enough to select that one alone, even if the set still has
  // members.
  return multi.has(selected) ? [...multi] : [selected];
}

/** What can be selected together in a viewport. */
export const selectable = (viewport: Viewport): Measurement[] => [
  ...measuresHere(viewport).filter(({ type, findingHidden }) => type !== 'mirror' && !findingHidden),
  ...visibleVertebrae(viewport).filter((label) => isOnSlice(viewport, label)),
];

/**
 * Replaces the earlier selection, and on a slice with nothing selectable clears it.
 */
export function selectAllHere(viewport: Viewport): void {
  const all = selectable(viewport);
  app.multi = new Set(all);
  // One of the set has to be the selected one, or selection() would return nothing despite a full
  // set.
  app.selected = all[0] ?? null;
  drawAll();
  viewerEvents.emit('measurementsChanged');
  const count = all.length;
  if (count)
    showHint(T(`Выбрано на срезе: ${count} · Delete — убрать, ⌘C — скопировать`), () => app.multi.size === count);
  else showStatus('На этом срезе нет измерений');
}
