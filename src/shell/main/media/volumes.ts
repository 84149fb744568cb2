import { access, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

/** The roots of the volumes that are there now. */
export async function listVolumes(system: string): Promise<string[]> {
  if (system === 'win32') return reachableDrives();
  const folders =
    system === 'darwin' ? ['/Volumes'] : ['/media', '/run/media'].map((place) => join(place, process.env.USER ?? ''));
  return (await Promise.all(folders.map(visibleEntries))).flat();
}

async function visibleEntries(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => []);
  return names.filter((name) => !name.startsWith('.')).map((name) => join(folder, name));
}

/** D: to Z:, since A: and B: are floppy drives and C: holds the system. */
async function reachableDrives(): Promise<string[]> {
  const roots = Array.from('DEFGHIJKLMNOPQRSTUVWXYZ', (letter) => `${letter}:\\`);
  const tries = await Promise.allSettled(roots.map((root) => access(root)));
  return roots.filter((_root, i) => tries[i]!.status === 'fulfilled');
}

export function volumeName(system: string, root: string): string {
  return system === 'win32' ? root.slice(0, 2) : basename(root);
}
