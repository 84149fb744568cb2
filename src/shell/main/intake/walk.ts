import { lstat, readdir } from 'node:fs/promises';
import { join, sep } from 'node:path';

/** What the system itself keeps on each drive, deleted files among it: no doctor means to open that. */
const OF_THE_SYSTEM = ['$RECYCLE.BIN', 'System Volume Information', 'lost+found'];

/**
 * Every visible regular file below a folder. Links are not followed. A folder that can't be read counts as empty, and
 * `closed` gets its path, which ends with a separator.
 */
export async function walk(folder: string, closed: string[] = []): Promise<string[]> {
  const files: string[] = [];
  const collect = async (place: string) => {
    const entries = await readdir(place, { withFileTypes: true }).catch(() => {
      closed.push(place + sep);
      return [];
    });
    for (const entry of entries) {
      if (entry.name.startsWith('.') || OF_THE_SYSTEM.includes(entry.name)) continue;
      const path = join(place, entry.name);
      // Windows lists files that a cloud or a server keeps as links, too.
      const found = entry.isSymbolicLink() ? await lstat(path).catch(() => entry) : entry;
      if (found.isDirectory()) await collect(path);
      else if (found.isFile()) files.push(path);
    }
  };
  await collect(folder);
  return files;
}
