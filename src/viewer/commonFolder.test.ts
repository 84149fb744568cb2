/*
 * Checks whole folder names, a path that begins another, backslashes, separate drives and a list
 * without paths.
 */
import { expect, test } from 'vitest';
import { commonFolder } from './commonFolder.ts';

test.each([
  [['/a/b/1.dcm'], '/a/b/'],
  [['/a/b/1.dcm', '/a/bc/1.dcm'], '/a/'],
  [['/a/1', '/a/1/2'], '/a/'],
  [['D:\\ct\\1.dcm', 'D:\\ct\\2\\1.dcm'], 'D:\\ct\\'],
  [['C:\\1.dcm', 'D:\\1.dcm'], ''],
  [[], ''],
])('finds the folder of %j', (paths, folder) => {
  expect(commonFolder(paths)).toBe(folder);
});
