import type { KeyCombination, MenuView, TellShell } from './messages.ts';

const isMac = navigator.platform.startsWith('Mac');

/** With Command or Control these edit texts; all others would reach the browser's own menu. */
const EDITING_KEYS = /^(Key[ACVXYZ]|Insert|Delete|Backspace|Enter|Home|End|Arrow.*|(Control|Shift|Meta).*)$/;
/** The editing keys that belong to the browser when Shift is held as well. */
const NOT_EDITING_WITH_SHIFT = /^(Key[ACXY]|Delete)$/;
/** Hide, minimise and the next window. */
const MAC_KEYS = /^(Key[HM]|Backquote)$/;
/** Help, search, reload, address, caret browsing, menu, full screen and tools of the browser. */
const BROWSER_KEYS = /^(F([13567]|1[012])|Browser.*)$/;
/** The pages before and after, the start page, the address and the browser's menu. */
const BROWSER_KEYS_WITH_ALT = /^(Arrow(Left|Right)|Home|Key[DEF])$/;

const matches = (event: KeyboardEvent, key: KeyCombination) =>
  event.code === key.code &&
  event.ctrlKey === key.ctrl &&
  event.altKey === key.alt &&
  event.shiftKey === key.shift &&
  event.metaKey === key.meta;

function wouldReachBrowser({ code, ctrlKey, altKey, shiftKey, metaKey }: KeyboardEvent): boolean {
  if (isMac && metaKey) return !MAC_KEYS.test(code) && !edits(code, shiftKey);
  // Control with Alt is AltGr on Windows, with which letters are typed; on macOS Alt alone types them.
  if (altKey) return !isMac && !ctrlKey && BROWSER_KEYS_WITH_ALT.test(code);
  if (!isMac && ctrlKey) return !edits(code, shiftKey);
  return BROWSER_KEYS.test(code);
}

const edits = (code: string, shift: boolean) =>
  EDITING_KEYS.test(code) && !(shift && NOT_EDITING_WITH_SHIFT.test(code));

/**
 * Runs the application menu's keys, and keeps the browser from opening its own windows and panels by the others.
 * What the page does with a key goes first.
 */
export function watchKeys(menus: () => MenuView[], tellShell: TellShell): void {
  const itemOf = (event: KeyboardEvent): [menu: number, item: number] | null => {
    for (const [menu, { items }] of menus().entries()) {
      const item = items.findIndex(({ key }) => key && matches(event, key));
      if (item >= 0) return [menu, item];
    }
    return null;
  };

  function afterPage(event: KeyboardEvent): void {
    if (event.defaultPrevented) return;
    const item = itemOf(event);
    event.preventDefault();
    if (item && !event.repeat) tellShell('menuItem', ...item);
  }

  function onKey(event: KeyboardEvent): void {
    // Behind the listeners that the page has added since.
    removeEventListener('keydown', onKey, true);
    addEventListener('keydown', onKey, true);
    if (!event.isTrusted || !(itemOf(event) || wouldReachBrowser(event))) return;
    if (event.cancelBubble) {
      afterPage(event);
      return;
    }

    // The event ends at the window, or earlier: text fields often keep their keys to themselves.
    const way = event.composedPath();
    const onWay = ({ currentTarget }: Event) => {
      if (currentTarget !== window && !event.cancelBubble) return;
      leaveWay();
      afterPage(event);
    };
    const leaveWay = () => {
      for (const part of way) for (const capture of [true, false]) part.removeEventListener('keydown', onWay, capture);
    };
    for (const part of way)
      for (const capture of [true, false])
        if (part !== window || !capture) part.addEventListener('keydown', onWay, capture);
    setTimeout(leaveWay);
  }
  addEventListener('keydown', onKey, true);

  // Control and the wheel would change the browser's zoom of every window.
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
}
