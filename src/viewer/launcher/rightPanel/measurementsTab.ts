/** Every measurement of the active viewport, slice by slice. */
import type { Measurement } from '../../../base/records/measurements.ts';
import { runCommand } from '../../../kit/commands/commands.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { oblKey, onPlane } from '../../measurements/lists/listKeys.ts';
import { measureList, measureSlice } from '../../measurements/lists/viewportLists.ts';
import { removeSelected } from '../../measurements/remove.ts';
import { labelText } from '../../measurements/shapes/labelText.ts';
import { shortValues } from '../../measurements/shapes/shortValues.ts';
import { toolName } from '../../measurements/shapes/toolNames.ts';
import { volumeLine } from '../../measurements/spatial/grownRegions.ts';
import { tttgPlace } from '../../measurements/tttg.ts';

/**
 * `slice` counts from 0 and is shown with 1 added. `value` is empty where no reading can be given.
 */
interface Row {
  measurement: Measurement;
  slice: number;
  value: string;
}

/**
 * Text notes are answered first, as they need neither plane nor image. The other types need both,
 * and without them the row stays but its value is empty.
 */
function valueText(viewport: Viewport, measurement: Measurement, slice: number): string {
  if (measurement.type === 'text') return `«${measurement.text}»`;
  // On a plane that is turned otherwise it would get the value of other tissue.
  if (!onPlane(measurement, oblKey(viewport))) return '';
  const { stack } = viewport;
  // A slice past the end takes the last image: slice 25 of 20 gives index 19. With no stack the
  // index is -1, no image is found and the value is empty.
  const index = Math.min(slice, (stack?.count ?? 0) - 1);
  const image = stack?.get(index);
  if (!image) return '';
  // A grown region shows the volume from its stored result. Until it has one, it goes on to the
  // label text like other shapes.
  if (measurement.type === 'grow3d' && measurement.res) return volumeLine(measurement, measurement.res.mm3);
  const mark = measurement.type === 'tttg' ? tttgPlace({ stack, index, image }, measurement, image) : measurement;
  // Not its first line, which on CT and ADC maps is a heading without a number.
  return shortValues(labelText(image, mark));
}

/**
 * Slices 4, -1 and 2 become rows for 2 and 4: a negative slice drops out. The sort is stable, so
 * measurements on one slice keep the order of the list. Values come last and are worked out for
 * the remaining rows only.
 */
function rowsOf(viewport: Viewport): Row[] {
  return measureList(viewport)
    .map((measurement) => ({ measurement, slice: measureSlice(viewport, measurement) }))
    .filter(({ slice }) => slice >= 0)
    .sort((a, b) => a.slice - b.slice)
    .map((row) => ({ ...row, value: valueText(viewport, row.measurement, row.slice) }));
}

/**
 * The row becomes the only selection first, since removeSelected() is told nothing about which
 * measurement to remove. The closing refreshUi() brings the list up to date in both cases.
 */
function pick({ measurement, slice }: Row, remove: boolean): void {
  app.selected = measurement;
  app.multi.clear();
  if (remove) removeSelected();
  else {
    // step() gets a difference, not a target: from index 3 to slice 7 it is 4.
    if (app.active && slice !== app.active.index) app.active.step(slice - app.active.index);
    drawAll();
    viewerEvents.emit('measurementsChanged');
  }
  refreshUi();
}

/**
 * The two buttons are siblings, so a press on the cross doesn't also run the handler that shows
 * the measurement.
 */
function rowElement(row: Row): HTMLElement {
  const { measurement, slice, value } = row;
  const { type } = measurement;
  return el(
    'div',
    { className: measurement === app.selected ? 'rp-measure on' : 'rp-measure' },
    el(
      'button',
      { type: 'button', className: 'rp-measure-show', onclick: () => pick(row, false) },
      el('b', {}, type === 'mirror' ? 'Ось симметрии' : toolName(type)),
      el('small', {}, `срез ${slice + 1}`),
      el('span', { className: type === 'text' ? 'no-i18n' : '' }, value),
    ),
    el('button', { type: 'button', className: 'button plain', title: 'Удалить', onclick: () => pick(row, true) }, '✕'),
  );
}

/**
 * What the page holds now. The empty key equals no JSON text, not even "[]", so the first call
 * fills the page even without measurements.
 */
let shown: { key: string; rows: Row[] } = { key: '', rows: [] };

export function renderMeasurements(page: HTMLElement): void {
  const rows = app.active ? rowsOf(app.active) : [];
  // Holds what a row can show differently: its slice, its value and whether it is selected.
  const key = JSON.stringify(rows.map(({ measurement, slice, value }) => [slice, value, measurement === app.selected]));
  // Equal keys aren't enough. Two measurements can read the same, and the handlers of a row keep
  // the object they were built with, so each object must be the same one too. Otherwise a press
  // would select a measurement that has left the list.
  if (key === shown.key && rows.every(({ measurement }, i) => measurement === shown.rows[i]?.measurement)) return;
  shown = { key, rows };
  const clear = { type: 'button', className: 'button', onclick: () => runCommand('clear') } as const;
  if (rows.length) page.replaceChildren(...rows.map(rowElement), el('button', clear, 'Удалить все измерения на серии'));
  else
    page.replaceChildren(
      el('p', { className: 'rp-empty' }, 'На этой серии пока нет измерений. Инструменты — кнопка «Измерить» вверху.'),
    );
}
