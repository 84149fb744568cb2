/** Deletes studies, or takes those that lie elsewhere out of the list. */

import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { refreshList } from '../list/refresh.ts';
import { markedStudies, selectedStudy } from '../list/selection.ts';
import { drawList } from '../redraw.ts';
import { state } from '../state.ts';
import { confirmRemoval } from './confirmRemoval.ts';

const FAILED = 'Не удалось удалить';
const TASK = 'remove';

/**
 * `removed` holds the uids whose deletion was reported as done. `errors` is a set, so five studies
 * that fail for the same reason give one message. `trashed` turns true with the first study that
 * went to the Trash and stays true.
 */
interface Outcome {
  removed: Set<string>;
  trashed: boolean;
  errors: Set<string>;
}

/**
 * Works through the studies one after another; a failed one leaves its message and the loop goes
 * on, so this resolves even when nothing could be removed.
 */
async function removeAll(studies: ListedStudy[]): Promise<Outcome> {
  const outcome: Outcome = { removed: new Set(), trashed: false, errors: new Set() };
  for (const [done, { studyUid, source }] of studies.entries())
    try {
      // `done` is the index, so it counts the studies already dealt with: three studies show 0, 1
      // and 2.
      Progress.set(TASK, 'Удаление', done, studies.length);
      const { ok, trashed, error } = await api.db.remove(studyUid);
      if (!ok) {
        outcome.errors.add(error || FAILED);
        continue;
      }
      // Recorded before the windows are closed: if closing throws, the study still counts as
      // removed and leaves the list, and the message joins the errors.
      outcome.removed.add(studyUid);
      outcome.trashed ||= !!trashed;
      // Its files are gone; those of a study from elsewhere stay, and so may its windows.
      if (source !== 'recent') await api.viewer.closeStudy(studyUid);
    } catch (error) {
      outcome.errors.add((error as Error).message || FAILED);
    }
  const { removed, errors } = outcome;
  Progress.finish(TASK, `${removed.size} из ${studies.length}`, errors.size > 0);
  return outcome;
}

/**
 * A single study that failed gives an empty string, which the caller filters out so that the error
 * stands alone. Several give a count such as 2 из 3.
 */
function summaryOf(count: number, { removed, trashed }: Outcome): string {
  if (count > 1) return `Удалено: ${removed.size} из ${count}`;
  if (!removed.size) return '';
  return trashed ? 'Перемещено в Корзину' : 'Убрано из списка';
}

/**
 * Set before the first await of `removeStudies`, so a second call returns at once even while the
 * confirmation is still open. The `finally` there frees it after a refusal or an exception too.
 */
let removing = false;

export async function removeStudies(): Promise<void> {
  const studies = markedStudies();
  if (removing || !studies.length) return;
  removing = true;
  try {
    if (!(await confirmRemoval(studies))) return;
    const outcome = await removeAll(studies);
    // A list that was asked for before would bring them back.
    state.removals++;
    // Both the picks and the list must lose the uids before `drawList`; a uid left in `picked`
    // would still be counted by `removeLabel`.
    for (const uid of outcome.removed) state.picked.delete(uid);
    state.all = state.all.filter(({ studyUid }) => !outcome.removed.has(studyUid));
    drawList();
    const told = [summaryOf(studies.length, outcome), ...outcome.errors].filter(Boolean);
    showStatus(told.map(T).join(' · '), told.join(' · '));
    await refreshList();
  } finally {
    removing = false;
  }
}

export function removeLabel(): string {
  if (state.picked.size > 1) return `Удалить (${state.picked.size})`;
  return selectedStudy()?.source === 'recent' ? 'Убрать' : 'Удалить';
}
