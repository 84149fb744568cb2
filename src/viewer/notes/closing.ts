/** A study is not closed over notes or marks that could not be saved, unless the doctor gives them up. */
import { use } from '../../kit/registry.ts';
import { changesSince } from './changes.ts';
import { flush } from './saving.ts';
import { openNotes, stateOf } from './studyNotes.ts';

const QUESTION =
  'Отметки и заметки не удалось сохранить. Если закрыть исследование сейчас, они пропадут.\n\nЧтобы сохранить их, оставьте исследование открытым. Если к нему пришли новые снимки, откройте его из базы ещё раз.';

/** Of one study, or of any that is open. */
export const hasUnsaved = (studyUid?: string): boolean =>
  openNotes().some((notes) => notes.uid === (studyUid ?? notes.uid) && changesSince(notes.stored, stateOf(notes)));

export const confirmLoss = async (): Promise<boolean> =>
  (await use('QuilloraConfirm')?.(QUESTION, 'Закрыть без сохранения')) ?? false;

/** Saves what waits, and asks when that fails. */
export const mayClose = async (studyUid?: string): Promise<boolean> =>
  (await flush()) || !hasUnsaved(studyUid) || confirmLoss();
