/*
 * Runs `reachableFiles` on real files with scripted flag answers, so its darwin branch can be
 * checked on another system. The script also logs the size of each query, across both darwin
 * calls.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { reachableFiles } from './reachableFiles.ts';

/**
 * Decimal text, as only lines of plain digits are accepted.
 */
const CLOUD = String(0x40000000);

test('on macOS, files whose content is in a cloud are found without opening them', () => {
  const folder = testFolder();
  const file = (name: string) => join(folder, name);
  writeFileSync(file('here'), 'content');
  writeFileSync(file('empty'), '');
  // As a cloud's placeholder, they have a length and take no place.
  for (const name of ['cloud', 'sparse', 'odd']) {
    writeFileSync(file(name), '');
    truncateSync(file(name), 100_000);
  }
  const all = ['here', 'gone', 'cloud', 'empty', 'sparse', 'odd'].map(file);
  const names = (found: string[]) => found.map((path) => path.slice(folder.length + 1));
  const asked: number[] = [];
  const flags = (answers: Record<string, { status: number; output: string }>) => (files: string[]) => {
    asked.push(files.length);
    const own = files.map((path) => answers[names([path])[0]!]!);
    // A file with empty output leaves the joined answer a line short.
    return { status: Math.max(...own.map((a) => a.status)), output: own.map((a) => a.output).join('') };
  };
  const good = { cloud: { status: 0, output: `${CLOUD}\n` }, sparse: { status: 0, output: '0\n' } };
  expect(names(reachableFiles(all, 'darwin', flags({ ...good, odd: { status: 0, output: '32\n' } })))).toEqual([
    'here',
    'empty',
    'sparse',
    'odd',
  ]);
  // Two lines for three files, so each is asked again alone; status 1 then leaves `odd` out.
  expect(names(reachableFiles(all, 'darwin', flags({ ...good, odd: { status: 1, output: '' } })))).toEqual([
    'here',
    'empty',
    'sparse',
  ]);
  // The first call needs one query of three; the second adds a query of three and three single
  // ones.
  expect(asked).toEqual([3, 3, 1, 1, 1]);
  // Without darwin no flags are asked for, so `cloud` stays.
  expect(names(reachableFiles(all, 'linux'))).toEqual(['here', 'cloud', 'empty', 'sparse', 'odd']);
});
