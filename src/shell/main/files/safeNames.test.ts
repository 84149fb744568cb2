/*
 * Holds pairs of raw text and expected result for the two functions that make text fit for file
 * names and for PowerShell.
 */
import { expect, test } from 'vitest';
import { fileSafe, psQuote } from './safeNames.ts';

// Order matters in these: 59 letters and a blank fill the 60 places, then the blank is dropped
// from the end; `../../etc/passwd` first becomes `.._.._etc_passwd` and then loses its leading
// dots.
test.each([
  ['  ..Иванов: МРТ/голова  ', 60, 'Иванов_ МРТ_голова'],
  ['a<>b', 60, 'a_b'],
  [`${'x'.repeat(59)} ${'y'.repeat(40)}`, 60, 'x'.repeat(59)],
  ['ab\u{1f600}', 3, 'ab'],
  ['../../etc/passwd', 60, '_.._etc_passwd'],
  ['...', 60, 'без_имени'],
  ['nul.dcm', 60, 'nul_.dcm'],
  ['Contrast', 60, 'Contrast'],
  ['', 60, 'без_имени'],
  [null, 60, 'без_имени'],
  [42, 60, '42'],
])('the text %j becomes a file name of at most %i characters', (text, length, name) => {
  expect(fileSafe(text, length)).toBe(name);
});

test.each([
  ["O'Neil", "'O''Neil'"],
  ['x’; Remove-Item C:\\ #', "'x’’; Remove-Item C:\\ #'"],
  ['$HOME `n', "'$HOME `n'"],
])('PowerShell reads %j as one text', (text, quoted) => {
  expect(psQuote(text)).toBe(quoted);
});
