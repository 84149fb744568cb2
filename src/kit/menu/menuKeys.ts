/** Keyboard handling of an open dropdown: it has the focus until an entry is picked or the menu left. */
import { hideMenu } from './dropdown.ts';

/** `checks` names the entries that are switched by themselves; without it the entries are choices of one. */
export function menuKeys(
  menu: HTMLElement,
  button: HTMLElement,
  checks?: readonly string[],
  close: () => void = hideMenu,
): void {
  const rows = [...menu.querySelectorAll<HTMLElement>('.menu-item:not(.disabled)')];
  if (!rows.length) return;
  menu.role = 'menu';
  for (const row of rows) {
    const isCheck = checks?.includes(row.dataset.id!);
    row.role = isCheck ? 'menuitemcheckbox' : checks ? 'menuitem' : 'menuitemradio';
    if (row.role !== 'menuitem') row.ariaChecked = String(row.classList.contains('checked'));
  }
  const focus = (place: number) => {
    const next = rows.at(place % rows.length)!;
    for (const row of rows) row.tabIndex = row === next ? 0 : -1;
    next.focus({ preventScroll: true });
    next.scrollIntoView({ block: 'nearest' });
  };
  const leave = () => {
    close();
    button.focus({ preventScroll: true });
  };
  const current = () => rows.indexOf(menu.ownerDocument.activeElement as HTMLElement);
  const actions: Record<string, () => void> = {
    ArrowDown: () => focus(current() + 1),
    ArrowUp: () => focus(Math.max(current(), 0) - 1),
    Home: () => focus(0),
    End: () => focus(-1),
    Enter: () => rows[current()]?.click(),
    ' ': () => rows[current()]?.click(),
    Escape: leave,
    Tab: leave,
  };
  menu.onkeydown = (event) => {
    event.stopPropagation();
    if (!actions[event.key]) return;
    event.preventDefault();
    actions[event.key]!();
  };
  focus(
    Math.max(
      0,
      rows.findIndex((row) => row.classList.contains('checked')),
    ),
  );
}
