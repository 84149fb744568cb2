/** Where a model pack lies and how its helper is started. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform } from '../../../platform/types.ts';
import type { HelperCommand } from './modelHelper.ts';

export const HELPER_SCRIPT = 'helper.js';

/** Names the system and the processor in the file name of a pack. */
export function platformWord(system: string, architecture: string = process.arch): string {
  if (system === 'win32') return 'win-x64';
  return `${system === 'darwin' ? 'darwin' : 'linux'}-${architecture === 'x64' ? 'x64' : 'arm64'}`;
}

export const runtimeName = (system: string): string => (system === 'win32' ? 'node.exe' : 'node');

export interface PackFolder {
  path: string;
  /** A developer's own folder, named by a variable: it is used as it is, and nothing is ever written into it. */
  external: boolean;
}

/** `below` leads from the user-data folder to the pack. The variable counts in a development run only. */
export function packFolder(platform: Platform, variable: string, ...below: string[]): PackFolder {
  const named = platform.installed ? undefined : process.env[variable];
  return named ? { path: named, external: true } : { path: join(platform.paths.userData, ...below), external: false };
}

export const holdsFiles = (folder: string, names: readonly string[]): boolean =>
  names.every((name) => existsSync(join(folder, name)));

export const packCommand = (system: string, folder: string): HelperCommand => ({
  executable: join(folder, runtimeName(system)),
  script: join(folder, HELPER_SCRIPT),
  folder,
});
