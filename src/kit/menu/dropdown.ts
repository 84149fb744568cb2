/** The menu under a button. A page has one, the element `menu`, so that only one can be open. */
import { byId } from '../dom.ts';
import { glidePick } from '../glide/pick.ts';
import { type MenuEntry, menuHtml } from './menuItems.ts';
import { addMenuKind, closeMenus } from './oneMenu.ts';

const EDGE = 8;
const GAP = 4;

/** Where the pointer was, for a menu that belongs to no button. */
export type MenuPoint = { x: number; y: number };
let anchor: HTMLElement | MenuPoint | null = null;

interface MenuOptions {
  /** The series picker of a viewport's header stays under its button however long it is. */
  compareSeries?: boolean;
}

let opened: (menu: HTMLElement, button: HTMLElement) => void = () => {};

/** `follow` hears of each menu that opens under a button. */
export function followMenus(follow: typeof opened): void {
  opened = follow;
}

export const isMenuOpen = (): boolean => !byId('menu').hidden;

/** A second call for the same button closes the menu. `onPick` gets the id of the picked entry as text. */
export function openMenu(
  button: HTMLElement | MenuPoint | null,
  entries: readonly MenuEntry[],
  onPick: (id: string) => void,
  { compareSeries = false }: MenuOptions = {},
): void {
  const menu = byId('menu');
  const wasOpen = isMenuOpen() && anchor === button;
  hideMenu();
  if (wasOpen) return;
  closeMenus();
  anchor = button;
  menu.classList.toggle('compare-series-menu', compareSeries);
  menu.role = compareSeries ? 'menu' : null;
  menu.onkeydown = null;
  menu.innerHTML = menuHtml(entries);
  if (isButton(button) && button.hasAttribute('aria-haspopup')) button.ariaExpanded = 'true';
  place(menu, button, !compareSeries);
  menu.onclick = ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('.menu-item:not(.disabled)');
    if (row) pick(menu, row, onPick);
  };
  if (isButton(button)) opened(menu, button);
}

const isButton = (place: typeof anchor): place is HTMLElement => place instanceof HTMLElement;

function cornerOf(place: typeof anchor): { left: number; under: number } {
  if (isButton(place)) {
    const { left, bottom } = place.getBoundingClientRect();
    return { left, under: bottom + GAP };
  }
  if (place) return { left: place.x, under: place.y };
  return { left: 12, under: (document.getElementById('toolbar')?.getBoundingClientRect().bottom ?? 60) + GAP };
}

/** The reasons for disabled entries are told in the last row of the window. */
const footerOf = (menu: HTMLElement) =>
  menu.querySelector('[data-why]') ? (document.querySelector<HTMLElement>('.status-bar')?.offsetHeight ?? 0) : 0;

function place(menu: HTMLElement, button: typeof anchor, movesUp: boolean): void {
  const { left, under } = cornerOf(button);
  const end = innerHeight - EDGE - footerOf(menu);
  menu.style.maxHeight = '';
  menu.hidden = false;
  menu.scrollTop = 0;
  const top = movesUp ? Math.max(EDGE, Math.min(under, end - menu.offsetHeight)) : under;
  menu.style.top = `${top}px`;
  menu.style.maxHeight = `${end - top}px`;
  // A scroll bar makes it wider.
  menu.style.left = `${Math.max(EDGE, Math.min(left, innerWidth - menu.offsetWidth - EDGE))}px`;
}

/** The highlight may still be on its way to the row: by then the menu may have closed or belong to another button. */
function pick(menu: HTMLElement, row: HTMLElement, onPick: (id: string) => void): void {
  const openedFor = anchor;
  const done = () => {
    if (menu.hidden || anchor !== openedFor || !row.isConnected) return;
    hideMenu();
    onPick(row.dataset.id!);
  };
  glidePick(menu, row, done);
}

/** With a button: only if the menu is its own. */
export function hideMenu(button?: Element): void {
  if (button && button !== anchor) return;
  byId('menu').hidden = true;
  if (isButton(anchor) && anchor.ariaExpanded) anchor.ariaExpanded = 'false';
  anchor = null;
}

addMenuKind(hideMenu);

export function startMenus(): void {
  // A press on another dropdown button reaches its own click, which closes this menu or opens its own.
  addEventListener(
    'mousedown',
    ({ target }) => {
      if (isMenuOpen() && !(target as Element).closest('#menu, .drop-btn')) hideMenu();
    },
    true,
  );
  // Another window may bring another patient here, of whom the menu does not speak.
  addEventListener('blur', () => hideMenu());
  // Its place may lie outside a window that has become smaller.
  addEventListener('resize', closeMenus);
}
