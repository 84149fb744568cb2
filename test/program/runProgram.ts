import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, vi } from 'vitest';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { homeIn } from '../home.ts';
import { testFolder } from '../programRig.ts';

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
