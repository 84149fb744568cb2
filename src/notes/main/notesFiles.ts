import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { uidName } from '../../dicom/uids.ts';
import type { NotesFile } from '../../records/notes.ts';
import { readRecord, setAside, writeWhole } from '../../shell/main/wholeFile.ts';
import { isEmpty, type Untested } from './mergeNotes.ts';

/** A study whose notes grew longer than this would open slowly for ever. */
const LONGEST = 20_000_000;

/** The notes on disk: one file for each study that has any. It outlives the study's place in the database. */
export function openNotesFiles(folder: string) {
  const fileOf = (studyUid: string) => join(folder, `${uidName(studyUid)}.json`);
  return {
    fileOf,

    /** Null when there are none, or none that can be understood. */
    load: async (studyUid: string): Promise<Untested | null> =>
      (await readRecord(fileOf(studyUid)).catch(() => null)) ?? null,

    /** What a save builds upon. Only a missing file counts as no notes; a damaged one is kept beside the new one. */
    async takeForChange(studyUid: string): Promise<Untested> {
      const file = fileOf(studyUid);
      const stored = await readRecord(file);
      if (stored === null) await setAside(file);
      return stored ?? {};
    },

    /** False when the notes are too long. */
    async write(studyUid: string, notes: NotesFile): Promise<boolean> {
      const text = JSON.stringify(notes);
      if (text.length > LONGEST) return false;
      if (isEmpty(notes)) await rm(fileOf(studyUid), { force: true });
      else {
        await mkdir(folder, { recursive: true });
        await writeWhole(fileOf(studyUid), text);
      }
      return true;
    },
  };
}
