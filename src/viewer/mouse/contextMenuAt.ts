/** The menu of a viewport. What it offers and does is the viewer's matter. */

import type { Measurement } from '../../base/records/measurements.ts';
import { contextMenu } from '../../kit/menu/contextMenu.ts';
import { isItem, type MenuEntry } from '../../kit/menu/menuItems.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';

/**
 * Entries are recognised by their displayed names, so a name changed in the menu must be changed
 * here and in the set below too.
 */
const MIRRORING = ['Зеркальная ROI', 'Отразить ROI зеркально'];

/** Left out of the simple view. */
const FOR_FULL_VIEW = new Set([
  'Колесо мыши',
  'Значения измерений',
  ...MIRRORING,
  'ROI на картах перфузии',
  'Сравнить с другим исследованием',
  'Раскладка окон',
  'Цветовая шкала',
]);

function simplified(entries: readonly MenuEntry[]): MenuEntry[] {
  // Separators pass this filter. The mirroring entries come back into the simple view while
  // `app.tool` is set.
  const offered = entries.filter(
    (entry) => !isItem(entry) || !FOR_FULL_VIEW.has(entry.name) || (app.tool && MIRRORING.includes(entry.name)),
  );
  // Removing entries can leave separators at the top or side by side: "A, -, hidden, -, B" becomes
  // "A, -, B".
  return offered.filter((entry, i) => entry !== '-' || (i > 0 && offered[i - 1] !== '-'));
}

export function contextMenuAt(viewport: Viewport, x: number, y: number, hit: Measurement | null): void {
  const { left, top } = viewport.canvas.getBoundingClientRect();
  // The entries are made for a place relative to the canvas, while the menu itself opens at the
  // window coordinates.
  const entries = use('viewportMenu')?.(viewport, hit, [x - left, y - top]);
  if (!entries?.length) return;
  const shown = app.view === 'full' ? entries : simplified(entries);
  contextMenu(x, y, shown, (id) => use('onViewportMenu')?.(viewport, id, hit), true);
}
