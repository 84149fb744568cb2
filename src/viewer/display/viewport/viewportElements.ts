/** The elements that every viewport builds for itself. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';

/**
 * These names serve both as keys of the overlay record and as class names, and TextPlace is
 * derived from them, so a place added here gets its box without further code.
 */
export const CORNERS = ['tl', 'tr', 'bl', 'br'] as const;
export const SIDES = ['mk-t', 'mk-b', 'mk-l', 'mk-r'] as const;
export type TextPlace = (typeof CORNERS)[number] | (typeof SIDES)[number];

export interface ViewportElements {
  el: HTMLDivElement;
  head: HTMLDivElement;
  title: HTMLSpanElement;
  comparePicker: HTMLButtonElement;
  tags: HTMLSpanElement;
  enlarge: HTMLButtonElement;
  close: HTMLButtonElement;
  canvas: HTMLCanvasElement;
  placeholder: HTMLDivElement;
  ov: Record<TextPlace, HTMLDivElement>;
  rows: HTMLDivElement;
  scroll: HTMLDivElement;
}

/**
 * The title is translated here, so callers pass it untranslated; the text is used as it stands.
 */
const button = (className: string, text: string, title: string) =>
  el('button', { type: 'button', className, textContent: text, title: T(title) });

/**
 * The number, name and info spans start empty and the button hidden; whoever fills them has to
 * reveal it as well.
 */
function pickerButton(): HTMLButtonElement {
  const name = el('span', { className: 'vh-series-name no-i18n' });
  const picker = el(
    'button',
    { type: 'button', className: 'vh-compare drop-btn', hidden: true },
    el('span', { className: 'vh-series-no' }),
    name,
    el('span', { className: 'vh-series-info' }),
    el('span', { className: 'vh-series-arrow', textContent: '▾' }),
  );
  picker.setAttribute('aria-haspopup', 'menu');
  return picker;
}

/**
 * A corner gets the classes 'overlay tl', a side 'overlay mk mk-t'. The const assertion keeps each
 * pair a tuple of key and element.
 */
const texts = (places: readonly TextPlace[], mark: string) =>
  places.map((place) => [place, el('div', { className: `overlay ${mark}${place}` })] as const);

export function buildViewportElements(): ViewportElements {
  const title = el('span', { className: 'vh-title' });
  const comparePicker = pickerButton();
  const tags = el('span', { className: 'vh-tags' });
  const enlarge = button(
    'vh-max',
    '⤢',
    'На всё окно программы и обратно (двойной щелчок по снимку; ещё один — только снимок на весь экран)',
  );
  const close = button('vh-close', '✕', 'Закрыть это окно');
  const head = el('div', { className: 'vp-head' }, title, comparePicker, tags, enlarge, close);

  const canvas = el('canvas');
  const placeholder = el('div', { className: 'placeholder', textContent: T('Перетащите серию сюда') });
  const corners = texts(CORNERS, '');
  const rows = el('div', { className: 'mbar' });

  // The scroll bar's mouse handling relies on these classes: 'vs-h' marks a handle, and 'vs-top'
  // reverses the direction in which pulling thickens the slab.
  const handle = (place: string, sign: string) =>
    el('div', { className: `vs-h ${place}`, textContent: sign, title: T('Тяните — толщина MIP') });
  // Stays hidden until placeSlabBar finds the viewport active with at least two slices.
  const scroll = el(
    'div',
    { className: 'vp-scroll', hidden: true },
    el('div', { className: 'vs-thumb', title: T('Тяните — листать срезы') }),
    handle('vs-top', '▲'),
    handle('vs-bot', '▼'),
  );

  const sides = texts(SIDES, 'mk ');
  // Object.fromEntries loses the exact keys, hence the cast; it holds because the two lists
  // together cover every TextPlace. The record shares its boxes with the tree below, so text
  // written through it appears in the viewport.
  const ov = Object.fromEntries([...corners, ...sides]) as ViewportElements['ov'];
  const root = el(
    'div',
    { className: 'viewport' },
    head,
    canvas,
    placeholder,
    ...corners.map(([, box]) => box),
    rows,
    scroll,
    ...sides.map(([, box]) => box),
  );
  return { el: root, head, title, comparePicker, tags, enlarge, close, canvas, placeholder, ov, rows, scroll };
}
