import { lstat } from 'node:fs/promises';
import type { RemoveResult, StudyIndexEntry } from '../../../base/records/studies.ts';
import { foldersOf } from './entries.ts';
import type { StudyIndex } from './studyIndex.ts';

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Moves the folders of a study to the system's Trash, or fails. `isShared`: another study lies there, too. */
export type Trash = (entry: StudyIndexEntry, folders: string[], isShared: (folder: string) => boolean) => Promise<void>;

/** Studies that were opened where they lie only leave the list. */
export async function removeStudy(index: StudyIndex, studyUid: string, trash: Trash): Promise<RemoveResult> {
  await index.read;
  const entry = index.get(studyUid);
  if (!entry) return { ok: false };
  // A folder with images of several studies stays until the last of them is deleted.
  const isShared = (folder: string) =>
    index.all().some((other) => other !== entry && (other.folder === folder || other.otherFolders?.includes(folder)));
  const folders: string[] = [];
  try {
    for (const folder of foldersOf(entry)) if (!isShared(folder) && (await exists(folder))) folders.push(folder);
  } catch (error) {
    return { ok: false, error: `Не удалось проверить папку исследования: ${reasonOf(error)}` };
  }
  const trashed = folders.length > 0;
  try {
    if (trashed) await trash(entry, folders, isShared);
  } catch (error) {
    return { ok: false, error: `Не удалось переместить в Корзину: ${reasonOf(error)}` };
  }
  index.delete(studyUid);
  try {
    await index.saveRemoval(studyUid);
  } catch (error) {
    if (trashed) return { ok: false, error: `Файлы в Корзине. Не удалось сохранить список: ${reasonOf(error)}` };
    if (!index.get(studyUid)) index.take(entry);
    void index.save();
    return { ok: false, error: `Не удалось сохранить список: ${reasonOf(error)}` };
  }
  return { ok: true, trashed };
}

function exists(folder: string): Promise<boolean> {
  return lstat(folder).then(
    () => true,
    (error) => {
      if (error.code === 'ENOENT') return false;
      throw error;
    },
  );
}
