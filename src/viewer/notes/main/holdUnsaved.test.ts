/*
 * Checks how windows with unsaved notes close and how the program quits, on a fake platform.
 * `openSaving` plays the page: it answers the pulse '0', leaves the flush open until `saved` is
 * called, and takes answers to other questions from a queue.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';

/** A viewer with unsaved work, whose saving ends when the test says so. */
async function openSaving() {
  const { program } = openProgramRig();
  const viewer = program.windows.createViewer() as FakeWindow;
  let saved = (_done: boolean) => {};
  // The executor runs at once, so `saved` is already the real resolver when it is returned.
  const saving = new Promise<boolean>((resolve) => {
    saved = resolve;
  });
  const questions: boolean[] = [];
  const page = { hangs: false };
  viewer.onEvaluate = (expression) => {
    if (expression === '0') return page.hangs ? new Promise(() => {}) : 0;
    return expression.includes('flush') ? saving : questions.shift();
  };
  const { api } = openFakePage(viewer);
  api.notes.unsaved(true);
  await api.notes.load('1.2.3');
  return { program, viewer, page, saved, questions };
}

test('a page that is alive saves for as long as it needs, and one that hangs is given up', async () => {
  const [slow, hung] = [await openSaving(), await openSaving()];
  hung.page.hangs = true;
  // The pulse beats every 5 seconds. After 20 seconds the hung page has missed 4 beats; with 6
  // missed it is given up on the beat at 35 seconds. The slow page answers each beat.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  for (const { viewer } of [slow, hung]) viewer.close();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(hung.viewer.destroyed).toBe(false);
  await vi.advanceTimersByTimeAsync(60_000);
  expect([slow.viewer.destroyed, hung.viewer.destroyed]).toEqual([false, true]);
  slow.saved(true);
  await vi.waitUntil(() => slow.viewer.destroyed);
});

test('quitting saves first, and asks about what could not be saved', async () => {
  const { program, viewer, saved, questions } = await openSaving();
  // One answer for each `mayQuit`: the first refuses, the second agrees.
  questions.push(false, true);
  const first = program.notes.mayQuit();
  saved(false);
  expect([await first, viewer.visible]).toEqual([false, true]);
  expect(await program.notes.mayQuit()).toBe(true);
  expect(viewer.destroyed).toBe(false);
});
