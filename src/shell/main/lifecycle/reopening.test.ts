/*
 * Plays a restart in two halves: the first program stores its open studies and hands over a
 * command line, the second is started with that line on the same root and opens them again. The
 * root is what joins them, as reopen.json lies there.
 */
import { expect, test } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';
import { reopenStudies } from './reopening.ts';

/** Switches the language and gives the command line of the next start. */
async function restartedWith(root: string, ...windows: { studies: string[]; analysis?: boolean }[]): Promise<string[]> {
  const { api, platform, program } = openProgramRig({ root, args: ['--flag', '/first/folder'] });
  for (const { studies, analysis } of windows)
    await openFakePage(program.windows.createViewer({ analysis }) as FakeWindow).api.viewer.report(studies);
  // Once the program was entered, its files are open.
  Object.assign(program.state, windows.length ? { locked: false, awaited: [] } : { locked: true });
  // Choosing a language restarts the program; the arguments of that restart are the result.
  await api.lang('en');
  return platform.calls.find(([name]) => name === 'restart')![1] as string[];
}

test('studies that were open come back in windows of their own after another language was chosen', async () => {
  const root = testFolder();
  const program = { studies: ['1.2', '1.1'], analysis: true };
  const args = await restartedWith(root, { studies: ['1.2', '1.1'] }, program, { studies: ['1.3'] });
  // '/first/folder' is gone: only options are taken from the old command line, and no path is
  // awaited any more.
  expect(args).toEqual(['--flag', '--reopen']);

  const next = openProgramRig({ root, args });
  // A study without files drops out, and its window still opens with the rest.
  next.program.studies.filesOf = async (uid) => (uid === '1.1' ? [] : [`/${uid}`]);
  const opened: unknown[] = [];
  next.program.viewerOpening.open = (paths, options) => {
    opened.push([paths, options?.focusStudy, options?.newWindow]);
    return null;
  };
  await reopenStudies(next.program);
  // Two windows for three viewers, as the one for analysis is not stored. The first reuses a
  // window, each later one gets its own.
  expect(opened).toEqual([
    [['/1.2'], '1.2', false],
    [['/1.3'], '1.3', true],
  ]);
  // A later start begins anew.
  await reopenStudies(next.program);
  // The option is still among the arguments, but the first call removed the file.
  expect(opened).toHaveLength(2);
});

test('a folder given at the first start is still to be opened after the language was chosen', async () => {
  // Still locked, the program has not opened the folder, so it is handed on from the awaited
  // paths.
  expect(await restartedWith(testFolder())).toEqual(['--flag', '/first/folder', '--reopen']);
});
