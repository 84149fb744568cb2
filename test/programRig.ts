/** The whole main process on a desktop in memory, with real files in a folder of its own. */
import { mkdirSync, mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createProgram } from '../src/main/createProgram.ts';
import { cleanUp } from './cleanUp.ts';
import { openFakePage } from './fakePage.ts';
import { FakePlatform, type FakePlatformOptions, type FakeWindow } from './fakePlatform.ts';

/** A folder that goes when the test ends. */
export function testFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-test-'));
  // A browser that was just told to end may still write its profile.
  cleanUp(() => rm(folder, { recursive: true, force: true, maxRetries: 20 }));
  return folder;
}

/** The program after the start window let it in: its database window is open and its page asks through `api`. */
export function openProgramRig(options: FakePlatformOptions = {}) {
  const root = options.root ?? testFolder();
  const platform = new FakePlatform({ ...options, root });
  const { appData, ...folders } = platform.paths;
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true });
  const program = createProgram(platform);
  program.state.locked = false;
  const database = program.windows.createDatabase() as FakeWindow;
  const { api } = openFakePage(database);
  return { root, platform, program, database, api };
}
