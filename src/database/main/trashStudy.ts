import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { StudyIndexEntry } from '../../base/records/studies.ts';
import { uidName } from '../../dicom/file/uids.ts';
import type { Program } from '../../shell/main/program.ts';
import { isInside, isReceivedStudy, studyFolder } from './files/places.ts';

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
  const isOwn = (folder: string) =>
    isInside(folder, studies.folder) || (isInside(folder, inbox) && isReceivedStudy(folder));
  if (!folders.every((folder) => isOwn(folder) || isFromEarlierInbox(entry, folder)))
    throw new Error(language.T('папка вне базы'));
  const { studyUid } = entry;
  const copies = [studyFolder(studies.folder, studyUid), join(inbox, uidName(studyUid))];
  for (const copy of copies)
    if (isOwn(copy) && !folders.includes(copy) && !isShared(copy) && (await stat(copy).catch(() => null)))
      await platform.moveToTrash(copy);
  // The one that stands for the study last: if one of the others can't go, the study stays.
  for (const folder of folders.toReversed()) await platform.moveToTrash(folder);
}

/** Only folders that the program made itself may be deleted. One that stayed where an earlier inbox was has its name. */
function isFromEarlierInbox(entry: StudyIndexEntry, folder: string): boolean {
  const isCopied = folder === entry.folder && entry.source === 'import';
  return !isCopied && basename(folder) === uidName(entry.studyUid);
}
