/** The menu at the pointer: a stack of panels, each beside the row that opened it. */
import { el } from '../dom.ts';
import { glidePick } from '../glide/pick.ts';
import { isItem, type MenuEntry, type MenuItem, menuHtml } from './menuItems.ts';
import { addMenuKind, closeMenus } from './oneMenu.ts';

export interface ContextPanel {
  element: HTMLElement;
  entries: readonly MenuEntry[];
  onPick(id: MenuItem['id']): void;
  /** Opened with the keyboard in mind: its rows take the focus. */
  keyboard: boolean;
  /** The row that this panel belongs to. */
  parentRow?: HTMLElement;
  /**
   * The pending opening of a submenu; one timer per panel, so a newer row replaces an older one.
   */
  hover?: ReturnType<typeof setTimeout>;
}

const EDGE = 6;
const SUBMENU_MS = 120;

/** The outermost first. */
const panels: ContextPanel[] = [];

interface Extension {
  /** A click with Ctrl, Cmd or Shift may mean more than a pick. Answers whether it did. */
  takeClick(event: MouseEvent, item: MenuItem, panel: ContextPanel): boolean;
  /**
   * Also called when no panel was open, because each opening of a menu first runs `closeContext`.
   */
  closed(): void;
}
let extension: Extension | undefined;

/** The pick of several series works inside the panels, but knows of studies, and so stands above them. */
export function extendContextMenu(added: Extension): void {
  extension = added;
}

export function contextMenu(
  x: number,
  y: number,
  entries: readonly MenuEntry[],
  onPick: ContextPanel['onPick'],
  keyboard = false,
): void {
  // This runs `closeContext` too, so the new panel is always the first on the stack.
  closeMenus();
  const panel = ctxPanel(entries, onPick, x, y, undefined, keyboard);
  if (keyboard) panel.element.focus({ preventScroll: true });
}

export const isContextOpen = (): boolean => panels.length > 0;

/** Removes the panels from a depth on. */
export function closeContext(from = 0): void {
  // `splice` takes the panels off the stack before they are removed. Their timers must go as well,
  // or a submenu could still be asked for by a panel that has left.
  for (const { element, hover } of panels.splice(from)) {
    clearTimeout(hover);
    element.remove();
  }
  if (from === 0) extension?.closed();
}

addMenuKind(closeContext);

function ctxPanel(
  entries: readonly MenuEntry[],
  onPick: ContextPanel['onPick'],
  x: number,
  y: number,
  parentRow?: HTMLElement,
  keyboard = false,
): ContextPanel {
  const element = el('div', { className: 'menu ctx-panel', innerHTML: menuHtml(entries) });
  const panel: ContextPanel = { element, entries, onPick, parentRow, keyboard };
  // The panel must be in the page before `place` can measure it.
  document.body.append(element);
  panels.push(panel);
  place(panel, x, y);
  if (keyboard) answerKeys(panel);
  element.addEventListener('mouseover', ({ target, relatedTarget }) => {
    const row = rowAt(target);
    // `mouseover` also fires between the children of one row. Coming from inside the same row is
    // no new hover and must not restart the timer.
    if (!row || row.contains(relatedTarget as Node | null)) return;
    clearTimeout(panel.hover);
    panel.hover = setTimeout(() => showSubmenu(panel, row), SUBMENU_MS);
  });
  element.addEventListener('click', (event) => clickRow(panel, event));
  return panel;
}

const rowAt = (target: EventTarget | null) => (target as Element).closest<HTMLElement>('.menu-item');

function itemOf(panel: ContextPanel, row: HTMLElement): MenuItem | undefined {
  // `data-i` counts separators and headers too: in a list of item, "-", item the second row
  // carries 2. A row's position among the rows can't stand in for it.
  const entry = panel.entries[Number(row.dataset.i)];
  return row.dataset.i && isItem(entry) ? entry : undefined;
}

function place({ element, parentRow }: ContextPanel, x: number, y: number): void {
  const height = element.offsetHeight;
  // In a window 800 high, a panel of 300 asked for at y 600 would end at 900, past 794, so it
  // moves up to 494. One of 1000 gets top 6 and a height limit of 788, and scrolls.
  const top = y + height > innerHeight - EDGE ? Math.max(EDGE, innerHeight - height - EDGE) : y;
  element.style.top = `${top}px`;
  element.style.maxHeight = `${innerHeight - top - EDGE}px`;
  // A scroll bar makes it wider.
  const width = element.offsetWidth;
  // With no room on the right, a submenu flips to the left side of its parent row, overlapping it
  // by 4 pixels, while the first panel is pushed in from the window's edge.
  let left = x;
  if (x + width > innerWidth - EDGE)
    left = parentRow ? parentRow.getBoundingClientRect().left - width + 4 : innerWidth - width - EDGE;
  element.style.left = `${Math.max(EDGE, left)}px`;
}

/** A row without a submenu closes the deeper panels. */
function showSubmenu(panel: ContextPanel, row: HTMLElement): void {
  // Keys and clicks come here directly, so a hover still waiting must not act afterwards.
  clearTimeout(panel.hover);
  const depth = panels.indexOf(panel);
  // Depth is -1 once the panel has left the stack. A row whose submenu already stands is left
  // alone, which keeps the deeper panels while the pointer returns to it.
  if (depth < 0 || (row.classList.contains('open') && panels.length > depth + 1)) return;
  closeSubmenus(panel);
  const item = itemOf(panel, row);
  if (!item?.sub || item.sub === true || item.disabled) return;
  markOpen(row, true);
  const { right, top } = row.getBoundingClientRect();
  // The submenu inherits `onPick` and the keyboard mode, so a pick at any depth reaches the same
  // callback.
  ctxPanel(item.sub, panel.onPick, right - 4, top - 7, row, panel.keyboard);
}

