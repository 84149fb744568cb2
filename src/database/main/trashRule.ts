import { basename, isAbsolute, relative, sep } from 'node:path';
import { uidName } from '../../dicom/uids.ts';
import type { StudyIndexEntry } from '../../records/studies.ts';

/**
 * Only folders that the program made itself may be deleted: those inside the database's folder or the inbox, and
 * received ones that stayed where an earlier inbox was. These are known by their name.
 */
export function mayTrash(entry: StudyIndexEntry, database: string, inbox: string): boolean {
  if (!entry.folder) return false;
  if (isInside(entry.folder, database) || isInside(entry.folder, inbox)) return true;
  return entry.source !== 'import' && basename(entry.folder) === uidName(entry.studyUid);
}

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way.split(sep)[0] !== '..' && !isAbsolute(way);
}
