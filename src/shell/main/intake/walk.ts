import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Windows' deleted files on each drive: no doctor means to open them. */
const RECYCLE_BIN = '$RECYCLE.BIN';

/** Every visible regular file below a folder. Links are not followed; a folder that can't be read counts as empty. */
export async function walk(folder: string): Promise<string[]> {
  const files: string[] = [];
  const collect = async (place: string) => {
    const entries = await readdir(place, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (entry.name.startsWith('.') || entry.name === RECYCLE_BIN) continue;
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
