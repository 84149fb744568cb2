/** When analyses are written. The queue outlives the window. */

import type { SaveOutcome } from '../../../../base/records/cardiac.ts';
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { showStatus } from '../../../../kit/status/status.ts';
import { setUnsaved, type UnsavedWork } from '../../../../kit/unsavedWork.ts';
import { whyNotSaved } from '../../../../viewer/launcher/openWork.ts';
import { createSaveQueue } from '../../shared/saveQueue.ts';
import { saveResult } from '../../shared/storedResults.ts';
import { type Analysis, isOutlined } from './analysis.ts';
import { recordOf } from './savedRecord.ts';
import { openSession, type Session } from './session.ts';

let last: SaveOutcome = true;

async function persist(a: Analysis): Promise<boolean> {
  const written = !isOutlined(a) || (await saveResult(a.key, recordOf(a)));
  if (written !== true) {
    const failure = 'Не удалось сохранить контуры. Не закрывайте программу и проверьте свободное место на диске.';
    openSession()?.note(whyNotSaved(written, failure), true);
    const told = 'Quillora Vurare: не удалось сохранить контуры короткой оси. Проверьте свободное место на диске.';
    showStatus(whyNotSaved(written, told));
  } else if (last !== true) {
    openSession()?.note('Контуры сохранены.');
    showStatus('');
  }
  last = written;
  return written === true;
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

/** Writes what waits before another series takes the window. Contours that another window has overtaken may be given up. */
export async function mayLeave(): Promise<boolean> {
  if (await saves.flush()) return true;
  if (last !== 'newer' || !(await askConfirmation(whyNotSaved(last, ''), 'Открыть снова'))) return false;
  saves.drop();
  return true;
}

/** Edits are gathered for a moment; decisions are written `now`. Half a run is never written. */
export function save(s: Session, now = false): void {
  if (s.running) s.saveAfterRun = true;
  else if (now) void saves.now(s.a);
  else saves.later(s.a);
}
