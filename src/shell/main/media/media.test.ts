/*
 * Tests the two halves of finding studies on volumes: holdsDicom walks real folders made for each
 * case, and createMediaWatch runs on fake time with volume lists that the test swaps between
 * looks.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { holdsDicom } from './dicomLook.ts';
import { createMediaWatch } from './mediaWatch.ts';

/**
 * The mark is read as four bytes at offset 128, so this is the smallest file that passes as an
 * image.
 */
const image = Buffer.concat([Buffer.alloc(128), Buffer.from('DICM')]);
/**
 * The folders a and b use up 2 of the 300 entries, and 298 files of a use up the rest. The walk
 * ends there and never enters b.
 */
const many = Object.fromEntries(Array.from({ length: 300 }, (_, i) => [`a/${i}.txt`, 'text']));

// The root has depth 0 and folders are entered down to depth 4, so a/b/c/d is read and a/b/c/d/e
// is not. A DICOMDIR in the root decides before any of that.
test.each<[string, Record<string, string | Buffer>, boolean]>([
  ['an image four folders deep', { 'note.txt': 'DICM', 'a/b/c/d/1': image }, true],
  ['an image five folders deep', { 'a/b/c/d/e/1': image }, false],
  ['a DICOMDIR and deep images', { DicomDir: 'x', 'a/b/c/d/e/1': image }, true],
  ['images of the system and hidden ones', { '$RECYCLE.BIN/1': image, '.Trashes/1': image }, false],
  ['an image behind many other files', { ...many, 'b/c/1': image }, false],
])('looks for studies on a volume: %s', async (_what, files, found) => {
  const root = testFolder();
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    writeFileSync(join(root, name), content);
  }
  expect(await holdsDicom(root)).toBe(found);
});

test('offers what is plugged in while the program runs, each time anew', async () => {
  vi.useFakeTimers();
  let volumes = ['/disk', '/old'];
  const notices: unknown[] = [];
  const watch = createMediaWatch({
    listVolumes: async () => volumes,
    holdsDicom: async (root) => root !== '/empty',
    nameOf: (root) => root.slice(1),
    onFound: (media) => notices.push(['found', media]),
    onGone: (media) => notices.push(['gone', media]),
  });
  watch.start();
  // The first look only records what is there, so neither volume is offered.
  await vi.advanceTimersByTimeAsync(8000);
  expect(notices).toEqual([]);

  volumes = ['/disk', '/empty', '/first', '/second'];
  // The look at 12 s waits 1.5 s for each new volume in turn, until 16.5 s; the tick at 16 s is
  // skipped because that look still runs.
  await vi.advanceTimersByTimeAsync(12_000);
  // Taking the notices out leaves the later check with new ones only. No removal of /old is told,
  // since it was never offered.
  expect(notices.splice(0)).toEqual([
    ['found', { id: 1, name: 'first' }],
    ['found', { id: 2, name: 'second' }],
  ]);
  expect(watch.get(2)).toEqual({ root: '/second', name: 'second' });

  volumes = ['/disk', '/first'];
  await vi.advanceTimersByTimeAsync(4000);
  // Both volumes were missing from the look before, so both count as new, and /second gets a fresh
  // number instead of its old 2.
  volumes = ['/disk', '/first', '/old', '/second'];
  await vi.advanceTimersByTimeAsync(12_000);
  expect(notices).toEqual([
    ['gone', { id: 2 }],
    ['found', { id: 3, name: 'old' }],
    ['found', { id: 4, name: 'second' }],
  ]);
  expect(watch.get(2)).toBeUndefined();
  vi.useRealTimers();
});
