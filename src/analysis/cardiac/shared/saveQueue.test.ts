/*
 * Drives the save queue with fake time and a fake disk that can be full. One state object is
 * changed in place between requests, so the numbers written show at what moment the queue read it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSaveQueue } from './saveQueue.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openQueue() {
  const disk = { full: false, written: [] as number[], unsaved: false };
  const persist = async ({ strokes }: { strokes: number }) => !disk.full && disk.written.push(strokes) > 0;
  const queue = createSaveQueue(persist, (unsaved) => {
    disk.unsaved = unsaved;
  });
  return { disk, queue, state: { strokes: 0 } };
}

test('quick edits end in one write of the last state, and edits without a pause are written every two seconds', async () => {
  const { disk, queue, state } = openQueue();
  for (const strokes of [1, 2, 3]) {
    queue.later(Object.assign(state, { strokes }));
    await vi.advanceTimersByTimeAsync(300);
  }
  // The last edit was at 600 ms and it is now 900 ms, so 900 more complete the 1200 ms of quiet.
  expect(disk).toMatchObject({ written: [], unsaved: true });
  await vi.advanceTimersByTimeAsync(900);
  expect(disk).toMatchObject({ written: [3], unsaved: false });

  for (let strokes = 4; strokes < 64; strokes++) {
    queue.later(Object.assign(state, { strokes }));
    await vi.advanceTimersByTimeAsync(100);
  }
  // Twenty edits 100 ms apart fill two seconds: 4 to 23, 24 to 43, 44 to 63.
  expect(disk.written).toEqual([3, 23, 43, 63]);
});

test.each([
  [true, [0]],
  [false, []],
])('after a failed write with retry %s the next flush writes %j', async (retry, written) => {
  const { disk, queue, state } = openQueue();
  disk.full = true;
  // Without retry the failed request is forgotten, so the flush below succeeds with nothing to
  // write.
  expect(await queue.now(state, retry)).toBe(false);
  expect(disk.unsaved).toBe(retry);
  disk.full = false;
  expect(await queue.flush()).toBe(true);
  expect(disk).toMatchObject({ written, unsaved: false });
});

test('an edit during a write is written after it', async () => {
  const { disk, queue, state } = openQueue();
  // `now` reaches the disk before it returns, so 0 is written ahead of the edit; its flush then
  // loops and takes the edit along without the timer.
  const first = queue.now(state);
  queue.later(Object.assign(state, { strokes: 1 }));
  await first;
  expect(disk).toMatchObject({ written: [0, 1], unsaved: false });
});
