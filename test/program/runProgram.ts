import { mkdirSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import { expect, onTestFinished, vi } from 'vitest';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { homeIn } from '../home.ts';
import { testFolder } from '../programRig.ts';

// The program starts a thread for nearly every processor, but tests share these with each other and with their browsers.
os.availableParallelism = () => 3;
syncBuiltinESMExports();

/** The program's threads end with its process, which here goes on with the next test. */
function endThreadsWithTest(): void {
  const threads: Worker[] = [];
  const hear = (thread: Worker) => threads.push(thread);
  process.on('worker', hear);
  onTestFinished(async () => {
    process.off('worker', hear);
    await Promise.all(threads.map((thread) => thread.terminate()));
  });
}

/**
 * Starts the real program with a home folder of its own, inside the test's process, and quits it at the end.
 * An error that a page throws fails the test.
 */
export async function runProgram(args: string[] = []): Promise<{ program: Program; home: string }> {
  const home = testFolder();
  mkdirSync(join(home, 'Documents'));
  const own = { ...homeIn(home), OSTV_USERDATA: join(home, 'settings') };
  const environment = { ...own, QUILLORA_DEV: '1', OSTV_HEADLESS: '1' };
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  // The port is for `pageOf`, which finds it in the browser's profile. What scrolls smoothly moves away under the mouse.
  const flags = [process.env.QUILLORA_BROWSER_FLAGS, '--remote-debugging-port=0', '--disable-smooth-scrolling'];
  vi.stubEnv('QUILLORA_BROWSER_FLAGS', flags.filter(Boolean).join(' '));
  const argv = vi.spyOn(process, 'argv', 'get').mockReturnValue(['node', 'main.js', ...args]);
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  endThreadsWithTest();
  const program = createProgram(openPlatform());
  const thrown: string[] = [];
  program.platform.on('windowCreated', (window) => {
    window.on('console', ({ text, uncaught }) => uncaught && thrown.push(`${window.role}: ${text}`));
  });
  onTestFinished(async () => {
    const failures = [...thrown];
    program.platform.quit();
    await vi.waitFor(() => exit.mock.calls.length > 0 || Promise.reject(new Error('still running')));
    argv.mockRestore();
    exit.mockRestore();
    vi.unstubAllEnvs();
    expect(failures, 'errors thrown in pages').toEqual([]);
  });
  await startUp(program);
  return { program, home };
}
