/*
 * Closes the last window before and after its page became ready, and counts the messages: one in
 * the first case, none in the second.
 */
import { expect, test } from 'vitest';
import type { FakeWindow } from '../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../test/programRig.ts';
import { watchFailedStart } from './failedStart.ts';

test.each([
  ['never showed a page', false, 1],
  ['was in use', true, 0],
])('says that the program does not open when its only window closes that %s', (_which, loads, told) => {
  const { program, platform, database: earlier } = openProgramRig({ loadsByItself: false });
  watchFailedStart(program);
  const database = program.windows.createDatabase() as FakeWindow;
  // Goes only once another window stands, so that closing it does not leave the program without
  // windows.
  earlier.destroy();
  if (loads) database.finishLoading();
  database.destroy();
  expect(platform.calls.filter(([name]) => name === 'message')).toHaveLength(told);
});
