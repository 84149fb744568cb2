/** A study is not closed over notes or marks that could not be saved, unless the doctor gives them up. */
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { changesSince } from './changes.ts';
import { flush } from './saving.ts';
import { isHeldBy, openNotes, stateOf } from './studyNotes.ts';

const QUESTION =
  'Отметки и заметки не удалось сохранить. Если закрыть исследование сейчас, они пропадут.\n\nЧтобы сохранить их, оставьте исследование открытым.';

/** Of one study, or of all that are open. */
const unsavedNotes = (studyUid?: string) =>
  openNotes().filter((notes) => notes.uid === (studyUid ?? notes.uid) && changesSince(notes.stored, stateOf(notes)));

export const hasUnsaved = (studyUid?: string): boolean => unsavedNotes(studyUid).length > 0;

/** Notes that their folder refused may have been kept in another place, from where they come back. */
async function wouldLose(studyUid?: string): Promise<boolean> {
  for (const notes of unsavedNotes(studyUid)) {
    const file = await api.notes.load(notes.uid).catch(() => null);
    if (!isHeldBy(file && 'setAside' in file ? null : file, notes)) return true;
  }
  return false;
}

/** Saves what waits, and asks when something would be lost. */
export async function mayClose(studyUid?: string): Promise<boolean> {
  if ((await flush()) || !(await wouldLose(studyUid))) return true;
  return askConfirmation(QUESTION, 'Закрыть без сохранения');
}
