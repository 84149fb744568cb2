import { expect, test } from 'vitest';
import { createSupportLog, withoutPaths } from './supportLog.ts';

test.each([
  ["ENOENT: no such file, open '/home/x/Иванов Иван/1.dcm'", "ENOENT: no such file, open '…'"],
  ["EACCES: open 'C:\\Users\\O'Neil Ann\\IM 1'", "EACCES: open '…'"],
  ["rename '/a/Petrov' -> '/b/Petrov'", "rename '…'"],
  ['cannot read /media/Иванов Иван/IM1 now', 'cannot read …'],
  ['cannot read \\\\server\\Иванов\\IM1', 'cannot read …'],
  ['    at read (file:///opt/quillora/main.js:12:3)\n    at next', '    at read (…:12:3)\n    at next'],
  ['    at /home/ivan/main.js:12:3\n    at next', '    at …:12:3\n    at next'],
  ['http://quillora.localhost/viewer.js:3 took 1/2 s', 'http://quillora.localhost/viewer.js:3 took 1/2 s'],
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
