import { join } from 'node:path';
import * as v from 'valibot';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';

const Stored = v.fallback(v.object({ folders: v.array(v.string()) }), { folders: [] });

/**
 * The study folders with images that the index has not counted yet, kept on disk. At its start the program looks only
 * for folders that it doesn't know, so a study that grew just before a crash would keep its old count.
 */
export function openUnindexed(userData: string) {
  const file = join(userData, 'receiving.json');
  /** A folder stands here once for each of its batches. */
  const folders: string[] = [];
  const save = () => writeWhole(file, JSON.stringify({ folders }));
  return {
    has: (folder: string) => folders.includes(folder),
    /** What the last run left; these stay listed until they are removed. */
    async load(): Promise<string[]> {
      const left = v.parse(Stored, await readRecord(file)).folders;
      folders.push(...left);
      return left;
    },
    add(folder: string): Promise<void> {
      folders.push(folder);
      return save();
    },
    remove(folder: string): Promise<void> {
      folders.splice(folders.indexOf(folder), 1);
      return save();
    },
  };
}
