/*
 * Drives Windows with a pretend browser that accepts commands and reports only what a test emits.
 * Windows subscribes to its target events and waits for its ended promise, so a test plays a new
 * page through told and the browser's end through end or dismiss. The outcome is read from the
 * mocks for starting, passing on links and reporting failures.
 */
import { EventEmitter } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Browser } from './browserProcess.ts';
import type { Surroundings } from './shellWindow.ts';
import { type Start, Windows } from './windows.ts';

/** Takes orders, but tells of no page by itself. */
function silentBrowser() {
  const end = new EventEmitter();
  const told = new EventEmitter();
  const browser = {
    connection: {
      browser: { on: told.on.bind(told), send: vi.fn(async (_command: string, _options?: object) => ({})) },
      session: () => ({ send: async () => ({}) }),
    },
    told,
    program: '/usr/bin/msedge',
    openForDoctor: vi.fn(),
    process: { exitCode: null as number | null },
    ended: new Promise((resolve) => end.once('end', resolve)),
    dismissed: false,
    end: () => end.emit('end'),
    // Unlike end, this leaves the mark by which Windows starts another browser instead of
    // reporting a crash.
    dismiss() {
      browser.dismissed = true;
      end.emit('end');
    },
  };
  return browser;
}

type Silent = ReturnType<typeof silentBrowser>;
const startOf = (browser: Silent): Start => ({
  browser: browser as unknown as Browser,
  furnished: Promise.resolve(),
});

test('a browser whose first page never shows up makes room for another one', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const start = vi.fn(async () => startOf(silentBrowser()));
  const crashed = vi.fn();
  const windows = new Windows({ crashed } as unknown as Surroundings, start);
  windows.startEarly();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(start).toHaveBeenCalledTimes(1);

  // The minute before did not count, because only enter sets the 15 s limit. Its promise stays
  // open while no page is adopted, so awaiting it would hang the test.
  void windows.enter(1);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(start).toHaveBeenCalledTimes(2);
  expect(crashed).not.toHaveBeenCalled();
});

test.each([
  ['https://clinic.example/a?b=1', true, true],
  ['https://clinic.example/a?b=1', false, false],
  ['chrome://whats-new/', true, false],
])('%s, which the system brought here, goes on to the doctor’s own windows: %s', async (url, receivesLinks, passed) => {
  const browser = silentBrowser();
  const windows = new Windows({ receivesLinks } as unknown as Surroundings, async () => startOf(browser));
  windows.startEarly();
  // Lets the start finish, since told has no listeners before that and the event would be lost.
  await windows.devtools();
  // None of these addresses is an entrance, so the page is closed in each case, whether or not its
  // link was passed on.
  browser.told.emit('Target.attachedToTarget', { sessionId: 's', targetInfo: { targetId: 't', url } });
  expect(browser.openForDoctor.mock.calls).toEqual(passed ? [[url]] : []);
  expect(browser.connection.browser.send).toHaveBeenCalledWith('Target.closeTarget', { targetId: 't' });
});

test('a browser that ends before it has shown a page is told by its name, also when it reports no failure', async () => {
  const browser = silentBrowser();
  const endedAtOnce = vi.fn();
  const crashed = vi.fn();
  const windows = new Windows({ crashed, endedAtOnce } as unknown as Surroundings, async () => startOf(browser));
  windows.startEarly();
  await windows.devtools();
  // Has to be 0 before the end is handled: null counts as a crash, as for a killed browser. No
  // page was attached, so endedAtOnce is still called.
  browser.process.exitCode = 0;
  browser.end();
  await vi.waitFor(() => expect(endedAtOnce.mock.calls).toEqual([['/usr/bin/msedge']]));
  expect(crashed).not.toHaveBeenCalled();
});
