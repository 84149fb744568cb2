/** Series that the doctor picks with Shift, to open them together. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { allSeries } from '../../display/openStudies.ts';

const button = () => document.querySelector<HTMLButtonElement>('#series .sc-picked');

export function markPicked(): void {
  for (const series of allSeries()) series.el?.classList.toggle('picked', app.picked.has(series));
  const count = app.picked.size;
  const open = button();
  if (!open) return;
  open.hidden = count < 2;
  open.textContent = `▦ Окна (${count})`;
}

function showPicked(): void {
  markPicked();
  const count = app.picked.size;
  if (count === 1) showStatus('Выбрана серия · ⇧ Shift + щелчок по другой — все подряд');
  else if (count) showStatus(`Выбрано серий: ${count} · ⇧ Shift + щелчок — все подряд · открыть кнопкой «▦ Окна»`);
}

export function clearPicked(): void {
  app.picked.clear();
  markPicked();
}

/** Takes the picked series, in the order of the column. */
export function takePicked(): SeriesRecord[] {
  const picked = allSeries().filter((series) => app.picked.has(series));
  clearPicked();
  return picked;
}

/** Everything that can be seen between the anchor and this series; what is folded away is not meant. */
export function pickTo(series: SeriesRecord): void {
  const shown = [...document.querySelectorAll<HTMLElement>('#series .sc-entry')].filter((entry) => entry.offsetParent);
  const end = shown.indexOf(series.el!);
  let start = app.pickAnchor?.el ? shown.indexOf(app.pickAnchor.el) : -1;
  if (start < 0) {
    start = end;
    app.pickAnchor = series;
  }
  const range = new Set(shown.slice(Math.min(start, end), Math.max(start, end) + 1));
  for (const one of allSeries()) if (one.el && range.has(one.el)) app.picked.add(one);
  showPicked();
}
