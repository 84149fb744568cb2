import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isUid } from '../../../dicom/file/uids.ts';
import type { Program } from '../../../shell/main/program.ts';
import { hasMarks } from '../mergeNotes.ts';

/**
 * A study with marks takes no new images once its transfer is over: what was read and measured stays as it was. The
 * answer has to be there before an image is written, hence the files read at once.
 */
export function createReceiveProtection(program: Program, filesOf: (studyUid: string) => string[]) {
  /** Whether the study's saved notes hold marks. */
  const marked = new Map<string, boolean>();
  /** Deleted by the doctor and fetched again: their marks stay, and the images may come back. */
  const returning = new Set<string>();

  function hasImages(studyUid: string): boolean {
    const { inbox } = program.receiver;
    if (program.studies.get(studyUid)) return true;
    return inbox !== null && isUid(studyUid) && existsSync(join(inbox, studyUid));
  }

  function readMarked(file: string): boolean {
    try {
      return hasMarks(JSON.parse(readFileSync(file, 'utf8')));
    } catch (error) {
      // Notes that can't be read may hold marks.
      return (error as NodeJS.ErrnoException).code !== 'ENOENT';
    }
  }

  return {
    saved(studyUid: string, withMarks: boolean): void {
      marked.set(studyUid, withMarks);
      returning.delete(studyUid);
    },

    receiveProtected(studyUid: string): boolean {
      if (returning.has(studyUid)) return false;
      if (!hasImages(studyUid)) {
        returning.add(studyUid);
        return false;
      }
      const known = marked.get(studyUid) ?? filesOf(studyUid).some(readMarked);
      marked.set(studyUid, known);
      return known;
    },
  };
}
