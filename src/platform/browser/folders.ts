import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PlatformPaths } from '../types.ts';

type KnownFolder = 'documents' | 'desktop' | 'downloads';

const ENGLISH: Record<KnownFolder, string> = { documents: 'Documents', desktop: 'Desktop', downloads: 'Downloads' };
const LINUX: Record<KnownFolder, string> = { documents: 'DOCUMENTS', desktop: 'DESKTOP', downloads: 'DOWNLOAD' };
const WINDOWS: Record<KnownFolder, string> = {
  documents: 'Personal',
  desktop: 'Desktop',
  downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
};

/** Where things lie on this computer. Folders that a user can move are looked up when first asked for. */
export function findFolders(system: string, installed: boolean): PlatformPaths {
  const appData = appDataFolder(system);
  const own = installed ? undefined : process.env.OSTV_USERDATA;
  const known = new Map<KnownFolder, string>();
  const find = (folder: KnownFolder): string => {
    if (!known.has(folder)) known.set(folder, knownFolder(system, folder) ?? join(homedir(), ENGLISH[folder]));
    return known.get(folder)!;
  };
  return {
    userData: own ? resolve(own) : join(appData, 'Quillora'),
    appData,
    get documents() {
      return find('documents');
    },
    get desktop() {
      return find('desktop');
    },
    get downloads() {
      return find('downloads');
    },
    temp: tmpdir(),
    resources: builtFolder(),
  };
}

function appDataFolder(system: string): string {
  if (system === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData/Roaming');
  if (system === 'darwin') return join(homedir(), 'Library/Application Support');
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
}

/** The built program runs from dist/main; tests run this file where it stands. */
function builtFolder(): string {
  const here = dirname(fileURLToPath(import.meta.url));
  return basename(here) === 'main' ? dirname(here) : resolve(here, '../../../dist');
}

function knownFolder(system: string, folder: KnownFolder): string | null {
  try {
    if (system === 'win32') return windowsFolder(WINDOWS[folder]);
    if (system === 'darwin') return null;
    const settings = readFileSync(join(appDataFolder(system), 'user-dirs.dirs'), 'utf8');
    const path = new RegExp(`^XDG_${LINUX[folder]}_DIR="(.+)"`, 'm').exec(settings)?.[1];
    return path?.replace(/^\$HOME/, homedir()) ?? null;
  } catch {
    // No settings of their own: the folders have their usual names.
    return null;
  }
}

function windowsFolder(name: string): string | null {
  const key = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`;
  const answer = execFileSync('reg', ['query', key, '/v', name], { encoding: 'utf8', windowsHide: true });
  const path = /REG_(?:EXPAND_)?SZ\s+(.+?)\s*$/m.exec(answer)?.[1];
  return path?.replace(/%([^%]+)%/g, (whole, variable) => process.env[variable] ?? whole) ?? null;
}
