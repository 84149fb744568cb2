/*
 * Keeps at most one submenu open and turns a chosen row into a `menuItem` message for the shell.
 * `open` remembers the title row and the focused element, then `show` builds the panel with its
 * listeners. `hide` only takes the panel away, while `close` also gives the focus back. A change
 * to another title uses `hide` and `show` alone, so the element remembered at opening survives it.
 */
import { createGround, createPanel, moveInside, titlesAbove } from './menuPanel.ts';
import type { MenuView, TellShell } from './messages.ts';

interface OpenMenu {
  index: number;
  host: HTMLElement;
  panel: HTMLElement;
  /** The panel's rows, separators included. */
  rows: HTMLElement[];
}

/**
 * Draws one submenu of the application menu over the page. A transparent ground around it takes every press, and
 * all keys reach the menu alone, so that nothing in the page moves by accident.
 */
export function createMenu(menus: () => MenuView[], tellShell: TellShell) {
  let menu: OpenMenu | null = null;
  /** The page's buttons with the titles, in the menu's order; none when the page shows no such row. */
  let titles: Element[] = [];
  let focusedBefore: Element | null = null;

  function open(index: number, x: number, y: number): void {
    if (!menus()[index]) return;
    // An old ground would cover the titles from `titlesAbove`, and its focus would be remembered
    // in place of the page's.
    close();
    titles = titlesAbove(x, y, menus().length);
    focusedBefore = document.activeElement;
    show(index, x, y);
    if (focusedBefore?.matches(':focus-visible') && titles.includes(focusedBefore)) selectFirst();
  }

  function show(index: number, x: number, y: number): void {
    const view = menus()[index]!;
    const { panel, rows } = createPanel(view);
    const host = createGround(panel);
    for (const [place, row] of rows.entries()) {
      if (row.role !== 'menuitem') continue;
      // `place` counts separators too, so it is the item's index in the menu that the shell sent.
      row.addEventListener('click', (event) => event.isTrusted && choose(index, place));
      row.addEventListener('pointermove', () => row.focus({ preventScroll: true }));
    }
    panel.addEventListener('pointerleave', () => panel.focus());
    host.addEventListener('pointermove', ({ clientX, clientY }) => {
      // The ground lies over the titles, so they get no pointer events and are found by their
      // rectangles.
      const title = titles.findIndex((element) => {
        const { left, right, top, bottom } = element.getBoundingClientRect();
        return clientX >= left && clientX < right && clientY >= top && clientY < bottom;
      });
      if (title >= 0 && title !== index) showUnderTitle(title);
    });
    for (const press of ['click', 'auxclick'])
      host.addEventListener(press, (event) => event.composedPath().includes(panel) || close());

    menu = { index, host, panel, rows };
    titles[index]?.setAttribute('aria-expanded', 'true');
    document.documentElement.append(host);
    // A popover must be in the document before it can show, and `moveInside` measures it, so it
    // must show first.
    host.showPopover();
    moveInside(host, panel, x, y);
    panel.focus();
  }

  function selectFirst(): void {
    menu?.rows.find((row) => row.role === 'menuitem')?.focus();
  }

  function showUnderTitle(index: number): void {
    const { left, bottom } = titles[index]!.getBoundingClientRect();
    hide();
    show(index, left, bottom);
  }

  function hide(): void {
    if (!menu) return;
    titles[menu.index]?.setAttribute('aria-expanded', 'false');
    menu.host.remove();
    menu = null;
  }

  function close(): void {
    if (!menu) return;
    hide();
    (focusedBefore as HTMLElement | null)?.focus?.({ preventScroll: true });
  }

  function choose(index: number, item: number): void {
    close();
    tellShell('menuItem', index, item);
  }

  function onKey(event: KeyboardEvent): void {
    if (!menu?.host.isConnected || !event.isTrusted) return;
    event.preventDefault();
    // Also keeps the key from `watchKeys`, whose listener on the window comes later.
    event.stopImmediatePropagation();
    const { index, rows } = menu;
    const items = rows.filter((row) => row.role === 'menuitem');
    const at = items.findIndex((item) => item.matches(':focus'));
    const neighbour = (step: number) => {
      if (!titles.length) return;
      // With three titles, a step of -1 from 0 gives (0 - 1 + 3) % 3 = 2, the last.
      showUnderTitle((index + step + titles.length) % titles.length);
      selectFirst();
    };
    const actions: Record<string, () => void> = {
      // With no row focused `at` is -1: down goes to row 0, up to the last.
      ArrowDown: () => items[(at + 1) % items.length]?.focus(),
      ArrowUp: () => items.at(at > 0 ? at - 1 : -1)?.focus(),
      Home: () => items[0]?.focus(),
      End: () => items.at(-1)?.focus(),
      ArrowRight: () => neighbour(1),
      ArrowLeft: () => neighbour(-1),
      // Back to the index with separators: in item, separator, item, the second item has `at` 1
      // but index 2.
      Enter: () => items[at] && choose(index, rows.indexOf(items[at])),
      Escape: close,
      Tab: close,
    };
    actions[event.key === ' ' ? 'Enter' : event.key]?.();
  }

  // This script runs before the page's own, so the menu hears a key first.
  addEventListener('keydown', onKey, true);
  // `blur` does not bubble, so focus moving between rows does not close the menu.
  addEventListener('blur', close);
  addEventListener('resize', close);
  return { open };
}
