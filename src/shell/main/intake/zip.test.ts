/*
 * Checks placeEntries on bare lists of names, without an archive or a disk.
 */
import { expect, test } from 'vitest';
import { placeEntries } from './zip.ts';

test.each([
  [
    'folders, system files of macOS and ways out',
    ['a/', '__MACOSX/a/1.dcm', '../1.dcm', 'a/../../1.dcm', '/etc/1', 'C:\\1'],
    [null, null, null, null, null, null],
  ],
  ['backslashes and empty steps', ['a\\b\\1.dcm', './a//2.dcm'], ['a/b/1.dcm', 'a/2.dcm']],
  [
    'names that become equal',
    ['a:1.dcm', 'a?1.dcm', 'A_1.dcm', 'a_1 (2).dcm'],
    ['a_1.dcm', 'a_1 (2).dcm', 'A_1 (3).dcm', 'a_1 (2) (2).dcm'],
  ],
  ['a file named as a folder', ['scan', 'scan/1.dcm', 'scan/2.dcm'], ['scan (2)', 'scan/1.dcm', 'scan/2.dcm']],
])('places entries: %s', (_what, names, places) => {
  // Order matters: "A_1.dcm" gets number 3 because "a?1.dcm" before it took 2, and the file "scan"
  // yields since folders claim their places first.
  expect(placeEntries(names)).toEqual(places);
});

test('an archive with one name over and over does not hold up the program', () => {
  const places = placeEntries(Array(50_000).fill('a.dcm'));
  // Counting again from 2 for each name would take over a billion steps.
  expect([places[1], places.at(-1), new Set(places).size]).toEqual(['a (2).dcm', 'a (50000).dcm', 50_000]);
});
