/** Arrow keys for a page's dropdown menu that leave the focus where it is, and the reasons for disabled entries. */
import { byId } from '../dom.ts';
import { hideMenu, isMenuOpen } from './dropdown.ts';

export function startArrowKeys(explain: (why: string) => void): void {
  const menu = byId('menu');
  const rows = () => [...menu.querySelectorAll<HTMLElement>('.menu-item')];
  const current = () => menu.querySelector<HTMLElement>('.menu-item.key');
  const tell = (row: HTMLElement) => {
    if (row.dataset.why) explain(row.dataset.why);
  };
  const mark = (row: HTMLElement | null) => {
    current()?.classList.remove('key');
    row?.classList.add('key');
  };

  // Steps through all rows, disabled ones included, so that their reasons can be told.
  function step(by: 1 | -1): void {
    const list = rows();
    const from = list.indexOf(current() as HTMLElement);
    // With no row marked, down starts at row 0 and up at -1, the last. Otherwise it wraps: of 5
    // rows, (4 + 1) % 5 gives 0, and (0 - 1) % 5 gives -1, again the last. An empty list yields
    // undefined and ends here.
    const next = list.at(from < 0 ? (by > 0 ? 0 : -1) : (from + by) % list.length);
    if (!next) return;
    mark(next);
    next.scrollIntoView({ block: 'nearest' });
    tell(next);
  }

  const actions: Record<string, () => void> = {
    ArrowDown: () => step(1),
    ArrowUp: () => step(-1),
    Escape: () => hideMenu(),
    Enter: () => current()?.click(),
  };
  // Captured on the window, so an open menu takes its keys before the focused element hears of
  // them.
  addEventListener(
    'keydown',
    (event) => {
      const action = isMenuOpen() ? actions[event.key] : undefined;
      // Enter picks what the arrows or the mouse have reached, or nothing.
      if (!action || (event.key === 'Enter' && !current())) return;
      action();
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  // Over a separator or header `closest` gives null, which clears the mark.
  menu.addEventListener('mousemove', ({ target }) => mark((target as Element).closest<HTMLElement>('.menu-item')));
  menu.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('.menu-item.disabled');
    if (row) tell(row);
  });
}
