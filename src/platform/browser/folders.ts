import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { PlatformPaths } from '../types.ts';
import type { SystemTools, UserFolder } from './systems/tools.ts';

/** Where things lie on this computer. Folders that a user can move are looked up when first asked for. */
export function findFolders(tools: Pick<SystemTools, 'appData' | 'findFolder'>, installed: boolean): PlatformPaths {
  // Tests move all folders of the user: on Windows no variable of the system's own does that.
  const home = process.env.OSTV_HOME;
  const appData = home ? join(home, 'settings') : tools.appData();
  const own = installed ? undefined : process.env.OSTV_USERDATA;
  const known = new Map<UserFolder, string>();
  const find = (folder: UserFolder): string => {
    const path = known.get(folder) ?? (home ? join(home, folder) : userFolder(tools, folder));
    known.set(folder, path);
    return path;
  };
  return {
    userData: own ? resolve(own) : join(appData, 'Quillora'),
    appData,
    get documents() {
      return find('Documents');
    },
    get desktop() {
      return find('Desktop');
    },
    get downloads() {
      return find('Downloads');
    },
    temp: tmpdir(),
    resources: builtFolder(),
  };
}

function userFolder(tools: Pick<SystemTools, 'findFolder'>, folder: UserFolder): string {
  const usual = join(homedir(), folder);
  try {
    return tools.findFolder(folder) ?? usual;
  } catch {
    // Without settings of their own, or on a computer that keeps them from its users, they lie where they always do.
    return usual;
  }
}

/** The built program runs from dist/main; tests run this file where it stands. */
function builtFolder(): string {
  const here = dirname(fileURLToPath(import.meta.url));
  return basename(here) === 'main' ? dirname(here) : resolve(here, '../../../dist');
}
