/** Where the database keeps its files. */
import { basename, isAbsolute, join, relative, sep } from 'node:path';
import { isUid, uidName } from '../../../dicom/file/uids.ts';

/** Computed series of studies that have no folder of their own. Never a study itself. */
const DERIVED = 'derived';

/** Begins the names of folders with computed series that the doctor saved into a study. */
const SAVED_MAPS = 'quillora-';
export const isSavedMaps = (name: string): boolean => name.startsWith(SAVED_MAPS);

/** Lies in a study's folder while images are copied into it, and stays there when some could not be copied. */
export const COPYING = '.copying';
/** What it holds once all images are there, until the index says so, too. */
export const COPIED = 'copied';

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

/** Whether a folder directly below the database's can be a study. */
export function isStudyName(name: string): boolean {
  return !name.startsWith('.') && name.toLowerCase() !== DERIVED;
}

/**
 * The doctor may choose any folder as the inbox, also a disk with his own things. What the receiver makes there is named
 * by the study's UID; nothing else there is listed or deleted.
 */
export const isReceivedStudy = (folder: string): boolean => isUid(basename(folder));

export function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way.split(sep)[0] !== '..' && !isAbsolute(way);
}
