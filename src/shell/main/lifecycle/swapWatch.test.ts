/*
 * Runs watchSwap against a real file in a temporary folder while the rig stands in for the
 * platform. The file is removed, then written anew, and the recorded platform calls show when the
 * question and the restart come.
 */
import { mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openProgramRig } from '../../../../test/programRig.ts';
import { watchSwap } from './swapWatch.ts';

test('a program replaced while it runs asks once, also when a window opens, and restarts on demand', async () => {
  // Only the interval is faked: each look awaits a real stat, and settle needs a real setTimeout
  // to give it time.
  vi.useFakeTimers({ toFake: ['setInterval'] });
  const folder = mkdtempSync(join(tmpdir(), 'swap-'));
  onTestFinished(() => {
    vi.useRealTimers();
    rmSync(folder, { recursive: true });
  });
  const file = join(folder, 'main.js');
  writeFileSync(file, '1');
  const { program, platform } = openProgramRig();
  platform.answers.message = [0];
  const questions = () => platform.calls.filter(([name]) => name === 'message').length;
  await watchSwap(program, file);

  const settle = () => new Promise((resolve) => setTimeout(resolve, 50));
  vi.advanceTimersByTime(20_000);
  rmSync(file);
  vi.advanceTimersByTime(20_000);
  await settle();
  // The look at 40 s found no file, which counts as a replacement under way and not as a new
  // version.
  expect(questions()).toBe(0);

  writeFileSync(file, '2');
  // The set time differs from the first one for certain, even if both writes fall into the same
  // moment. It is older, which suffices, since the watch compares for inequality.
  utimesSync(file, 1, 1);
  program.windows.createViewer();
  await vi.waitFor(() => expect(platform.calls.at(-1)?.[0]).toBe('restart'));
  // Two more looks still see the changed time, but the question was already asked.
  vi.advanceTimersByTime(40_000);
  await settle();
  expect(questions()).toBe(1);
});
