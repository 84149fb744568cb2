import { join } from 'node:path';
import * as v from 'valibot';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';

const Texts = v.fallback(v.array(v.string()), []);
const Stored = v.fallback(v.object({ folders: Texts, cutOff: v.fallback(v.record(v.string(), Texts), {}) }), {
  folders: [],
  cutOff: {},
});

/**
 * What the receiver has to remember over a crash. `folders` are the study folders with images that the index has not
 * counted yet: at its start the program looks only for folders that it doesn't know, so a study that grew just before a
 * crash would keep its old count. `cutOff` are the images in whose middle a link broke, by study; an empty one stands for
 * whatever was to come next.
 */
export function openReceivingNotes(userData: string) {
  const file = join(userData, 'receiving.json');
  /** A folder stands here once for each of its batches. */
  const folders: string[] = [];
  const cutOff = new Map<string, string[]>();
  const save = () => writeWhole(file, JSON.stringify({ folders, cutOff: Object.fromEntries(cutOff) }));
  return {
    has: (folder: string) => folders.includes(folder),
    /** What the last run left; these stay listed until they are removed. */
    async load(): Promise<string[]> {
      const left = v.parse(Stored, await readRecord(file));
      folders.push(...left.folders);
      for (const [study, images] of Object.entries(left.cutOff)) cutOff.set(study, images);
      return left.folders;
    },
    add(folder: string): Promise<void> {
      folders.push(folder);
      return save();
    },
    remove(folder: string): Promise<void> {
      folders.splice(folders.indexOf(folder), 1);
      return save();
    },
    isCutOff: (studyUid: string) => cutOff.has(studyUid),
    addCutOff(studyUid: string, sopUid: string): Promise<void> {
      cutOff.set(studyUid, [...new Set([...(cutOff.get(studyUid) ?? []), sopUid])]);
      return save();
    },
    async removeCutOff(studyUid: string, sopUid: string): Promise<void> {
      const images = cutOff.get(studyUid) ?? [];
      const left = images.filter((image) => image && image !== sopUid);
      if (left.length === images.length) return;
      if (left.length) cutOff.set(studyUid, left);
      else cutOff.delete(studyUid);
      await save();
    },
  };
}
