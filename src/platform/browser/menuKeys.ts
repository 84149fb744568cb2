/*
 * Turns the written form of a menu key into what a page compares with key events and what it
 * shows, with "Mod" standing for Command on macOS and Ctrl elsewhere.
 */
import type { KeyCombination } from './page/messages.ts';

const CODES: Record<string, string> = {
  ',': 'Comma',
  '.': 'Period',
  '/': 'Slash',
  '-': 'Minus',
  '=': 'Equal',
  '[': 'BracketLeft',
  ']': 'BracketRight',
};

/**
 * The order here is the order in the text: "Mod+Shift+O" is shown as "⇧⌘O" on macOS and as
 * "Ctrl+Shift+O" elsewhere.
 */
const MAC_SIGNS = [
  ['ctrl', '⌃'],
  ['alt', '⌥'],
  ['shift', '⇧'],
  ['meta', '⌘'],
] as const;

/** Reads a menu key such as "Mod+Shift+O" into the physical key and the text that the menu shows. */
export function readMenuKey(text: string, system: string): { key: KeyCombination; keyText: string } {
  const isMac = system === 'darwin';
  const parts = text.split('+');
  // The key is the last part; what stays in `parts` are the modifiers.
  const name = parts.pop()!;
  const has = (modifier: string) => parts.includes(modifier);
  const key = {
    code: /^[A-Z]$/.test(name) ? `Key${name}` : /^\d$/.test(name) ? `Digit${name}` : (CODES[name] ?? name),
    ctrl: has('Ctrl') || (has('Mod') && !isMac),
    alt: has('Alt'),
    shift: has('Shift'),
    meta: has('Mod') && isMac,
  };
  if (isMac) return { key, keyText: MAC_SIGNS.map(([held, sign]) => (key[held] ? sign : '')).join('') + name };
  const held = [key.ctrl && 'Ctrl', key.alt && 'Alt', key.shift && 'Shift'].filter(Boolean);
  return { key, keyText: [...held, name].join('+') };
}
