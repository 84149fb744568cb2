/*
 * Plays a page that stops answering on a fake platform: a window emits 'unresponsive', a prepared
 * answer stands for the pressed button, and the tests look at which windows are left.
 */
import { expect, test } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';
import { watchHungPages } from './hungPages.ts';

const [WAIT, CLOSE] = [0, 1];
const answered = () => new Promise((resolve) => setImmediate(resolve));

function openRig() {
  const { program, platform, database: earlier } = openProgramRig();
  // Must come before createDatabase: the watcher attaches to a window only when 'windowCreated'
  // reports it.
  watchHungPages(program);
  const database = program.windows.createDatabase() as FakeWindow;
  earlier.destroy();
  return { program, platform, database };
}

test('the doctor decides whether a window that does not answer is closed', async () => {
  const { program, platform, database } = openRig();
  const viewer = program.windows.createViewer() as FakeWindow;
  // A window that is not visible is never asked about.
  viewer.show();
  const hang = async (window: FakeWindow, answer: number) => {
    platform.answers.message = [answer];
    window.emit('unresponsive');
    await answered();
    // A length of 0 means that the question was asked and took the prepared answer.
    return [platform.answers.message.length, window.destroyed];
  };
  expect(await hang(viewer, WAIT)).toEqual([0, false]);
  expect(await hang(viewer, CLOSE)).toEqual([0, true]);
  // The list of studies is the program's last window: it comes back with a new page.
  expect(await hang(database, CLOSE)).toEqual([0, true]);
  expect(platform.windows().map(({ role, visible }) => [role, visible])).toEqual([['database', true]]);
});

test('the question goes when the page answers by itself', async () => {
  const { platform, database } = openRig();
  let gone = false;
  platform.dialogs.message = (_parent, _box, signal) =>
    new Promise((resolve) =>
      signal!.addEventListener('abort', () => {
        gone = true;
        // Answers with the closing button on purpose: the aborted signal must outweigh it, so the
        // window stays.
        resolve(CLOSE);
      }),
    );
  database.emit('unresponsive');
  database.emit('responsive');
  await answered();
  expect([gone, database.destroyed]).toEqual([true, false]);
});
