import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { testFolder } from '../programRig.ts';

/** Starts the real program with a home folder of its own, inside the test's process, and quits it at the end. */
export async function runProgram(args: string[] = []): Promise<{ program: Program; home: string }> {
  const home = testFolder();
  mkdirSync(join(home, 'Documents'));
  const environment = { HOME: home, QUILLORA_DEV: '1', OSTV_HEADLESS: '1', OSTV_USERDATA: join(home, 'settings') };
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  const argv = vi.spyOn(process, 'argv', 'get').mockReturnValue(['node', 'main.js', ...args]);
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  const program = createProgram(openPlatform());
  onTestFinished(async () => {
    program.platform.quit();
    await vi.waitFor(() => exit.mock.calls.length > 0 || Promise.reject(new Error('still running')), 15_000);
    argv.mockRestore();
    exit.mockRestore();
    vi.unstubAllEnvs();
  });
  await startUp(program);
  return { program, home };
}
