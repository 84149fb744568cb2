import { stat } from 'node:fs/promises';
import { basename, isAbsolute, join, relative, sep } from 'node:path';
import type { StudyIndexEntry } from '../../base/records/studies.ts';
import { uidName } from '../../dicom/file/uids.ts';
import type { Program } from '../../shell/main/program.ts';
import { studyFolder } from './files/places.ts';

/**
 * Moves a study to the system's Trash. It may have been both copied and received: a folder that stayed would bring it
 * back into the list.
 */
export async function trashStudy(program: Program, entry: StudyIndexEntry): Promise<void> {
  const { studies, platform, receiver, language } = program;
  const { folder: inbox } = await receiver.settings();
  if (!mayTrash(entry, studies.folder, inbox)) throw new Error(language.T('папка вне базы'));
  const { studyUid, folder } = entry;
  const usedByOthers = (await studies.list()).flatMap((other) => (other.studyUid === studyUid ? [] : other.folder));
  const copies = new Set([studyFolder(studies.folder, studyUid), join(inbox, uidName(studyUid))]);
  for (const copy of copies)
    if (copy !== folder && !usedByOthers.includes(copy) && (await stat(copy).catch(() => null)))
      await platform.moveToTrash(copy);
  await platform.moveToTrash(folder!);
}

/**
 * Only folders that the program made itself may be deleted: those inside the database's folder or the inbox, and
 * received ones that stayed where an earlier inbox was. These are known by their name.
 */
function mayTrash({ folder, source, studyUid }: StudyIndexEntry, database: string, inbox: string): boolean {
  if (!folder) return false;
  if (isInside(folder, database) || isInside(folder, inbox)) return true;
  return source !== 'import' && basename(folder) === uidName(studyUid);
}

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== '' && way.split(sep)[0] !== '..' && !isAbsolute(way);
}
