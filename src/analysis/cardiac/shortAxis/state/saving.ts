/** When analyses are written. The queue outlives the window. */

import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { showStatus } from '../../../../kit/status/status.ts';
import { setUnsaved, type UnsavedWork } from '../../../../kit/unsavedWork.ts';
import { createSaveQueue } from '../../shared/saveQueue.ts';
import { saveResult } from '../../shared/storedResults.ts';
import { type Analysis, isOutlined } from './analysis.ts';
import { recordOf } from './savedRecord.ts';
import { openSession, type Session } from './session.ts';

let failing = false;

async function persist(a: Analysis): Promise<boolean> {
  const written = !isOutlined(a) || (await saveResult(a.key, recordOf(a)));
  if (!written) {
    openSession()?.note(
      'Не удалось сохранить контуры. Не закрывайте программу и проверьте свободное место на диске.',
      true,
    );
    showStatus('Quillora Vurare: не удалось сохранить контуры короткой оси. Проверьте свободное место на диске.');
  } else if (failing) {
    openSession()?.note('Контуры сохранены.');
    showStatus('');
  }
  failing = !written;
  return written;
}

export const saves = createSaveQueue(persist, (unsaved) => setUnsaved(unsavedContours, unsaved));

const unsavedContours: UnsavedWork = {
  flush: saves.flush,
  mayClose: () =>
    askConfirmation(
      'Контуры сердца не удалось сохранить. Если закрыть окно сейчас, они пропадут.',
      'Закрыть без сохранения',
    ),
};

/** Edits are gathered for a moment; decisions are written `now`. Half a run is never written. */
export function save(s: Session, now = false): void {
  if (s.running) s.saveAfterRun = true;
  else if (now) void saves.now(s.a);
  else saves.later(s.a);
}
