// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import { app } from '../app.ts';
import type { Viewport } from '../viewport.ts';
import { pixelCache } from './pixelCache.ts';
import { readAhead } from './readAhead.ts';

/**
 * Bytes of the pixels that each slice here holds: 100 values of 16 bits.
 */
const SLICE_BYTES = 200;

/** The slices that the main process was asked for, each with the call that answers. */
const asked = new Map<string, () => void>();

beforeEach(() => {
  // With 6 here, `readAhead` keeps 6 + 3 = 9 requests under way at once.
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
  // A Map also yields entries added while it is walked, so requests that follow an answer are
  // answered in the same loop.
  for (const [path, answer] of asked) {
    read.push(Number(path));
    // The count of running reads in `readAhead` outlives a test: a request left unanswered would
    // keep its slot in the next one.
    answer();
    // This makes room for the next one.
    await nextTurn();
  }
  asked.clear();
  return read;
}

/**
 * Both ends are included, and it may count down: range(44, 29) gives 16 numbers.
 */
const range = (from: number, to: number) =>
  Array.from({ length: Math.abs(to - from) + 1 }, (_, i) => from + Math.sign(to - from) * i);

test('slices are read further in the direction of the scroll, and not where it no longer is', async () => {
  const show = viewportOf(100);
  show(50);
  await readAll();
  show(51);
  await nextTurn();
  // The step from 50 to 51 wants 52 to 67 first, but 52 and 53 came with the first six, so the
  // nine requests start at 54.
  expect([...asked.keys()].map(Number)).toEqual(range(54, 62));
  show(80);
  // Of the slices after 51 only those are read that were already asked for.
  expect(await readAll()).toEqual([...range(54, 62), ...range(81, 96), 79, 78, 77]);
  show(45);
  // 47 and 48 were read around slice 50, so behind the new place only 46 is missing.
  expect(await readAll()).toEqual([...range(44, 29), 46]);
});

test('at an end of the series all slices are read on the one side there is', async () => {
  const show = viewportOf(100);
  show(0);
  expect(await readAll()).toEqual(range(1, 6));
  show(99);
  expect(await readAll()).toEqual(range(98, 83));
});

test('the slices read ahead do not push each other out of a full cache', async () => {
  // Half of this budget, 1000 bytes, holds five slices of 200: five are read ahead instead of 16,
  // and still three behind.
  vi.spyOn(pixelCache, 'budget', 'get').mockReturnValue(10 * SLICE_BYTES);
  const show = viewportOf(100);
  show(10);
  await readAll();
  show(20);
  expect(await readAll()).toEqual([21, 22, 23, 24, 25, 19, 18, 17]);
});
