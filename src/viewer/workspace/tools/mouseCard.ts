/** Asks a newcomer once how the mouse should work. */

import './mouseCard.css';
import { closeOnGround } from '../../../kit/dialogs/modal.ts';
import { whenFree } from '../../../kit/dialogs/whenFree.ts';
import { el } from '../../../kit/dom.ts';
import { changePref, loadPref, pref, savePref } from '../../../kit/preferences/preferences.ts';
import { use } from '../../../kit/registry.ts';
import { viewerEvents } from '../../display/events.ts';
import type { SchemeId } from '../../display/mouseSchemes.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** A study is being shown. */
    mouseCard(): void;
  }
}

/**
 * The rows are only printed text: a click stores the scheme id and nothing else, so a change to
 * what a scheme does needs its rows edited here by hand.
 */
interface Tile {
  scheme: SchemeId;
  lit: 'left' | 'wheel' | 'right';
  title: string;
  rows: [button: string, action: string][];
}

const TILES: Tile[] = [
  {
    scheme: 'wl',
    lit: 'left',
    title: 'Левая — яркость',
    rows: [
      ['Левая кнопка', 'яркость'],
      ['Правая кнопка', 'масштаб'],
    ],
  },
  {
    scheme: 'scroll',
    lit: 'wheel',
    title: 'Левая — листать',
    rows: [
      ['Левая кнопка', 'листать'],
      ['Средняя кнопка', 'яркость'],
      ['Правая кнопка', 'масштаб'],
    ],
  },
  {
    scheme: 'right',
    lit: 'right',
    title: 'Правая — яркость',
    rows: [
      ['Левая кнопка', 'листать'],
      ['Правая кнопка', 'яркость'],
      ['Обе кнопки', 'масштаб'],
    ],
  },
];

/**
 * Each key is a value of `lit`. The shapes share the 46 × 64 viewBox of the mouse's body, and left
 * and right mirror each other about x = 23.
 */
const MOUSE = {
  left: '<path class="lit" d="M4 26V20A18 18 0 0 1 22 2h1v24z"/>',
  right: '<path class="lit" d="M42 26V20A18 18 0 0 0 24 2h-1v24z"/>',
  wheel: '<rect class="lit" x="20" y="9" width="6" height="12" rx="3"/>',
};

function tile({ scheme, lit, title, rows }: Tile, choose: () => void): HTMLElement {
  // Comes after the lit part in the SVG, so the outline is painted over it.
  const body = '<rect x="4" y="2" width="38" height="60" rx="18"/><path d="M23 2v24M4 26h38"/>';
  const button = el(
    'button',
    { type: 'button', className: 'mouse-tile' },
    el('span', { innerHTML: `<svg viewBox="0 0 46 64" aria-hidden="true">${MOUSE[lit]}${body}</svg>` }),
    el('b', {}, title),
    ...rows.map(([name, action]) =>
      el('span', { className: 'mouse-row' }, el('span', {}, name), el('span', {}, action)),
    ),
  );
  button.dataset.scheme = scheme;
  button.onclick = () => {
    // Stored before `choose` runs, because the marking reads the preference back; the other way
    // round the old tile would stay marked.
    changePref('osr_mouse', scheme);
    choose();
  };
  return button;
}

/** The schemes side by side, the one in force marked. A click chooses. */
export function mouseTiles(): HTMLElement {
  // Compares every tile with the stored preference, so one pass both marks the new choice and
  // unmarks the old one. It reads `tiles`, declared below, and so may run only once that is
  // filled.
  const mark = () => {
    for (const one of tiles) one.ariaPressed = String(one.dataset.scheme === pref('osr_mouse'));
  };
  const tiles = TILES.map((one) => tile(one, mark));
  mark();
  return el('div', { className: 'mouse-tiles' }, ...tiles);
}

function showCard(): void {
  const done = el('button', { type: 'button', className: 'button primary' }, 'Готово');
  const dialog = el('dialog', { id: 'mouse-card', className: 'card', ariaLabel: 'Мышь' });
  dialog.append(
    el('h2', {}, 'Как вам привычнее работать мышью?'),
    el('p', { className: 'quiet' }, 'Выберите один раз — программа подстроится. Колесо листает снимки.'),
    mouseTiles(),
    el('footer', {}, el('span', { className: 'quiet' }, 'Поменять потом: Настройки → Мышь'), done),
  );
  // Serves the button, the ground and the dialog's own close event, which Escape brings about.
  // Removing the element also frees its id, which `mouseCard` looks for.
  const close = () => dialog.remove();
  done.onclick = close;
  dialog.onclose = close;
  closeOnGround(dialog, close);
  document.body.append(dialog);
  // The dialog must be in the page by now, since showModal throws on a detached one.
  dialog.showModal();
  // Takes the focus from the first tile, where Enter would choose a scheme unasked.
  done.focus();
}

/**
 * The tutor hears of the study even when no card follows, and `running` is read only after that.
 * While it runs the question stays pending, so a later study can still ask it. Without a stored
 * "1" nothing is asked.
 */
export function mouseCard(): void {
  const tutor = use('Tutor');
  tutor?.onStudy();
  if (tutor?.running || loadPref('osr_mouse_ask', '0') !== '1' || document.getElementById('mouse-card')) return;
  // Cleared before the wait: a second study shown meanwhile would find no card in the page yet and
  // queue another.
  savePref('osr_mouse_ask', '0');
  whenFree(showCard);
}

export function startMouseCard(): void {
  viewerEvents.on('studyShown', mouseCard);
}
