/**
 * A combination is what a key is stored as: "Primary+" (Cmd on the Mac, Ctrl elsewhere) and "Shift+" where they are
 * held, then the key's place on the keyboard, so that it is the same key in every layout. Empty means no key.
 */
import { T } from '../../i18n/language.ts';

/** What of a key press makes its combination. */
export type KeyPress = Pick<KeyboardEvent, 'code' | 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey'>;

const PRIMARY = 'Primary+';
const SHIFT = 'Shift+';

/** These step through slices, finish contours, delete, close and open the manual, whatever the doctor chooses. */
const FIXED =
  /^(Arrow|Page|Home|End|Escape|Enter|NumpadEnter|Backspace|Delete|Tab|Shift|Control|Alt|Meta|CapsLock|ContextMenu|OS|F1$)/;

/** With Shift and the primary modifier; O, Q and W belong to the menu and the system. */
const FREE_WITH_PRIMARY_AND_SHIFT = /^(Key[A-NPR-VX-Z]|Digit\d)$/;

const NAMES: Record<string, string> = {
  BracketLeft: '[',
  BracketRight: ']',
  Semicolon: ';',
  Quote: "'",
  Comma: ',',
  Period: '.',
  Slash: '/',
  Backslash: '\\',
  Minus: '-',
  Equal: '=',
  Backquote: '`',
  Space: 'Пробел',
  IntlBackslash: '§',
};

export const needsPrimary = (combination: string) => combination.startsWith(PRIMARY);

/** The combination of a key press; empty when no action can have it. */
export function combinationOf({ code, shiftKey, ctrlKey, altKey, metaKey }: KeyPress, isMac: boolean): string {
  const [primary, foreign] = isMac ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
  if (!code || FIXED.test(code) || altKey || foreign) return '';
  // With the primary modifier alone letters edit texts and open menus; only "find" is left to the actions.
  if (primary && !(shiftKey ? FREE_WITH_PRIMARY_AND_SHIFT.test(code) : code === 'KeyF')) return '';
  return (primary ? PRIMARY : '') + (shiftKey ? SHIFT : '') + code;
}

/** How a combination reads in hints and menus. */
export function combinationName(combination: string, isMac: boolean): string {
  const primary = needsPrimary(combination);
  const rest = primary ? combination.slice(PRIMARY.length) : combination;
  const shift = rest.startsWith(SHIFT);
  const code = shift ? rest.slice(SHIFT.length) : rest;
  const key = T(NAMES[code]) ?? code.replace(/^(Key|Digit)/, '').replace(/^Numpad/, 'Num ');
  if (primary && !isMac) return `Ctrl+${shift ? 'Shift+' : ''}${key}`;
  return (primary ? '⌘' : '') + (shift ? '⇧' : '') + key;
}
