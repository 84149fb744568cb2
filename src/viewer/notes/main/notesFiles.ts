import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { NotesFile } from '../../../base/records/notes.ts';
import { uidName } from '../../../dicom/file/uids.ts';
import { readRecord, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { isEmpty, type Untested } from '../mergeNotes.ts';

/** A study whose notes grew longer than this would open slowly for ever. */
const LONGEST = 20_000_000;

/** The notes on disk: one file for each study that has any. It outlives the study's place in the database. */
export function openNotesFiles(userData: string) {
  const folder = join(userData, 'annotations');
  /** Takes the notes that their own folder refused, until it takes them again. */
  const refuge = join(userData, 'annotations-unsaved');
  const fileIn = (place: string, studyUid: string) => join(place, `${uidName(studyUid)}.json`);
  /** The newer first. */
  const filesOf = (studyUid: string) => [fileIn(refuge, studyUid), fileIn(folder, studyUid)];

  async function put(place: string, studyUid: string, text: string): Promise<void> {
    await mkdir(place, { recursive: true });
    await writeWhole(fileIn(place, studyUid), text);
  }

  return {
    filesOf,

    /** Null when there are none. A damaged file is kept beside the next one; fails when one can't be read. */
    async load(studyUid: string): Promise<Untested | { setAside: true } | null> {
      let damaged = false;
      for (const file of filesOf(studyUid)) {
        const stored = await readRecord(file);
        if (stored) return stored;
        if (stored === undefined) continue;
        await setAside(file);
        damaged = true;
      }
      return damaged ? { setAside: true } : null;
    },

    /** Leaves a damaged file to `load`, whose caller tells the doctor. */
    async read(studyUid: string): Promise<Untested | undefined> {
      for (const file of filesOf(studyUid)) {
        const stored = await readRecord(file);
        if (stored) return stored;
      }
      return undefined;
    },

    /** False when the notes are too long. Fails when their folder refuses them, even if they found another place. */
    async write(studyUid: string, notes: NotesFile): Promise<boolean> {
      const text = JSON.stringify(notes);
      if (text.length > LONGEST) return false;
      try {
        if (isEmpty(notes)) await rm(fileIn(folder, studyUid), { force: true });
        else await put(folder, studyUid, text);
      } catch (error) {
        await put(refuge, studyUid, text).catch(() => {});
        throw error;
      }
      await rm(fileIn(refuge, studyUid), { force: true });
      return true;
    },
  };
}
