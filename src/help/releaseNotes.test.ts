/*
 * Checks which release notes count as newer than the version last seen, and which headings they
 * get when shown together.
 */
import { expect, test } from 'vitest';
import { entriesSince, headingOf } from './releaseNotes.ts';

/**
 * 1.10.0 catches a comparison as text; the shared public number catches ambiguous headings.
 */
const list = [
  { version: '1.10.0', items: [] },
  { version: '1.5.1', public: '2', items: [] },
  { version: '1.5.0', public: '2', items: [] },
];

test.each([
  ['1.10.0', []],
  ['1.9.0', ['']],
  ['1.5.0', ['Версия 1.10.0', 'Version 2']],
  ['1.4.2', ['Версия 1.10.0', 'Version 2 · 1.5.1', 'Version 2 · 1.5.0']],
])('after %s the notes have the headings %j', (seen, headings) => {
  const shown = entriesSince({ version: '1.10.0', codename: '', publicVersion: '', list }, seen);
  expect(shown.map((entry) => headingOf(entry, shown))).toEqual(headings);
});
