/** Deleting and copying from the dialog. Each gives what its state line is to say. */
import { confirmRemoval } from '../../../database/changing/confirmRemoval.ts';
import type { ListedStudy } from '../../../database/list/listedStudy.ts';
import { copySummary } from '../../../kit/wording/copySummary.ts';
import type { Remark } from '../../shared/parts.ts';

/** Nothing when the doctor thought better of it. */
export async function deleteStudy(study: ListedStudy): Promise<Remark | undefined> {
  if (!(await confirmRemoval([study]))) return undefined;
  const { ok, trashed, error } = await api.db.remove(study.studyUid);
  if (!ok) return { text: error || 'Не удалось удалить', tone: 'error' };
  // Its files are gone, for every viewer that shows it.
  if (study.source !== 'recent') await api.viewer.closeStudy(study.studyUid);
  return { text: trashed ? 'Перемещено в Корзину' : 'Убрано из списка', tone: '' };
}

/** Without a study the doctor chooses what to copy. `first` is the first study that came in. */
export async function copyStudies(studyUid?: string): Promise<Remark & { first?: string }> {
  try {
    const result = await api.db.importPaths(studyUid);
    if (!result) return { text: '', tone: '' };
    return { text: copySummary(result), tone: result.failed ? 'error' : '', first: result.studies[0] };
  } catch (error) {
    console.error(error);
    return { text: 'Не удалось обработать файлы', tone: 'error' };
  }
}
