/*
 * Runs the watch on fake timers against a page whose answers the test gives by hand, and checks
 * the second of every report.
 */
import { expect, test, vi } from 'vitest';
import type { Devtools } from './devtools.ts';
import { watchHeartbeat } from './heartbeat.ts';

test('tells of a page that stopped answering at growing distances, and once when it answers', async () => {
  vi.useFakeTimers();
  let answer = () => {};
  const page = {
    send: () =>
      new Promise<void>((resolve) => {
        answer = resolve;
      }),
  } as unknown as Devtools;
  const told: [seconds: number, answers: boolean][] = [];
  const begun = Date.now();
  const stop = watchHeartbeat(page, (on) => told.push([(Date.now() - begun) / 1000, on]));

  await vi.advanceTimersByTimeAsync(12_000);
  answer();
  // The answer at 12 s cleared one silent beat. The next question goes out at 15 s, and silent
  // beats 3, 6 and 12 fall at 30, 45 and 75 s.
  await vi.advanceTimersByTimeAsync(90_000);
  answer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(told).toEqual([
    [30, false],
    [45, false],
    [75, false],
    [102, true],
  ]);
  stop();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});
