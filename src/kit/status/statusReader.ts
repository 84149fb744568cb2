import { unambiguous } from '../../i18n/language.ts';
import { el } from '../dom.ts';
import { createScrollingText } from './scrollingText.ts';

/**
 * Makes a status line readable however long its messages are: a long one travels through once, and a click opens the
 * whole text. Returns the setter of the line's text; every message goes through it. The event `status-reset` on the
 * line closes the open text.
 */
export function makeStatusReader(line: HTMLElement): (text: string) => void {
  const past = el('b', { className: 'st-past', hidden: true }, 'Предыдущее сообщение');
  const full = el('div', { className: 'st-full selectable', tabIndex: 0 });
  const repeat = el('button', { id: 'status-repeat', className: 'button', type: 'button' }, 'Прочитать ещё раз');
  const collapse = el(
    'button',
    { id: 'status-collapse', className: 'button', type: 'button' },
    unambiguous('Свернуть', 'Свернуть сообщение'),
  );
  const panel = el('div', { id: 'status-read', className: 'card', popover: 'manual' }, past, full, repeat, collapse);
  line.after(panel);
  line.role = 'button';
  line.tabIndex = -1;
  line.ariaExpanded = 'false';
  line.setAttribute('aria-controls', panel.id);

  let message = '';
  let canScroll = false;
  /** The focus that comes back to the line from the replay button must not hold the text. */
  let replaying = false;

  const isOpen = () => panel.matches(':popover-open');
  const isHeld = () => isOpen() || line.matches(':hover') || (document.activeElement === line && !replaying);
  const offerRepeat = () => {
    repeat.hidden = !canScroll || !past.hidden;
  };

  const words = createScrollingText(line, isHeld, (can) => {
    canScroll = can;
    offerRepeat();
    if (isOpen() && !line.checkVisibility()) close(false);
  });

  function open(): void {
    if (!message) return;
    full.textContent = message;
    past.hidden = true;
    offerRepeat();
    line.ariaExpanded = 'true';
    panel.showPopover();
    full.scrollTop = 0;
    full.focus();
    words.hold();
  }

  function close(focusLine: boolean): void {
    if (!isOpen()) return;
    panel.hidePopover();
    full.textContent = '';
    past.hidden = true;
    line.ariaExpanded = 'false';
    if (focusLine) line.focus();
    words.hold();
  }

  const toggle = () => (isOpen() ? close(true) : open());

  function takeKey(event: KeyboardEvent): void {
    const pressed = event.type === 'keydown';
    const pressesLine = event.target === line && message && (event.key === 'Enter' || event.key === ' ');
    const closes = event.key === 'Escape' && isOpen();
    if (!pressesLine && !closes && !panel.contains(event.target as Node)) return;
    event.stopImmediatePropagation();
    if (!pressesLine && !closes) return;
    event.preventDefault();
    if (!pressed || event.repeat) return;
    if (closes) close(true);
    else toggle();
  }
  // Ahead of the window's own keys.
  for (const type of ['keydown', 'keyup'] as const) addEventListener(type, takeKey, true);

  const leave = ({ target }: Event) => {
    if (!panel.contains(target as Node) && !line.contains(target as Node)) close(false);
  };
  document.addEventListener('pointerdown', leave, true);
  document.addEventListener('focusin', leave, true);

  line.addEventListener('click', toggle);
  line.addEventListener('status-reset', () => close(false));
  for (const type of ['pointerenter', 'pointerleave', 'focus']) line.addEventListener(type, words.hold);
  line.addEventListener('blur', () => {
    replaying = false;
    words.hold();
  });
  collapse.onclick = () => close(true);
  repeat.onclick = () => {
    replaying = true;
    close(true);
    words.replay();
  };

  return (text) => {
    if (text === message) return;
    if (isOpen()) {
      // The doctor is still reading the message before this one.
      if (document.activeElement === repeat) full.focus();
      past.hidden = false;
      offerRepeat();
    }
    message = text;
    line.tabIndex = text ? 0 : -1;
    line.classList.toggle('st-present', text !== '');
    words.set(text);
  };
}
