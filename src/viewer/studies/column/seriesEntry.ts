/** One series in the column: its picture, its name, and what the mouse does with it. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { filmText } from '../../../dicom/recognising/shownFrame.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { seriesTitle } from '../../display/names.ts';
import { fuseInto } from '../compare/fuseMode.ts';
import { partOf } from '../seriesNames.ts';
import { DRAGGED_SERIES } from '../viewports/drops.ts';
import { toggleSeriesWindow } from '../viewports/toggleSeriesWindow.ts';
import { pickTo } from './picking.ts';
import { thumbnail } from './thumbnails.ts';

declare module '../../../base/records/series.ts' {
  interface SeriesRecord {
    /** Its entry in the series column. */
    el?: HTMLElement;
  }
}

/**
 * Echoes that aren't linked give undefined here, and the series is then counted and captioned by
 * itself.
 */
const linkedEchoes = ({ linkedEchoes, echoGroup }: SeriesRecord) => (linkedEchoes ? echoGroup : undefined);

/**
 * Five linked echoes of 24 images read «Эхо × 5 · Срезы × 24». Otherwise the number of images
 * stands before the film text, and is left out when a single image has such a text.
 */
function countText(series: SeriesRecord, echoes: SeriesRecord[] | undefined): string {
  const { length } = series.images;
  if (echoes) return `${T('Эхо')} × ${echoes.length} · ${T('Срезы')} × ${length}`;
  const film = filmText(series.images);
  return [film && length === 1 ? '' : T(`${length} изобр.`), film].filter(Boolean).join(' · ');
}

/** The recorded name stands first; a series without one is known by its number. */
function caption(series: SeriesRecord): HTMLElement {
  const name = seriesTitle(series);
  const number = `№${series.number || '?'}`;
  const echoes = linkedEchoes(series);
  const counts = countText(series, echoes);
  // Without linked echoes, a nameless series gets no second line: its number already stands in
  // bold, and the empty name ends the expression.
  const second = echoes ? counts : name && [number, partOf(series), counts].filter(Boolean).join(' · ');
  return el(
    'div',
    { className: 'sc-caption no-i18n' },
    el('b', { className: 'sc-name', textContent: name || number, title: name }),
    second && el('span', { className: 'sc-info', textContent: second }),
  );
}

/**
 * The order of the cases decides: Shift wins over Ctrl or ⌘, and both win over fusing. A plain
 * mouse click only shows a hint, while a click with `detail` 0, as a key gives, opens the series
 * in the active viewport.
 */
function clicked(series: SeriesRecord, event: MouseEvent): void {
  if (event.shiftKey) pickTo(series);
  else if (event.ctrlKey || event.metaKey) {
    // The next Shift click picks the range from here.
    app.pickAnchor = series;
    toggleSeriesWindow(series);
  } else if (app.fuseMode && app.active?.series) fuseInto(app.active, series);
  // By a key, which can't drag it there.
  else if (!event.detail) app.active?.openDropped(series);
  else showStatus(T('Перетащите серию в нужное окно'));
}

export function seriesEntry(series: SeriesRecord): HTMLElement {
  const echoes = linkedEchoes(series);
  // The badge adds up all linked echoes: five of 24 images show 120, though the caption says 24
  // slices.
  const images = (echoes ?? [series]).reduce((sum, one) => sum + one.images.length, 0);
  const entry = el(
    'div',
    { className: 'sc-entry', draggable: true, role: 'button', tabIndex: 0 },
    el(
      'div',
      { className: 'sc-picture no-i18n' },
      thumbnail(series),
      el('span', { className: 'sc-count', textContent: String(images) }),
    ),
    caption(series),
  );
  entry.classList.toggle('picked', app.picked.has(series));
  entry.addEventListener('click', (event) => clicked(series, event));
  entry.addEventListener('dragstart', ({ dataTransfer }) => dataTransfer?.setData(DRAGGED_SERIES, series.uid));
  // Picking, highlighting and scrolling find the entry through this field, so each rebuilding must
  // replace the old element.
  series.el = entry;
  return entry;
}
