/*
 * Time-dependent rules of the receiver and of C-MOVE waiting, checked on a fake clock that the
 * tests move by hand. The collectors under test hand their results to callbacks that push into an
 * array, so each test compares what was reported, in which order and how often. The listener test
 * reads the state itself, and the C-MOVE test reads the clock to see how long the wait took.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReceivedBatch } from '../../base/records/network.ts';
import { settle } from './pacs/settle.ts';
import { createArrivals } from './receiver/arrivals.ts';
import { createBatches } from './receiver/batches.ts';
import { ListenerState } from './receiver/listenerState.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const IMAGE = {
  studyUid: '1',
  patient: 'A',
  desc: '',
  date: '',
  from: 'MR',
  direct: false,
  pacs: false,
  folder: '/in/1',
};

test('a batch gathers images from every way, and is cut 3 s after the last', () => {
  const cut: ReceivedBatch[] = [];
  const batches = createBatches({ opened() {}, image() {}, batch: (batch) => cut.push(batch) });
  batches.add({ ...IMAGE, file: 'a' });
  vi.advanceTimersByTime(2900);
  batches.add({ ...IMAGE, file: 'b', direct: true, patient: 'B' });
  vi.advanceTimersByTime(2900);
  // By now 5.8 s have passed since 'a' but only 2.9 s since 'b', so each image has to restart the
  // wait.
  expect(cut).toEqual([]);
  vi.advanceTimersByTime(100);
  batches.cutAll();
  expect(cut).toMatchObject([{ files: ['a', 'b'], count: 2, direct: true, patient: 'A' }]);
});

test('the count is told four times a second and last of all; after a silence it starts anew, unless a PACS is asked', () => {
  const told: [number, boolean][] = [];
  const arrivals = createArrivals(({ count, pacs }) => told.push([count, pacs]));
  const arrive = (thenMs: number) => {
    arrivals.count({ ...IMAGE, count: 1 });
    vi.advanceTimersByTime(thenMs);
  };
  // Five images at 0, 100, 200, 300 and 400 ms are told as 1, 4 and 5; after the 40 s of silence
  // the next one is 1 again.
  for (const pause of [100, 100, 100, 100, 40_000]) arrive(pause);
  arrive(40_000);
  // Another 40 s have passed, yet the last count told is 2 and not 1: a transfer keeps the count
  // going.
  arrivals.transfers.set('1', 'retrieve');
  arrive(1000);
  arrivals.transfers.set('1', 'refresh');
  arrive(1000);
  expect(told).toEqual([
    [1, false],
    [4, false],
    [5, false],
    [1, false],
    [2, true],
  ]);
});

test('a passing error goes after a minute; one that follows it and lasts does not', () => {
  const state = new ListenerState(() => {});
  state.listener = { port: 1, close() {} };
  state.setPassingError('link');
  vi.advanceTimersByTime(60_000);
  expect(state.error).toBe('');
  state.setPassingError('link');
  state.setError('disk');
  // Well past the minute that 'link' was given; its end must not clear the 'disk' that replaced
  // it.
  vi.advanceTimersByTime(600_000);
  expect(state.error).toBe('disk');
});

// Columns after the name: arrival seconds, images expected, images counted, seconds waited. With a
// 20 s limit, one image at 10 s and no more ends the wait at 31.
test.each([
  ['as long as images keep coming', [10, 25, 40], 3, 3, 40],
  ['until they have stopped', [10], 3, 1, 31],
  ['10 s for a first image when no number is known', [], 0, 0, 11],
  ['5 s after the last when no number is known', [2], 0, 1, 8],
])('a C-MOVE is waited for %s', async (_, arriveAt: number[], expected, count, seconds) => {
  const start = performance.now();
  // Arrivals are worked out from the clock, so they need no timers of their own.
  const arrived = () => arriveAt.map((second) => start + second * 1000).filter((at) => at <= performance.now());
  const waiting = settle(
    { count: async () => arrived().length, lastArrival: () => arrived().at(-1) ?? 0 },
    expected,
    20_000,
  );
  await vi.runAllTimersAsync();
  expect([await waiting, (performance.now() - start) / 1000]).toEqual([count, seconds]);
});
