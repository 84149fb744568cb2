/*
 * Checks how PACS nodes are cleaned and kept on disk. Each test works in a fresh temporary folder,
 * first on `sanitizeNode` alone and then on the list that `createPacsNodes` reads and writes. The
 * file tests cover simultaneous changes and a damaged list.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PacsNode } from '../../../base/records/network.ts';
import { createPacsNodes, sanitizeNode } from './nodes.ts';

/**
 * Already in stored form, so it comes back from the file unchanged.
 */
const node = (id: string): PacsNode => ({
  id,
  name: 'Архив',
  aeTitle: 'PACS',
  retrieveMethod: 'C-Move',
  host: '10.0.0.1',
  port: 104,
});
let folder: string;
let file: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'nodes-'));
  // The `settings` folder doesn't exist yet: the first change has to create it.
  file = join(folder, 'settings', 'pacs-nodes.json');
});
afterEach(() => rm(folder, { recursive: true, force: true }));

// The port «4242.4» is rounded to 4242, and 70000 is out of range and becomes 104. The method is
// compared exactly, so «c-get» falls back to C-Move. A Cyrillic AE title loses every letter and
// leaves no node.
test.each([
  [
    { id: ' a ', aeTitle: ' main-pacs;1 ', host: ' pacs.local/x ', port: '4242.4', retrieveMethod: 'C-Get', more: 1 },
    { id: 'a', name: 'MAIN-PACS1', aeTitle: 'MAIN-PACS1', retrieveMethod: 'C-Get', host: 'pacs.localx', port: 4242 },
  ],
  [
    { id: 'b', name: 'N', aeTitle: 'A', host: '::1', port: 70000, retrieveMethod: 'c-get' },
    { id: 'b', name: 'N', aeTitle: 'A', retrieveMethod: 'C-Move', host: '::1', port: 104 },
  ],
  [{ id: 'c', aeTitle: 'ПАКС', host: 'h' }, null],
  [{ id: 'd', aeTitle: 'A' }, null],
  [null, null],
])('the record %j is stored as %j', (record, stored) => {
  expect(sanitizeNode(record)).toEqual(stored);
});

test('changes made at once all arrive in the file, in its fixed form', async () => {
  const nodes = createPacsNodes(file);
  expect(await nodes.load()).toEqual([]);
  // Each change must read what the one before wrote. If they overlapped, all three would start
  // from an empty list and one node would survive.
  await Promise.all(['a', 'b', 'c'].map((id) => nodes.change((list) => [...list, node(id)])));
  expect(await readFile(file, 'utf8')).toBe(JSON.stringify([node('a'), node('b'), node('c')], null, 2));
  expect(await nodes.byId('b')).toEqual(node('b'));
  expect(await nodes.byId('x')).toBeUndefined();
});

// The first text is no valid JSON, the second is valid but no array.
test.each(['[{"id":"a","aeTitle":"PA', '{"nodes":[]}'])('the damaged list %j is set aside', async (damaged) => {
  const nodes = createPacsNodes(join(folder, 'nodes.json'));
  await writeFile(join(folder, 'nodes.json'), damaged);
  // Loading gives an empty list; it is the change after it that moves the damaged file aside.
  expect(await nodes.load()).toEqual([]);
  await nodes.change((list) => [...list, node('a')]);
  expect(await nodes.load()).toEqual([node('a')]);
  const aside = (await readdir(folder)).find((name) => name.startsWith('nodes.json.damaged-'));
  // Without a file set aside the path is the folder itself, and reading it fails the test.
  expect(await readFile(join(folder, aside ?? ''), 'utf8')).toBe(damaged);
});
