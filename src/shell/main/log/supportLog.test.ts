/*
 * Pins down what the support log keeps of a text. The table feeds withoutPaths with quoted paths,
 * bare paths, places in the program's own code and web addresses; the last test fills a log past
 * its limit.
 */
import { expect, test } from 'vitest';
import { createSupportLog, withoutPaths } from './supportLog.ts';

// A quoted match runs to the last matching quote of its line, so the two paths of the rename row
// leave one mark. A slash after a letter or digit starts no path, which spares the web address and
// 1/2, but the listed folders such as /home/ count even there: from1/home.
test.each([
  ["open '/home/x/Иванов Иван/1.dcm' failed", "open '<путь> ' failed"],
  ["EACCES: open 'C:\\Users\\O'Neil Ann\\IM 1'", "EACCES: open '<путь> '"],
  ["rename '/a/Petrov' -> '/b/Petrov'", "rename '<путь> '"],
  ['Cannot open C:\\Исследования\\ИВАНОВ ИВАН\\1.dcm: access denied', 'Cannot open <путь> '],
  ["cannot read /data/КТ (Иванов)/O'Neil @ home/IM1\nnext line", 'cannot read <путь> \nnext line'],
  ['cannot read \\\\server\\Иванов\\IM1', 'cannot read <путь> '],
  ['from1/home/Иванов', 'from1<путь> '],
  ['at read (file:///home/ivan/quillora/dist/main/main.js:12:3)', 'at read (app/main/main.js:12:3)'],
  ['at C:\\Users\\Ivan\\Resources\\app\\src\\x.js:1:2', 'at app\\src\\x.js:1:2'],
  ['    at /home/ivan/main.js:12:3\n    at next', '    at <путь> \n    at next'],
  ['http://quillora.localhost/viewer.js:3 took 1/2 s', 'http://quillora.localhost/viewer.js:3 took 1/2 s'],
  ['x'.repeat(700), 'x'.repeat(600)],
])('%j is kept without its paths', (text, kept) => {
  expect(withoutPaths(text)).toBe(kept);
});

test('the last 120 lines are kept, each with its time and kind', () => {
  const log = createSupportLog();
  for (let i = 1; i <= 130; i++) log.record('main', `line ${i}`);
  expect(log.lines).toHaveLength(120);
  expect(log.lines[0]).toMatch(/^\d\d:\d\d:\d\d main: line 11$/);
  expect(log.lines.at(-1)).toContain('line 130');
});
