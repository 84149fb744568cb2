import { open, readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Enough to meet the first image of any usual disc, and only a moment's work on a large drive. */
const MOST_ENTRIES = 300;
const DEEPEST_FOLDER = 4;

/** Looks at the first entries of a volume for a DICOMDIR or a DICOM file. */
export async function holdsDicom(root: string): Promise<boolean> {
  const folders = [{ path: root, depth: 0 }];
  let budget = MOST_ENTRIES;
  for (const { path, depth } of folders) {
    const entries = await readdir(path, { withFileTypes: true }).catch(() => []);
    if (depth === 0 && entries.some((entry) => entry.isFile() && /^dicomdir$/i.test(entry.name))) return true;
    for (const entry of entries) {
      if (budget === 0) return false;
      budget -= 1;
      if (/^[.$]/.test(entry.name)) continue;
      const inside = join(path, entry.name);
      if (entry.isDirectory() && depth < DEEPEST_FOLDER) folders.push({ path: inside, depth: depth + 1 });
      else if (entry.isFile() && (await hasDicomMark(inside))) return true;
    }
  }
  return false;
}

async function hasDicomMark(path: string): Promise<boolean> {
  const file = await open(path).catch(() => null);
  if (!file) return false;
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 128);
    return bytesRead === 4 && buffer.toString('latin1') === 'DICM';
  } catch {
    return false;
  } finally {
    await file.close();
  }
}
