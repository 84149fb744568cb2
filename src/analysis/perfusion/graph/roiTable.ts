/** The mean of every region on every map of a slice. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { regionStats } from '../../../viewer/measurements/shapes/regions/regionStats.ts';
import { button, buttonRow } from '../controls.ts';
import { MAPS, nameOf, unitOf } from '../core/settings.ts';
import { doubtsOf } from '../doubts.ts';
import type { DscGroup, PerfusionMap } from '../group.ts';
import type { ShownRegion } from './signalCurves.ts';

/** Its title, then a number for each region; empty where there is none. */
type Row = string[];

/**
 * Keeps about three significant digits: 123.4 gives 123, 12.34 gives 12.3 and 1.234 gives 1.23. A
 * missing value becomes NaN through the default and ends as an empty string.
 */
function number(value = Number.NaN): string {
  const size = Math.abs(value);
  return Number.isFinite(value) ? value.toFixed(size >= 100 ? 0 : size >= 10 ? 1 : 2) : '';
}

/**
 * `stats` is indexed by map, then by region. Its first index is also used for MAPS, so the maps
 * must come in the order of that list.
 */
function rowsOf(maps: PerfusionMap[], absolute: boolean, k: number, regions: ShownRegion[]): Row[] {
  const stats = maps.map(({ images }) => regions.map(({ region }) => regionStats(images[k], region)));
  const means = MAPS.flatMap((kind, i) => {
    const title = `${nameOf(kind, absolute)}, ${T(unitOf(kind, absolute))}`;
    // Tmax has a row only when the maps are absolute. Dropping it inside flatMap leaves `i` in
    // step with `stats`.
    return absolute || kind.id !== 'tmax' ? [[title, ...stats[i]!.map((one) => number(one?.mean))]] : [];
  });
  // The area is that of the computed pixels, not of the outline.
  const image = maps[0]!.images[k]!;
  // An unknown or zero spacing makes the area NaN, so its cells stay empty instead of showing 0.
  const pixelArea = image.colSpacing * image.rowSpacing || Number.NaN;
  // The division by 100 turns mm² into cm²: 400 computed pixels of 1.5 × 1.5 mm are 9.00 cm².
  return [
    ...means,
    [T('площадь, см²'), ...stats[0]!.map((one) => number(one ? (one.n * pixelArea) / 100 : undefined))],
  ];
}

/**
 * A point between two digits becomes a decimal comma, so 12.3 is written 12,3. Callers therefore
 * need a separator other than the comma.
 */
const asText = (rows: Row[], separator: string) =>
  rows
    .map((row) => row.join(separator))
    .join('\n')
    .replace(/(?<=\d)\.(?=\d)/g, ',');

async function copy(rows: Row[]): Promise<void> {
  await api.net.copy(asText(rows, '\t'));
  showStatus('Таблица ROI скопирована: вставьте в заключение или таблицу');
}

/**
 * `k` counts from 0, the slice in the file's name from 1.
 */
async function save(rows: Row[], k: number): Promise<void> {
  try {
    const path = await api.saveText(asText(rows, ';'), `${T(`ROI перфузии, срез ${k + 1}`)}.csv`);
    // Without a path there is no message. The split takes both kinds of slash, so the file's name
    // is found on Windows too.
    if (path) showStatus(`Таблица ROI сохранена: ${path.split(/[\\/]/).at(-1)}`);
  } catch (error) {
    showStatus(`Не удалось сохранить таблицу ROI: ${T((error as Error).message)}`);
  }
}

/**
 * The colour goes into a CSS property, so the stylesheet decides where the header shows it.
 */
function regionHead({ region, number, color }: ShownRegion): HTMLElement {
  const head = el('th', {}, `ROI ${number}`, region.mirrored && ' ↔');
  head.style.setProperty('--region', color);
  return head;
}

/** The table and its buttons; nothing without maps or regions. */
export function roiTable(group: DscGroup, k: number, regions: ShownRegion[]): HTMLElement[] {
  const { perfMaps, perfAbsolute = false } = group;
  if (!perfMaps || !regions.length) return [];
  // `k` is a row of the slice table and at the same time the index of the image in each map; the
  // two must keep the same order.
  const rows = rowsOf(perfMaps, perfAbsolute, k, regions);
  const doubts = doubtsOf(group);
  // The copied and saved form has a header with an empty corner and ends with the doubts, one to a
  // row, so that they travel with the numbers. Its empty cells stay empty, while the table on the
  // screen shows a dash.
  const whole = [['', ...regions.map((one) => `ROI ${one.number}`)], ...rows, ...doubts.map((doubt) => [T(doubt)])];
  const table = el(
    'table',
    {},
    el('tr', {}, el('th', {}, `срез ${k + 1}`), ...regions.map(regionHead)),
    ...rows.map((row) => el('tr', {}, ...row.map((cell) => el('td', {}, cell || '—')))),
  );
  return [
    el('div', { className: 'perf-table' }, table),
    ...doubts.map((doubt) => el('p', { className: 'note' }, doubt)),
    buttonRow(
      button('Копировать', () => copy(whole), 'Таблица в буфер обмена: вставляется в заключение, Word и Excel'),
      button('Сохранить CSV', () => save(whole, k), 'Сохранить таблицей (CSV)'),
    ),
  ];
}
