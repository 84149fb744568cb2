/*
 * Carries out desktop actions on Linux by starting command-line tools with lists of arguments.
 * Opening and revealing do not wait for the tool to end, while moveToTrash does and rejects when
 * gio fails.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { linuxDialogs } from './linuxDialogs.ts';
import { outputOf, runTool, startTool } from './runTool.ts';
import type { SystemTools, UserFolder } from './tools.ts';

const FILE_MANAGER = 'org.freedesktop.FileManager1';

async function revealFile(path: string): Promise<void> {
  // A URL keeps single quotes as they are, and one would end the quoted string that gdbus parses.
  const file = pathToFileURL(path).href.replaceAll("'", '%27');
  const target = ['--session', '--dest', FILE_MANAGER, '--object-path', `/${FILE_MANAGER.replaceAll('.', '/')}`];
  const call = ['call', ...target, '--method', `${FILE_MANAGER}.ShowItems`, `['${file}']`, "''"];
  // A gdbus that cannot run counts like one that fails: both lead to opening the folder.
  const shown = await runTool('gdbus', call).catch(() => null);
  if (shown?.code !== 0) startTool('xdg-open', [dirname(path)]);
}

const NAMES: Record<UserFolder, string> = { Documents: 'DOCUMENTS', Desktop: 'DESKTOP', Downloads: 'DOWNLOAD' };

const appData = () => process.env.XDG_CONFIG_HOME || join(homedir(), '.config');

export const linux: SystemTools = {
  dialogs: linuxDialogs,
  openAddress: (address) => startTool('xdg-open', [address]),
  openFile: (path, onFailure) => void startTool('xdg-open', [path]).on('close', (code) => code && onFailure()),
  revealFile: (path) => void revealFile(path),
  async moveToTrash(folder) {
    await outputOf('gio', ['trash', '--', folder]);
  },
  appData,
  // Gives null when no line matches, but throws when the settings cannot be read. With the home
  // folder /home/a, XDG_DOWNLOAD_DIR="$HOME/Load" gives /home/a/Load.
  findFolder(folder) {
    const settings = readFileSync(join(appData(), 'user-dirs.dirs'), 'utf8');
    const path = new RegExp(`^XDG_${NAMES[folder]}_DIR="(.+)"`, 'm').exec(settings)?.[1];
    return path?.replace(/^\$HOME/, homedir()) ?? null;
  },
};
