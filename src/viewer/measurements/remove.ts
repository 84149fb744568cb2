/** Taking measurements away. */

import type { Measurement } from '../../base/records/measurements.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { measuresChanged } from './changed.ts';
import { savedMeasure } from './lists/earlierLists.ts';
import { measuresHere } from './lists/viewportLists.ts';
import { selection } from './selection.ts';
import { sectionsHere } from './spatial/sections.ts';
import { isOnSlice, vertShown } from './vertebrae/shownLabels.ts';

/** Removes measurements from whatever lists they lie in; a view stands for its stored measurement. */
export function removeMeasureObjects(measurements: Iterable<Measurement>): number {
  const gone = new Set([...measurements].map(savedMeasure));
  for (const [key, list] of app.measures) {
    const left = list.filter((one) => !gone.has(one));
    // A key stays with its empty list, so that the notes learn of it.
    if (left.length < list.length) app.measures.set(key, left);
  }
  return gone.size;
}

const isSeen = (one: Measurement) =>
  app.viewports.some(
    (viewport) =>
      measuresHere(viewport).includes(one) ||
      sectionsHere(viewport).some(({ measurement }) => measurement === one) ||
      (one.type === 'vert' && vertShown(viewport).includes(one) && isOnSlice(viewport, one)),
  );

/** Removes what is selected. The key may be pressed by mistake, and what is gone can't be brought back. */
export function deleteSelected(): void {
  const { selected, active } = app;
  if (active?.draft) {
    // The one before it is still selected, and nobody means that.
    showHint('Esc — отменить незаконченное измерение', () => !!active.draft);
    return;
  }
  // It stays selected while the slices go by.
  if (!selection().every(isSeen))
    showHint(
      'Выбранное измерение на другом срезе. Вернитесь к нему, чтобы убрать',
      () => app.selected === selected && !selection().every(isSeen),
    );
  else removeSelected();
}

export function removeSelected(): void {
  const { selected, multi } = app;
  if (!selected) return;
  const count = removeMeasureObjects(selection());
  app.selected = null;
  multi.clear();
  if (count > 1) showStatus(`Убрано: ${count}`);
  else if (selected.type === 'vert') showStatus(`Метка ${selected.name} убрана`);
  measuresChanged();
}
