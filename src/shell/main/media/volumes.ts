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

/**
 * D: to Z:, since A: and B: are floppy drives and C: holds the system. One after another: a server that is away keeps its
 * drive waiting for long, and several of them would hold up all work with files.
 */
async function reachableDrives(): Promise<string[]> {
  const reachable: string[] = [];
  for (const letter of 'DEFGHIJKLMNOPQRSTUVWXYZ') {
    const root = `${letter}:\\`;
    const found = await access(root).then(
      () => true,
      () => false,
    );
    if (found) reachable.push(root);
  }
  return reachable;
}

export function volumeName(system: string, root: string): string {
  return system === 'win32' ? root.slice(0, 2) : basename(root);
}
