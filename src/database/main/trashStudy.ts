import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { StudyIndexEntry } from '../../base/records/studies.ts';
import { uidName } from '../../dicom/file/uids.ts';
import type { Program } from '../../shell/main/program.ts';
import { isInside, studyFolder } from './files/places.ts';

/**
 * Moves a study's folders to the system's Trash. One that the index has not met yet goes with them: it would bring the
 * study back into the list.
 */
export async function trashStudy(
  program: Program,
  entry: StudyIndexEntry,
  folders: string[],
  isShared: (folder: string) => boolean,
): Promise<void> {
  const { studies, platform, receiver, language } = program;
  const { folder: inbox } = await receiver.settings();
  const places = [studies.folder, inbox];
  if (!folders.every((folder) => mayTrash(entry, folder, places))) throw new Error(language.T('папка вне базы'));
  const { studyUid } = entry;
  const copies = [studyFolder(studies.folder, studyUid), join(inbox, uidName(studyUid))];
  for (const copy of copies)
    if (!folders.includes(copy) && !isShared(copy) && (await stat(copy).catch(() => null)))
      await platform.moveToTrash(copy);
  // The one that stands for the study last: if one of the others can't go, the study stays.
  for (const folder of folders.toReversed()) await platform.moveToTrash(folder);
}

/**
 * Only folders that the program made itself may be deleted: those inside the database's folder or the inbox, and
 * received ones that stayed where an earlier inbox was. These are known by their name.
 */
function mayTrash(entry: StudyIndexEntry, folder: string, places: string[]): boolean {
  if (places.some((place) => isInside(folder, place))) return true;
  const isCopied = folder === entry.folder && entry.source === 'import';
  return !isCopied && basename(folder) === uidName(entry.studyUid);
}
