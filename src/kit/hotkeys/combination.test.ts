/*
 * Checks both directions of the hotkey code for the Mac and for other systems: a press becomes a
 * stored combination, and a stored combination becomes the text that hints show. Each table row
 * gives one input and two results, the Mac's last, and both calls are compared at once.
 */
import { expect, test } from 'vitest';
import { combinationName, combinationOf } from './combination.ts';

const NO_KEYS_HELD = { shiftKey: false, ctrlKey: false, altKey: false, metaKey: false };

/** Reads presses such as "Ctrl Shift KeyC". */
function press(text: string) {
  // The last word is the code and the words before it are modifiers: "Ctrl Shift KeyC" sets
  // ctrlKey and shiftKey to true over NO_KEYS_HELD and gives code "KeyC".
  const parts = text.split(' ');
  const held = parts.slice(0, -1).map((name) => [`${name.toLowerCase()}Key`, true]);
  return { ...NO_KEYS_HELD, ...Object.fromEntries(held), code: parts.at(-1)! };
}

test.each([
  ['KeyW', 'KeyW', 'KeyW'],
  ['Shift Space', 'Shift+Space', 'Shift+Space'],
  ['Numpad1', 'Numpad1', 'Numpad1'],
  ['F10', 'F10', 'F10'],
  ['F1', '', ''],
  ['Shift Tab', '', ''],
  ['ArrowUp', '', ''],
  ['Alt KeyA', '', ''],
  ['Ctrl KeyF', 'Primary+KeyF', ''],
  ['Meta KeyF', '', 'Primary+KeyF'],
  ['Ctrl Shift KeyC', 'Primary+Shift+KeyC', ''],
  ['Meta Shift Digit1', '', 'Primary+Shift+Digit1'],
  ['Ctrl Meta Shift KeyC', '', ''],
  ['Ctrl Alt KeyF', '', ''],
  ['Ctrl KeyK', '', ''],
  ['Ctrl Shift KeyF', 'Primary+Shift+KeyF', ''],
  ['Ctrl Shift KeyO', '', ''],
  ['Ctrl Shift KeyQ', '', ''],
  ['Ctrl Shift KeyW', '', ''],
  ['Ctrl Shift F5', '', ''],
])('%s is "%s", on the Mac "%s"', (text, elsewhere, mac) => {
  expect([combinationOf(press(text), false), combinationOf(press(text), true)]).toEqual([elsewhere, mac]);
});

// Shift is spelled out only after "Ctrl+"; without the primary modifier it is ⇧ on both systems.
test.each([
  ['Primary+Shift+KeyC', 'Ctrl+Shift+C', '⌘⇧C'],
  ['Primary+KeyF', 'Ctrl+F', '⌘F'],
  ['Shift+Space', '⇧Пробел', '⇧Пробел'],
  ['BracketLeft', '[', '['],
  ['Numpad1', 'Num 1', 'Num 1'],
  ['F4', 'F4', 'F4'],
  ['', '', ''],
])('%s reads %s, on the Mac %s', (combination, elsewhere, mac) => {
  expect([combinationName(combination, false), combinationName(combination, true)]).toEqual([elsewhere, mac]);
});
