/** A menu at a control of the panel, in the window that holds the panel. One is open at a time. */
import { clamp } from '../../base/numbers.ts';
import { el } from '../../kit/dom.ts';
import { isItem, type MenuEntry, menuHtml } from '../../kit/menu/menuItems.ts';
import { menuKeys } from '../../kit/menu/menuKeys.ts';
import { addMenuKind, closeMenus } from '../../kit/menu/oneMenu.ts';
import { panelDocument, panelWindow } from './elements.ts';

const EDGE = 6;
const GAP = 4;

let open: { menu: HTMLElement; anchor: HTMLElement; stopListening(): void } | null = null;

export function closeReportMenu(): void {
  if (!open) return;
  const { menu, anchor, stopListening } = open;
  open = null;
  stopListening();
  anchor.ariaExpanded = 'false';
  menu.remove();
}

addMenuKind(closeReportMenu);

/** Above the anchor where there is room, since most anchors stand at the panel's foot. */
function placeAt(menu: HTMLElement, anchor: HTMLElement): void {
  const { innerWidth, innerHeight } = panelWindow();
  const { top, right, bottom } = anchor.getBoundingClientRect();
  menu.style.maxHeight = `${Math.max(top, innerHeight - bottom) - EDGE - GAP}px`;
  const { offsetWidth: width, offsetHeight: height } = menu;
  const above = top - GAP - height;
  menu.style.left = `${Math.max(EDGE, Math.min(right - width, innerWidth - width - EDGE))}px`;
  menu.style.top = `${above >= EDGE ? above : clamp(bottom + GAP, 0, innerHeight - height - EDGE)}px`;
}

/** A second call for the same anchor closes the menu. */
export function openReportMenu(anchor: HTMLElement, entries: readonly MenuEntry[], onPick: (id: string) => void): void {
  const wasOpen = open?.anchor === anchor;
  closeMenus();
  if (wasOpen) return;
  const page = panelDocument();
  const menu = el('div', { className: 'menu rep-menu', ariaLabel: anchor.textContent, innerHTML: menuHtml(entries) });
  page.body.append(menu);
  placeAt(menu, anchor);
  anchor.ariaExpanded = 'true';

  const pressed = ({ target }: Event) => {
    if (!menu.contains(target as Node) && !anchor.contains(target as Node)) closeReportMenu();
  };
  page.addEventListener('mousedown', pressed, true);
  open = { menu, anchor, stopListening: () => page.removeEventListener('mousedown', pressed, true) };
  menu.onclick = ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('.menu-item:not(.disabled)');
    if (!row) return;
    closeReportMenu();
    anchor.focus({ preventScroll: true });
    onPick(row.dataset.id!);
  };
  const switches = entries.filter(isItem).flatMap(({ id, checked }) => (checked === undefined ? [] : [String(id)]));
  menuKeys(menu, anchor, switches, closeReportMenu);
  menu.querySelector<HTMLElement>('.menu-item:not(.disabled)')?.focus({ preventScroll: true });
}
