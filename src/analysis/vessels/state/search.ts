/** The model's search as the doctor meets it: asking, waiting, and taking its lines into the list. */

import { T } from '../../../i18n/language.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { FAILED } from '../../../kit/progress/tasks.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { seriesVolume } from '../../../viewer/display/pixels/seriesVolume.ts';
import { findVessels, SEARCH_TASK } from '../model/findVessels.ts';
import { type ModelFailure, ModelRun } from '../model/modelRun.ts';
import { type FoundVessel, TUBES } from '../model/tubes.ts';
import { saveSoon } from './saving.ts';
import { current, hasLine, newVessel, onCt, state, vesselEvents } from './state.ts';
import { rememberVessels } from './undo.ts';
import { switchIn } from './vesselList.ts';

const FAILURES: Record<ModelFailure, string> = {
  stopped: 'Поиск сосудов остановлен',
  busy: 'Поиск сосудов уже идёт в другом окне: дождитесь его окончания',
  unavailable:
    'Модель поиска сосудов не установлена. Щёлкните по сосуду в одном из трёх нижних окон: линия пройдёт по нему сама',
  failed: 'Не удалось выполнить поиск сосудов. Попробуйте ещё раз',
};
const AGAIN = 'Линии прошлого поиска будут построены заново. Правки и измерения на них пропадут. Продолжить?';

/**
 * The run that `stopSearch` would stop; null while there is none.
 */
let running: ModelRun | null = null;

/** Answers whether one was running. */
export function stopSearch(): boolean {
  // Cleared before the stop, so `findAll` finds on its return that the run is no longer the
  // registered one.
  const stopped = running;
  running = null;
  stopped?.stop();
  return !!stopped;
}

function setProgress(text: string | null): void {
  // The start and the end of a search emit 'vessels'; a mere change of text between them emits
  // 'progress'.
  const wasRunning = state.progress !== null;
  state.progress = text;
  vesselEvents.emit(wasRunning && text !== null ? 'progress' : 'vessels');
}

/** Lines drawn by hand stay; those of an earlier search go. */
async function takeFound(found: readonly FoundVessel[]): Promise<void> {
  // Comes before the list is replaced, while the old entries are still there to be remembered.
  rememberVessels();
  const before = current();
  // Found lines come first, then those drawn by hand; entries without a line are dropped, even
  // when not automatic.
  state.vessels = [
    ...found.map(({ name, pts, group }) => newVessel(T(name), { sameAs: T(name), pts, group, auto: true })),
    ...state.vessels.filter((vessel) => !vessel.auto && hasLine(vessel)),
  ];
  state.closed.add('vein');
  state.missing = TUBES.filter(({ key }) => !found.some((one) => one.key === key)).map(({ name }) => name);
  saveSoon();
  showStatus(
    `Найдено линий: ${found.length}. Проверьте каждую, особенно при стенте, расслоении, аневризме и после операции`,
  );
  // The vessel that was current stays so if it was kept: the first hand-drawn one after 12 found
  // lines gets index 12. If it was dropped, `indexOf` gives -1 and the first found line is taken.
  await switchIn(Math.max(0, state.vessels.indexOf(before)));
}

/**
 * Failures come back as a string and not as an exception, so `findAll` tells them from a list by
 * `typeof`. Progress texts are ignored once the session has changed.
 */
async function search(run: ModelRun, stillOn: () => boolean): Promise<FoundVessel[] | ModelFailure> {
  try {
    const volume = await seriesVolume(Cpr.series!, stillOn);
    return volume ? await findVessels(volume, run, (text) => stillOn() && setProgress(text)) : 'failed';
  } catch (error) {
    return run.failureOf(error);
  }
}

/** Starts the search, or stops the one that runs. */
export async function findAll(): Promise<void> {
  // Only asks the run to stop. The call that started it is still waiting in `search`, and clears
  // the progress when that returns.
  if (state.progress !== null) {
    stopSearch();
    return;
  }
  const stillOn = thisSession();
  const replaces = state.vessels.some((vessel) => vessel.auto && hasLine(vessel));
  if (!onCt() || (replaces && !(await askConfirmation(AGAIN, 'Начать заново')))) return;
  // Checked again because the question may have stayed open while the session changed or another
  // call began a search.
  if (!stillOn() || state.progress !== null) return;
  const run = new ModelRun();
  running = run;
  setProgress('Несколько минут, работать можно дальше');
  Progress.set(SEARCH_TASK.id, SEARCH_TASK.label);
  const found = await search(run, stillOn);
  if (running === run) running = null;
  // The task is ended in every case, even after the session has changed, as it was set outside
  // `state`.
  if (found === 'stopped' || !stillOn()) Progress.drop(SEARCH_TASK.id);
  else if (typeof found === 'string') Progress.finish(SEARCH_TASK.id, FAILED, true);
  else Progress.finish(SEARCH_TASK.id, 'проверьте линии');
  // From here on `state` may belong to another session, so its progress and list are left alone.
  if (!stillOn()) return;
  setProgress(null);
  if (typeof found === 'string') showStatus(FAILURES[found]);
  else if (found.length) await takeFound(found);
  else showStatus('Сосуды на этой серии не найдены: щёлкните по сосуду в одном из трёх нижних окон');
}
