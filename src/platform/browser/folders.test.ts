/*
 * Checks that OSTV_HOME wins over the folders that the system names, whether or not the program is
 * installed.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { findFolders } from './folders.ts';

test.each([true, false])('a test run has every folder of the user in its own home; installed: %s', (installed) => {
  vi.stubEnv('OSTV_HOME', '/test');
  onTestFinished(() => void vi.unstubAllEnvs());
  // As on Windows, where the registry names them.
  const real = { appData: () => '/real/AppData', findFolder: () => '/real/OneDrive/Documents' };
  const { userData, appData, documents, desktop, downloads } = findFolders(real, installed);
  // The closing separator keeps a folder such as /test2 from passing, and join writes it as the
  // system does.
  for (const folder of [userData, appData, documents, desktop, downloads])
    expect(folder.startsWith(join('/test', '/'))).toBe(true);
});
