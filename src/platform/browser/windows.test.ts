import { EventEmitter } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Browser } from './browserProcess.ts';
import type { Surroundings } from './shellWindow.ts';
import { type Start, Windows } from './windows.ts';

/** Takes orders, but never tells of a page. */
function silentBrowser(): Browser {
  const end = new EventEmitter();
  const browser = {
    connection: { browser: { on() {}, send: async () => ({}) } },
    process: { exitCode: null },
    ended: new Promise((resolve) => end.once('end', resolve)),
    dismissed: false,
    dismiss() {
      browser.dismissed = true;
      end.emit('end');
    },
  };
  return browser as unknown as Browser;
}

test('a browser whose first page never shows up makes room for another one', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const start = vi.fn(async (): Promise<Start> => ({ browser: silentBrowser(), furnished: Promise.resolve() }));
  const crashed = vi.fn();
  const windows = new Windows({ crashed } as unknown as Surroundings, start);
  windows.startEarly();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(start).toHaveBeenCalledTimes(1);

  void windows.enter(1);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(start).toHaveBeenCalledTimes(2);
  expect(crashed).not.toHaveBeenCalled();
});
