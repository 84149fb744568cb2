/** The elements of the charts panel. They are held here, since they move between two documents. */
import { byId, el } from '../../kit/dom.ts';
import { lineDrawing } from '../../kit/menu/pictures.ts';
import type { ChartMode } from './records.ts';
import { type AxisUnit, MODES } from './state.ts';

/**
 * The given properties are spread last, so a caller can replace the default class. The explicit
 * type keeps the button from submitting a form.
 */
const button = (properties: Partial<HTMLButtonElement>, text = '') =>
  el('button', { type: 'button', className: 'button plain', ...properties }, text);

/**
 * Stores the value as `data-mode` or `data-unit`, which `markChosen` later compares. The empty
 * class drops the default button look.
 */
function choice(name: 'mode' | 'unit', value: string, text: string, title = ''): HTMLButtonElement {
  const made = button({ className: '', title }, text);
  made.dataset[name] = value;
  return made;
}

/**
 * The order of the keys is the order of the buttons, and the `Record` type makes the compiler ask
 * for a label when a mode is added.
 */
const MODE_LABELS: Record<ChartMode, string> = {
  quant: 'Dixon Q',
  tic: 'Кривая',
  profile: 'Профиль',
  hist: 'Гистограмма',
};
const UNIT_LABELS: Record<AxisUnit, string> = { phase: 'Фаза', s: 'с', ms: 'мс' };
const DETACH = '<path d="M11 5H6a2 2 0 0 0-2 2v11a2 2 0 0 0 2 2h11a2 2 0 0 0 2-2v-5M14 4h6v6M20 4l-9 9"/>';

const modes = Object.entries(MODE_LABELS).map(([mode, text]) => choice('mode', mode, text, MODES[mode as ChartMode]));
const units = Object.entries(UNIT_LABELS).map(([unit, text]) => choice('unit', unit, text));

/**
 * Made once when the module loads, outside the page until `buildPanel` runs. Listeners and
 * references stay with these elements when the panel changes document, where a lookup by id would
 * search only one.
 */
export const panel = {
  root: el('aside', { id: 'chart', className: 'side-panel right', hidden: true }),
  modes,
  units,
  unitSwitch: el('div', { id: 'chart-time-unit', className: 'chart-segment', hidden: true }, ...units),
  title: el('h3', { id: 'chart-title' }),
  detach: button({ id: 'chart-detach', innerHTML: lineDrawing(DETACH) }),
  collapse: button({ id: 'chart-collapse', title: 'Свернуть панель' }, '›'),
  expand: button({ id: 'chart-expand', className: 'panel-strip', title: 'Развернуть панель' }, 'Графики'),
  close: button({ id: 'chart-close', title: 'Закрыть' }, '✕'),
  quantPlot: button({ className: 'button plain chart-quant-plot', hidden: true }, 'График'),
  canvas: el('canvas'),
  info: el('div', { id: 'chart-info' }),
  widthGrip: el('div', { className: 'chart-grip-v' }),
  heightGrip: el('div', { className: 'chart-grip-h' }),
};

export function buildPanel(): void {
  const { root, title, detach, collapse, expand, close, unitSwitch, quantPlot, canvas, info } = panel;
  root.append(
    expand,
    panel.widthGrip,
    el('header', {}, title, detach, collapse, close),
    el('div', { className: 'chart-switches' }, el('div', { className: 'chart-segment' }, ...modes), unitSwitch),
    el('div', { className: 'chart-body' }, quantPlot, canvas, panel.heightGrip, info),
  );
  // The element `notes` must already be in the page, since the panel is placed just before it.
  byId('notes').before(root);
}

export function markChosen(buttons: HTMLElement[], name: 'mode' | 'unit', value: string): void {
  // `toggle` returns the state it has set, so the class and `aria-pressed` cannot differ. A value
  // that matches no button clears them all.
  for (const one of buttons) one.ariaPressed = String(one.classList.toggle('on', one.dataset[name] === value));
}

/** The window that holds the panel at the moment. */
export const panelWindow = (): Window => panel.root.ownerDocument.defaultView ?? window;

/** Follows the mouse from a press on the panel until it is let go. */
export function drag(press: MouseEvent, move: (event: MouseEvent) => void, end?: () => void): void {
  press.preventDefault();
  // Kept from the press on, so that the listener is removed from the window it was added to.
  // Listening on the window lets the drag go on outside the panel.
  const holder = panelWindow();
  const release = () => {
    holder.removeEventListener('mousemove', move);
    end?.();
  };
  holder.addEventListener('mousemove', move);
  holder.addEventListener('mouseup', release, { once: true });
}
