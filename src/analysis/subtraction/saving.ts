/** Writes the results into the study as one batch, which shows there only when its last slice is written. */
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { setUnsaved, type UnsavedWork } from '../../kit/unsavedWork.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import type { StepAction } from '../../viewer/launcher/steps/tool.ts';
import { carryRegions } from './carryRegions.ts';
import { stopComputing } from './computing.ts';
import { saveRequests } from './saveRecords.ts';
import { type Result, state, thisGeneration, toolStudy } from './state.ts';

const TASK = 'subtract-save';

interface Batch {
  id: string;
  studyUid: string;
  results: readonly Result[];
  /** False once the save is cancelled. */
  isLive(): boolean;
}

/** Gives the written files, or null when the save was cancelled. */
async function send({ id, studyUid, results, isLive }: Batch): Promise<string[] | null> {
  const asPhases = state.mode === 'dyn' && results.length > 1;
  for (const { record, result, last } of saveRequests(results, asPhases)) {
    showStatus(`Сохраняю результат ${result + 1} из ${results.length}…`);
    Progress.set(TASK, 'Сохранение субтракции', result, results.length);
    const { ok, error, files = [] } = await api.viewer.saveDerived(studyUid, [record], { batch: id, end: last });
    if (!ok) throw new Error(error);
    if (last) {
      state.savedNumbers = new Set([...state.savedNumbers, ...results.map(({ preview }) => preview.number)]);
      return files;
    }
    if (!isLive()) break;
  }
  return null;
}

/** Should this fail too, the batch goes with its window. */
const abort = ({ id, studyUid }: Batch) =>
  api.viewer.saveDerived(studyUid, [], { batch: id, abort: true }).catch(console.warn);

async function finish({ studyUid, results, isLive }: Batch, files: string[]): Promise<void> {
  const previews = results.map(({ preview }) => preview);
  const carried = await carryRegions(studyUid, previews, files).catch(console.error);
  Progress.finish(TASK, 'сохранено');
  if (!isLive()) return;
  state.saved = true;
  showStatus(
    carried
      ? `Сохранено результатов: ${results.length}. Снимков: ${files.length}`
      : 'Снимки сохранены. Не удалось перенести все области на сохранённую серию.',
  );
}

async function write(batch: Batch): Promise<void> {
  try {
    const files = await send(batch);
    if (files) return await finish(batch, files);
  } catch (error) {
    if (batch.isLive()) {
      Progress.finish(TASK, 'не получилось', true);
      showStatus(`Не удалось сохранить: ${T((error as Error).message || 'ошибка записи')}`);
    }
  }
  if (!batch.isLive()) Progress.drop(TASK);
  await abort(batch);
}

/** A window that is closed during a save cancels it, and stays until nothing of it is left. */
const runningSave: UnsavedWork = { flush: () => stopWork().then(() => true), mayClose: async () => true };

const canSave = () => state.results.length > 0 && !state.saved && !state.busy && !state.saving;

async function save(): Promise<void> {
  const study = toolStudy();
  if (!study || !canSave()) return;
  const batch = { id: crypto.randomUUID(), studyUid: study.uid, results: state.results, isLive: thisGeneration() };
  setUnsaved(runningSave, true);
  state.saving = write(batch).finally(() => {
    state.saving = undefined;
    setUnsaved(runningSave, false);
    renderToolBody(true);
  });
  renderToolBody(true);
  await state.saving;
}

export const saveAction = (): StepAction => ({
  label: state.saved ? 'Сохранено в исследование' : 'Сохранить в исследование',
  disabled: !canSave(),
  run: save,
});

/** Drops the results, and waits until a running save has cleaned up after itself. */
export async function stopWork(): Promise<void> {
  stopComputing();
  await state.saving;
}
