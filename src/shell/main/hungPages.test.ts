/*
 * Checks what `watchHungPages` does with a window that stops answering. The fake platform's
 * windows emit the events by hand, and its queued answers play the doctor's choice, so each answer
 * must be queued before the event that asks for it.
 */
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../test/programRig.ts';
import { watchHungPages } from './hungPages.ts';

const [WAIT, CLOSE] = [0, 1];
/**
 * Lets promise callbacks that are already waiting run first, so "nothing was closed" is checked
 * after the answer was handled.
 */
const answered = () => new Promise((resolve) => setImmediate(resolve));

test('the doctor decides whether a window that does not answer is closed', async () => {
  const { program, platform, database } = openProgramRig();
  watchHungPages(program);
  const viewer = program.windows.createViewer() as FakeWindow;
  viewer.show();
  const asked = () => platform.calls.filter(([name]) => name === 'message').length;

  platform.answers.message.push(WAIT, CLOSE);
  viewer.emit('unresponsive');
  await answered();
  expect([asked(), viewer.destroyed]).toEqual([1, false]);
  viewer.emit('unresponsive');
  await vi.waitFor(() => expect(viewer.destroyed).toBe(true));

  // The list of studies is the program's last window: it comes back with a new page.
  platform.answers.message.push(CLOSE);
  database.emit('unresponsive');
  await vi.waitFor(() =>
    expect(platform.windows().map(({ role, visible }) => [role, visible])).toEqual([['database', true]]),
  );
  expect(database.destroyed).toBe(true);
});

test('the question goes when the page answers by itself', async () => {
  const { program, platform, database } = openProgramRig();
  watchHungPages(program);
  // This dialog resolves only on abort, and with CLOSE: the window survives only if an answer that
  // comes after the abort is ignored.
  platform.dialogs.message = (_parent, _box, signal) =>
    new Promise((resolve) => signal!.addEventListener('abort', () => resolve(CLOSE)));
  database.emit('unresponsive');
  database.emit('responsive');
  await answered();
  expect(database.destroyed).toBe(false);
});
