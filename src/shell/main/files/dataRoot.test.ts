/*
 * Checks in a fresh temporary folder which name wins as folders appear one by one: the default
 * gives way to any earlier name.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { dataRoot } from './dataRoot.ts';

test('the data root follows the folders of earlier names', () => {
  const documents = mkdtempSync(join(tmpdir(), 'documents-'));
  onTestFinished(() => rmSync(documents, { recursive: true }));
  expect(dataRoot(documents)).toBe(join(documents, 'Quillora'));
  mkdirSync(join(documents, 'Kvt'));
  expect(dataRoot(documents)).toBe(join(documents, 'Kvt'));
  // An empty file will do, since only existence is asked; it wins over `Kvt` by standing first in
  // the list.
  writeFileSync(join(documents, 'Ostrevin'), '');
  expect(dataRoot(documents)).toBe(join(documents, 'Ostrevin'));
});
