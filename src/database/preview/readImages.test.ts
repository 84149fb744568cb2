/*
 * Tests what the image reader keeps, shares and reads anew, largely by the calls that reach a
 * stubbed `api.readFile`. Each reader starts with nothing kept, but the stub is global: a further
 * `readerOf` replaces it for earlier readers too.
 */
import { expect, test, vi } from 'vitest';
import { makeStudy, type SeriesDescription } from '../../../test/studies/study.ts';
import { createImageReader } from './readImages.ts';

const bytesOf = async (series: SeriesDescription) => (await makeStudy({ series: [series] }))[0]!.bytes;

/** A reader of files that all hold the same, and the paths that it read. */
function readerOf(bytes: Uint8Array, mostBytes?: number) {
  const readFile = vi.fn(async (_path: string) => bytes);
  vi.stubGlobal('api', { readFile });
  const read = createImageReader(mostBytes);
  return { read, readFile, paths: () => readFile.mock.calls.map(([path]) => path) };
}

test('keeps the last images by their number and their size', async () => {
  const bytes = await bytesOf({ rows: 10, cols: 10 });
  const many = readerOf(bytes);
  // One file more than the 301 that are kept, so `/301` pushes out `/0` and `/1` becomes the
  // oldest.
  for (let i = 0; i < 302; i++) await many.read(`/${i}`);
  many.readFile.mockClear();
  for (const path of ['/1', '/301', '/0']) await many.read(path);
  expect(many.paths()).toEqual(['/0']);

  // Two of these images fit into 500 bytes and a third doesn't: `/c` pushes out `/a`.
  const few = readerOf(bytes, 500);
  for (const path of ['/a', '/b', '/c', '/b', '/c', '/a']) await few.read(path);
  expect(few.paths()).toEqual(['/a', '/b', '/c', '/a']);
});

test('reads a file once for all who ask at the same time, and a failed one again', async () => {
  const { read, readFile } = readerOf(await bytesOf({ rows: 10, cols: 10 }));
  // Only the first read fails. Both callers share it, so the next call makes the second read.
  readFile.mockRejectedValueOnce(new Error('gone'));
  expect(await Promise.all([read('/a'), read('/a')])).toEqual([undefined, undefined]);
  expect([(await read('/a'))?.rows, readFile.mock.calls.length]).toEqual([10, 2]);
  await read('/a', true);
  expect(readFile).toHaveBeenCalledTimes(3);
});

test('of a file of many frames only the middle one is decoded', async () => {
  // Each frame is filled with its own index, so the pixel value 2 proves that frame floor(5 / 2)
  // was decoded.
  const { read } = readerOf(await bytesOf({ slices: 5, layout: 'enhanced', phantom: ({ slice }) => slice }));
  const image = await read('/a');
  expect([image?.frameIndex, image?.pixels?.[0], image?.siblings]).toEqual([2, 2, [image]]);
});
