import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Every visible regular file below a folder. Links are not followed; a folder that can't be read counts as empty. */
export async function walk(folder: string): Promise<string[]> {
  const files: string[] = [];
  const collect = async (place: string) => {
    const entries = await readdir(place, { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (entry.name.startsWith('.')) continue;
      const path = join(place, entry.name);
      if (entry.isDirectory()) await collect(path);
      else if (entry.isFile()) files.push(path);
    }
  };
  await collect(folder);
  return files;
}