/**
 * The panel must be on the stack: for one that isn't, `indexOf` gives -1 and `closeContext(0)`
 * would close everything.
 */
function closeSubmenus(panel: ContextPanel): void {
  closeContext(panels.indexOf(panel) + 1);
  for (const open of panel.element.querySelectorAll<HTMLElement>('.menu-item.open')) markOpen(open, false);
}

function markOpen(row: HTMLElement, open: boolean): void {
  row.classList.toggle('open', open);
  // Only rows prepared by `answerKeys` have the attribute. Its "false" is a non-empty string and
  // passes the test.
  if (row.ariaExpanded) row.ariaExpanded = String(open);
}

function clickRow(panel: ContextPanel, event: MouseEvent): void {
  const row = rowAt(event.target);
  const item = row && itemOf(panel, row);
  if (!item || item.disabled) return;
  // A row with a submenu is never picked. With the pointer its hover opens the submenu; in
  // keyboard mode a click, also the one sent by `enter`'s caller or a screen reader, opens it at
  // once.
  if (item.sub) {
    if (panel.keyboard) showSubmenu(panel, row);
    return;
  }
  if ((event.ctrlKey || event.metaKey || event.shiftKey) && extension?.takeClick(event, item, panel)) return;
  // May run after the highlight has arrived, when the row may be gone; then nothing is picked. The
  // menu closes before `onPick`, so a menu opened by the pick stays open.
  const done = () => {
    if (!row.isConnected) return;
    closeContext();
    panel.onPick(item.id);
  };
  glidePick(panel.element, row, done);
}

/** The rows can't be reached with Tab, which leaves the menu. */
function answerKeys(panel: ContextPanel): void {
  const { element } = panel;
  element.tabIndex = -1;
  element.role = 'menu';
  for (const row of element.querySelectorAll<HTMLElement>('.menu-item')) {
    const item = itemOf(panel, row);
    row.tabIndex = -1;
    row.role = 'menuitem';
    if (item?.disabled) row.ariaDisabled = 'true';
    if (!item?.sub) continue;
    row.ariaHasPopup = 'menu';
    row.ariaExpanded = 'false';
  }
  element.addEventListener('keydown', (event) => {
    // Keys without an action go on to the page untouched.
    const action = KEYS[event.key];
    if (!action) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    action(panel);
  });
}

const enabledRows = ({ element }: ContextPanel) => [
  ...element.querySelectorAll<HTMLElement>('.menu-item:not(.disabled)'),
];

function focusRow(row: HTMLElement | undefined): void {
  row?.focus({ preventScroll: true });
  row?.scrollIntoView({ block: 'nearest' });
}

/**
 * Gives -1 while the focus is on the panel itself, as right after opening.
 */
const focusedRow = (panel: ContextPanel) => enabledRows(panel).indexOf(document.activeElement as HTMLElement);

function step(panel: ContextPanel, by: 1 | -1): void {
  const rows = enabledRows(panel);
  const from = focusedRow(panel);
  // Wraps at both ends: of 4 rows, (3 + 1) % 4 is 0 and (0 - 1) % 4 is -1, the last. Without
  // enabled rows `at` gives undefined and the focus stays.
  focusRow(rows.at(from < 0 ? (by > 0 ? 0 : -1) : (from + by) % rows.length));
}

/**
 * Without a focused row the first enabled one counts. The right arrow passes `picks` as false, so
 * it opens submenus but never picks.
 */
function enter(panel: ContextPanel, picks: boolean): void {
  const rows = enabledRows(panel);
  const row = rows[focusedRow(panel)] ?? rows[0];
  if (!row) return;
  if (row.classList.contains('has-sub')) {
    showSubmenu(panel, row);
    // `showSubmenu` returns nothing; the next panel on the stack is the submenu, whether just
    // opened or already there by hover.
    const submenu = panels[panels.indexOf(panel) + 1];
    if (submenu) focusRow(enabledRows(submenu)[0]);
  } else if (picks) row.click();
}

function back(panel: ContextPanel): void {
  const { parentRow } = panel;
  if (!parentRow) return;
  // Removing the panel drops the focus it held, so the parent row must take it back afterwards. In
  // the first panel, which has no parent row, the left arrow does nothing.
  closeContext(panels.indexOf(panel));
  markOpen(parentRow, false);
  focusRow(parentRow);
}

const KEYS: Record<string, (panel: ContextPanel) => void> = {
  ArrowDown: (panel) => step(panel, 1),
  ArrowUp: (panel) => step(panel, -1),
  ArrowRight: (panel) => enter(panel, false),
  ArrowLeft: back,
  Enter: (panel) => enter(panel, true),
  ' ': (panel) => enter(panel, true),
  Escape: () => closeContext(),
  Tab: () => closeContext(),
};

export function startContextMenu(): void {
  // Captured, so a press is noticed even where its target stops the event.
  addEventListener(
    'mousedown',
    ({ target }) => {
      // The layout bar's own button closes its menu by itself.
      if (isContextOpen() && !(target as Element).closest('.ctx-panel, #hang-bar .drop-btn')) closeContext();
    },
    true,
  );
  addEventListener('blur', () => closeContext());
}
