/** What a model pack holds and how its helper is started. */
import { join } from 'node:path';
import type { HelperCommand } from './modelHelper.ts';

export const HELPER_SCRIPT = 'helper.js';

/** Names the system and the processor in the file name of a pack. */
export function platformWord(system: string, architecture: string = process.arch): string {
  if (system === 'win32') return 'win-x64';
  return `${system === 'darwin' ? 'darwin' : 'linux'}-${architecture === 'x64' ? 'x64' : 'arm64'}`;
}

export const runtimeName = (system: string): string => (system === 'win32' ? 'node.exe' : 'node');

export const packCommand = (system: string, folder: string): HelperCommand => ({
  executable: join(folder, runtimeName(system)),
  script: join(folder, HELPER_SCRIPT),
  folder,
});
