/**
 * Enter and Space press a button that Tab has brought the focus to, and a menu that opens then answers the keys. After a
 * press of the mouse they belong to the images.
 */
import { followMenus } from '../../../kit/menu/dropdown.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';

const BUTTON = 'button, summary, a[href], [role="button"]';
/** These take both keys however they got the focus. */
const ALWAYS =
  '.calc-note-link, #snapshot-pick, #btn-analysis, :is(#rpanel, #analysis-pop, #view3d) :is(button, summary)';

/** A part of a button, or an entry with buttons in it: no browser presses these by keys. */
const MADE_BUTTON = '[role="button"]:not(button)';

let byTab = false;

export function pressesButton({ key, target }: KeyboardEvent): boolean {
  return (key === 'Enter' || key === ' ') && !!(target as Element).closest?.(byTab ? `${ALWAYS}, ${BUTTON}` : ALWAYS);
}

export function followFocus(): void {
  const note = ({ type, key }: Partial<KeyboardEvent>) => {
    if (type === 'pointerdown') byTab = false;
    else if (key === 'Tab') byTab = true;
  };
  for (const type of ['pointerdown', 'keydown'] as const) addEventListener(type, note, true);
  addEventListener('keydown', (event) => {
    const target = event.target as HTMLElement;
    if (!byTab || event.defaultPrevented || !pressesButton(event) || !target.matches?.(MADE_BUTTON)) return;
    event.preventDefault();
    target.click();
  });
  followMenus((menu, button) => byTab && menuKeys(menu, button, []));
}
