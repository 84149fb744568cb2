/*
 * Checks the manual against the program and against itself. Three tests expect an empty list of
 * faults from the checking script; the last builds the rows of the keys chapter from the program's
 * actions and compares them in order.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { brokenLinks, malformedChapters, unknownLabels } from '../scripts/manual/check.mjs';
import { ACTIONS } from '../src/kit/hotkeys/actions.ts';

test('every label that the manual names is one of the program', () => expect(unknownLabels()).toEqual([]));

test('links lead to chapters, and pictures exist and are shown', () => expect(brokenLinks()).toEqual([]));

test('chapters are well formed and alike in all languages', () => expect(malformedChapters()).toEqual([]));

test.each(['ru', 'en', 'ka'])('the keys chapter in "%s" gives every action its default key', (language) => {
  const chapter = readFileSync(join(import.meta.dirname, `../manual/${language}/41-keys.md`), 'utf8');
  const keyNames = { Primary: 'Ctrl', BracketLeft: '[', BracketRight: ']', Backquote: '~', Key: '', Digit: '' };
  // Replaces the first occurrence of each name in turn: `KeyA` becomes `A`, and `BracketLeft`
  // becomes `[`.
  const written = (key: string) => Object.entries(keyNames).reduce((text, pair) => text.replace(...pair), key);
  const rows = ACTIONS.flatMap((one) =>
    'id' in one ? `| ${one.def ? `\`${written(one.def)}\`` : '—'} | **${one.name}** |` : [],
  );
  // Just the table rows with a key or a dash are compared, after the Russian word for the space
  // bar is turned into `Space`.
  expect(
    chapter
      .replaceAll('Пробел', 'Space')
      .split('\n')
      .filter((line) => /^\| (`\S+`|—) \| \*\*/.test(line)),
  ).toEqual(rows);
});
