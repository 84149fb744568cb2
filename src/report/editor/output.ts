/** The finished report to the clipboard and into the study's notes. */
import { UNKNOWN_UID } from '../../base/records/images.ts';
import { notes } from '../../viewer/notes/notes.ts';
import { isOpen, tell } from '../elements/elements.ts';
import { plainText } from '../plainReport.ts';
import { extensions } from './extensions.ts';
import { leavingSections } from './leaving.ts';
import { parts } from './saving.ts';
import { leftovers } from './sectionText.ts';
import { panel, shownReport } from './state.ts';

export const mayLeave = (action: 'copy' | 'save' | 'note'): boolean => extensions.drafts?.takeDraft(action) ?? true;

/** Warns of the template's example numbers and open choices; empty when there are none. */
export function leftoversNote(): string {
  const { numbers, choices } = leftovers(leavingSections());
  return numbers || choices ? `В тексте остались числа из шаблона: ${numbers}, невыбранных вариантов: ${choices}` : '';
}

export async function copyReport(): Promise<void> {
  const report = shownReport();
  if (!report || !mayLeave('copy')) return;
  const finished = parts();
  const note = leftoversNote();
  if (!finished.desc.length && !finished.concl && !finished.rec)
    return tell('В разделах пока нет текста для копирования. Сначала примите черновик в описание.');
  const copied = await api.report.copy(finished).catch(console.error);
  if (shownReport() !== report || !isOpen()) return;
  if (copied) tell('Описание скопировано.', note);
  else tell('Не удалось скопировать описание');
}

export function addToNotes(): void {
  const { shown } = panel;
  if (!shown || !mayLeave('note')) return;
  if (shown.uid === UNKNOWN_UID) {
    tell('В файлах нет UID исследования: заметки и отметки не сохраняются');
    return;
  }
  notes?.addNote(shown.uid, plainText(parts()));
  tell('Описание добавлено в заметки исследования');
}
