/** Where the database keeps its files. */
import { join } from 'node:path';
import { uidName } from '../../../dicom/file/uids.ts';

/** Computed series of studies that have no folder of their own. Never a study itself. */
const DERIVED = 'derived';

/** Lies in a study's folder while images are copied into it. What an interrupted copy left is not taken for a study. */
export const COPYING = '.copying';

export function studyFolder(database: string, studyUid: string): string {
  const name = uidName(studyUid);
  return join(database, isStudyName(name) ? name : `${name}_`);
}

export function derivedFolder(database: string, studyUid: string): string {
  return join(database, DERIVED, uidName(studyUid));
}

export function isDerivedRoot(database: string, folder: string | null): boolean {
  return folder === join(database, DERIVED);
}

/** Whether a folder directly below the database's or the inbox can be a study. */
export function isStudyName(name: string): boolean {
  return !name.startsWith('.') && name.toLowerCase() !== DERIVED;
}
