/** Where a downloaded model lies. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform } from '../../platform/types.ts';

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
