import { lstat } from 'node:fs/promises';
import type { RemoveResult, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { StudyIndex } from './studyIndex.ts';

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** `trash` moves a study's folder to the system's Trash. Studies that were opened where they lie only leave the list. */
export async function removeStudy(
  index: StudyIndex,
  studyUid: string,
  trash: (entry: StudyIndexEntry) => Promise<void>,
): Promise<RemoveResult> {
  await index.read;
  const entry = index.get(studyUid);
  if (!entry) return { ok: false };
  // A folder with images of several studies stays until the last of them is deleted.
  const isShared = index.all().some((other) => other !== entry && other.folder === entry.folder);
  let trashed = false;
  if (entry.folder && !isShared) {
    try {
      trashed = await exists(entry.folder);
    } catch (error) {
      return { ok: false, error: `Не удалось проверить папку исследования: ${reasonOf(error)}` };
    }
    try {
      if (trashed) await trash(entry);
    } catch (error) {
      return { ok: false, error: `Не удалось переместить в Корзину: ${reasonOf(error)}` };
    }
  }
  index.delete(studyUid);
  try {
    await index.saveForCertain();
  } catch (error) {
    if (trashed) return { ok: false, error: `Файлы в Корзине. Не удалось сохранить список: ${reasonOf(error)}` };
    if (!index.get(studyUid)) index.put(entry);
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
