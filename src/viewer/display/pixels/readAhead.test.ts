// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import { app } from '../app.ts';
import type { Viewport } from '../viewport.ts';
import { pixelCache } from './pixelCache.ts';
import { readAhead } from './readAhead.ts';

const SLICE_BYTES = 200;

/** The slices that the main process was asked for, each with the call that answers. */
const asked = new Map<string, () => void>();

beforeEach(() => {
  vi.stubGlobal('navigator', { hardwareConcurrency: 6 });
  const imagePixels = (path: string) =>
    new Promise((resolve) => asked.set(path, () => resolve({ pixels: new Int16Array(SLICE_BYTES / 2) })));
  vi.stubGlobal('api', { imagePixels });
});
afterEach(() => {
  asked.clear();
  vi.unstubAllGlobals();
});

function viewportOf(slices: number) {
  const images = Array.from({ length: slices }, (_, i) => ({ filePath: `${i}`, supported: true }) as ImageRecord);
  const stack = { count: slices, get: (i: number) => images[i] };
  const viewport = { stack, index: 0, image: null as ImageRecord | null };
  app.viewports = [viewport as unknown as Viewport];
  return (index: number) => {
    const image = images[index]!;
    image.pixels ??= new Int16Array(SLICE_BYTES / 2);
    Object.assign(viewport, { index, image });
    readAhead(viewport as unknown as Viewport);
  };
}

const nextTurn = () => new Promise((resolve) => setTimeout(resolve));

/** Answers every request, and gives all slices that were asked for on the way. */
async function readAll(): Promise<number[]> {
  await nextTurn();
  const read: number[] = [];
  for (const [path, answer] of asked) {
    read.push(Number(path));
    answer();
    // This makes room for the next one.
    await nextTurn();
  }
  asked.clear();
  return read;
}

test('slices are read further in the direction of the scroll, and one thread stays free', async () => {
  const show = viewportOf(100);
  show(50);
  await readAll();
  show(51);
  await nextTurn();
  expect([...asked.keys()]).toEqual(['54', '55', '56', '57']);
  show(60);
  // Of the slices after 51 only those are read that were already begun.
  expect(await readAll()).toEqual([54, 55, 56, 57, 61, 62, 63, 64, 65, 66, 67, 68, 59, 58]);
  show(45);
  expect(await readAll()).toEqual([44, 43, 42, 41, 40, 39, 38, 37, 46]);
});

test('the slices read ahead do not push each other out of a full cache', async () => {
  vi.spyOn(pixelCache, 'budget', 'get').mockReturnValue(10 * SLICE_BYTES);
  const show = viewportOf(100);
  show(10);
  await readAll();
  show(20);
  expect(await readAll()).toEqual([21, 22, 23, 24, 25, 19, 18, 17]);
});
