/*
 * Drives watchBrowser through a fake platform's events and counts the message boxes that follow.
 * The watcher hears only of windows created after it starts, so a test that needs a shown page
 * creates its window afterwards.
 */
import { expect, test } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';
import { watchBrowser } from './browserWatch.ts';

test.each([
  ['never showed a page', false, 1],
  ['was in use', true, 0],
])('says that the program does not open when its only window closes that %s', (_which, loads, told) => {
  const { program, platform, database: earlier } = openProgramRig({ loadsByItself: false });
  watchBrowser(program);
  const database = program.windows.createDatabase() as FakeWindow;
  // Goes only once the second window exists, so that the one under test is the last to close.
  earlier.destroy();
  if (loads) database.finishLoading();
  database.destroy();
  expect(platform.calls.filter(([name]) => name === 'message')).toHaveLength(told);
});

test('after a crash of the browser the list of studies comes back, unless it crashes again at once', () => {
  const { program, platform } = openProgramRig();
  watchBrowser(program);
  // Pages finish loading first, since a crash with nothing shown is ignored.
  const crash = () => {
    for (const window of platform.windows()) window.finishLoading();
    for (const window of platform.windows()) window.destroy();
    platform.emit('crashed');
    return [platform.windows().length, platform.calls.filter(([name]) => name === 'message').length];
  };
  program.windows.createDatabase();
  expect(crash()).toEqual([1, 0]);
  // Far less than 60 seconds after the first crash, so no window returns; the message waits for
  // allClosed.
  expect(crash()).toEqual([0, 0]);
  platform.emit('allClosed');
  expect(platform.calls.filter(([name]) => name === 'message')).toHaveLength(1);
});

test('a browser that ends at once is named', () => {
  const { program, platform, database } = openProgramRig({ loadsByItself: false });
  watchBrowser(program);
  platform.emit('unusable', '/opt/edge/msedge');
  // The browser's name is only remembered until the last window closes, and basename has cut its
  // path to "msedge".
  database.destroy();
  const [, , box] = platform.calls.find(([name]) => name === 'message')!;
  expect((box as { detail: string }).detail).toContain('Браузер msedge');
});
