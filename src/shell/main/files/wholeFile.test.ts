import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const refuseRename = vi.hoisted(() => ({ on: false }));
vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return {
    ...real,
    rename: (from: string, to: string) =>
      refuseRename.on ? Promise.reject(new Error('EPERM: in use')) : real.rename(from, to),
  };
});
const { writeWhole } = await import('./wholeFile.ts');

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'whole-'));
});
afterEach(async () => {
  refuseRename.on = false;
  await rm(folder, { recursive: true, force: true });
});

test('writes that overlap leave the content of the last one and no temporary file', async () => {
  const file = join(folder, 'list.json');
  const contents = Array.from({ length: 20 }, (_, i) => String(i).repeat(100_000 - i * 5000));
  await Promise.all(contents.map((content) => writeWhole(file, content)));
  expect(await readFile(file, 'utf8')).toBe(contents.at(-1));
  expect(await readdir(folder)).toEqual(['list.json']);
});

test('a refused rename copies the content into place', async () => {
  const file = join(folder, 'list.json');
  await writeFile(file, 'a much longer old content');
  refuseRename.on = true;
  await writeWhole(file, 'new');
  expect(await readFile(file, 'utf8')).toBe('new');
  expect(await readdir(folder)).toEqual(['list.json']);
});

test('a write that ends half way leaves nothing of it', async () => {
  const file = join(folder, 'list.json');
  function* cutShort() {
    yield 'half';
    throw new Error('ENOSPC');
  }
  await expect(writeWhole(file, cutShort())).rejects.toThrow('ENOSPC');
  expect(await readdir(folder)).toEqual([]);
});

test('a failed write fails its call alone and keeps the old content', async () => {
  const file = join(folder, 'list.json');
  await writeFile(file, 'old');
  await mkdir(`${file}.tmp`);
  await expect(writeWhole(file, 'lost')).rejects.toThrow();
  expect(await readFile(file, 'utf8')).toBe('old');
  await rm(`${file}.tmp`, { recursive: true });
  await writeWhole(file, 'new');
  expect(await readFile(file, 'utf8')).toBe('new');
});
