/*
 * Tries WindowPlace against a pretend browser: one send function that reads and changes a single
 * bounds object. Each test brings its own send, asks for places and lets fake time pass, so that
 * the queued orders run and the look 300 ms after them settles. Then it compares where the window
 * stands with what the place holds.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Devtools } from './devtools.ts';
import { WindowPlace } from './windowPlace.ts';

type Bounds = { left: number; top: number; width: number; height: number; windowState: string };

function openPlace(send: (command: string, options: { bounds?: Partial<Bounds> }) => Promise<{ bounds: Bounds }>) {
  const onError = vi.fn();
  const place = new WindowPlace({
    visible: true,
    size: { width: 900, height: 800 },
    window: Promise.resolve({ browser: { send } as unknown as Devtools, windowId: 1 }),
    fillsDisplay: () => false,
    onFullScreen() {},
    onBroughtBack() {},
    onError,
  });
  return { place, onError };
}

test('a window that was moved while it filled the screen goes there when it leaves the full screen', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // The desktop brings it back to where it stood before, on a screen that is gone.
  let stands = { left: 2000, top: 100, width: 900, height: 800, windowState: 'normal' };
  const before = { ...stands };
  const { place, onError } = openPlace(async (command, { bounds = {} }) => {
    if (command === 'Browser.setWindowBounds') {
      // An order without a state is refused in full screen; if #place sent one here, it would end
      // in onError.
      if (stands.windowState === 'fullscreen' && !bounds.windowState) throw new Error('restore it first');
      if (bounds.windowState === 'fullscreen') stands = { ...stands, left: 0, top: 0, width: 1280, height: 800 };
      else if (stands.windowState === 'fullscreen') stands = before;
      stands = { ...stands, ...bounds };
    }
    return { bounds: stands };
  });
  place.setFullScreen(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(place.fullScreen).toBe(true);
  // Nothing is sent yet, as the window is found in full screen. On leaving it stands at 2000, 100
  // again, and the next settled look sends 10, 20.
  place.setBounds({ x: 10, y: 20, width: 900, height: 700 });
  await vi.advanceTimersByTimeAsync(1000);
  place.setFullScreen(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(stands).toEqual({ left: 10, top: 20, width: 900, height: 700, windowState: 'normal' });
  expect(place.bounds).toEqual({ x: 10, y: 20, width: 900, height: 700 });
  expect(onError).not.toHaveBeenCalled();
});

test('a place that a busy browser has not come to yet is not given up for the one before', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let stands = { left: 0, top: 0, width: 900, height: 800, windowState: 'normal' };
  const { place } = openPlace(async (_command, { bounds = {} }) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    stands = { ...stands, ...bounds };
    return { bounds: stands };
  });
  // At 1200 ms the order for 10 is past its check and runs until 2000, with 20 queued behind it.
  // The look sent at 1500 answers 10 at 2500; if that settled, normalBounds would be 10 when the
  // second order reads it at 3000.
  for (const x of [10, 20]) {
    place.setBounds({ x, y: 30, width: 900, height: 700 });
    await vi.advanceTimersByTimeAsync(1200);
  }
  await vi.advanceTimersByTimeAsync(10_000);
  expect([stands.left, place.bounds]).toEqual([20, { x: 20, y: 30, width: 900, height: 700 }]);
});
