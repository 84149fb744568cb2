/*
 * Fetches the menu titles, makes a button of each and unhides the row's parent only once they are
 * in place. A click or ArrowDown opens the menu with the button's index at its lower left corner.
 */
import { el } from '../kit/dom.ts';

/** Draws the application menu's titles as buttons at the top of the page, where the desktop has no menu bar. */
export async function showCaption(): Promise<void> {
  const row = document.querySelector<HTMLElement>('.qz-window-menu');
  const titles = await api.windowFrame.menu();
  if (!row || !titles.length) return;
  const open = (button: HTMLElement) => {
    const { left, bottom } = button.getBoundingClientRect();
    api.windowFrame.openMenu(buttons.indexOf(button as HTMLButtonElement), left, bottom);
  };
  const buttons = titles.map((title, index) =>
    el(
      'button',
      { ariaHasPopup: 'menu', tabIndex: index ? -1 : 0, onclick: (event) => open(event.currentTarget as HTMLElement) },
      title,
    ),
  );
  row.ariaLabel = 'Меню программы';
  row.append(...buttons);
  row.addEventListener('keydown', (event) => {
    const at = buttons.indexOf(document.activeElement as HTMLButtonElement);
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (at < 0 || (!step && event.key !== 'ArrowDown')) return;
    event.preventDefault();
    // at() counts negative indexes from the end, so the row wraps both ways: of 4 buttons, left
    // from 0 gives -1, the last, and right from 3 gives 0.
    if (step) buttons.at((at + step) % buttons.length)?.focus();
    else open(buttons[at]!);
  });
  row.parentElement!.hidden = false;
}
