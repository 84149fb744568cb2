/** The finished report to the clipboard and into the study's notes. */
import { UNKNOWN_UID } from '../../base/records/images.ts';
import { quoted } from '../../i18n/language.ts';
import { notes } from '../../viewer/notes/notes.ts';
import { draftInReport } from '../assistant/column/inReport.ts';
import { isOpen, tell, ui } from '../elements/elements.ts';
import { plainText } from '../plainReport.ts';
import { takeDraft } from '../review/takeDraft.ts';
import { finishedReport, leavingSentences } from './leaving.ts';
import { isSlot } from './markup.ts';
import { reportEvents } from './reportEvents.ts';
import { keepReadyText, noteHandedOut } from './saving.ts';
import { measureText } from './slot.ts';
import { panel, shownReport } from './state.ts';
import { leavingText, openFields } from './unfilled.ts';

/** Also enters what stands in the line for typed phrases: it was on the screen, and would stay behind. */
export function mayLeave(action: 'copy' | 'save' | 'note'): boolean {
  if (ui.typed.value.trim()) {
    reportEvents.emit('leaving');
    // The assistant reads it in a moment, and tells what it understood.
    if (!ui.typed.value && draftInReport()) return false;
  }
  if (!takeDraft(action)) return false;
  keepReadyText();
  return true;
}

/** What the doctor should know of a text that has just left: the gaps in it, and a conclusion, measurement or phrase that it lacks. */
export function leavingNotes(): string[] {
  const ready = leavingSentences();
  const open = ready.flatMap(openFields);
  const numbers = open.filter(isSlot).length;
  const notes = open.length
    ? [`В тексте остались незаполненные места: ${numbers}, невыбранные варианты: ${open.length - numbers}.`]
    : [];
  const size = panel.shown?.waiting && measureText(panel.shown.waiting);
  if (size && !plainText(finishedReport()).includes(size)) notes.push(`Измерение ${size} в описание не вставлено.`);
  const { desc, concl } = finishedReport();
  const isAwaited = shownReport()?.sections.some(({ k }) => k === 'concl');
  if (isAwaited && desc.length && !concl) notes.push('Заключение не продиктовано: допишите его сами.');
  // Something that was found may make them untrue.
  const doubtful = ready.flatMap((sentence) => (sentence.isDoubtful && leavingText(sentence).trim()) || []);
  if (doubtful.length) notes.push(`Проверьте готовый текст: ${quoted(doubtful.join(' '))}`);
  const typed = ui.typed.value.trim();
  if (typed) notes.push('Не вошло в протокол:', quoted(typed));
  return notes;
}

/** The doctor may paste without having read why nothing was copied, and would paste the patient before. */
const takeCopyAway = async () => void (await api.report.copy(null).catch(console.error));

export async function copyReport(): Promise<void> {
  const held = panel.shown;
  if (!held || !mayLeave('copy')) return takeCopyAway();
  const { report } = held;
  const finished = finishedReport();
  const notesOnText = leavingNotes();
  if (!finished.desc.length && !finished.concl && !finished.rec) {
    tell('В разделах пока нет текста для копирования. Сначала примите черновик в описание.');
    return takeCopyAway();
  }
  const copied = await api.report.copy(finished).catch(console.error);
  if (copied) noteHandedOut(held);
  if (shownReport() !== report || !isOpen()) return;
  if (copied) tell('Описание скопировано.', ...notesOnText);
  else tell('Не удалось скопировать описание');
}

export function addToNotes(): void {
  const { shown } = panel;
  if (!shown || !mayLeave('note')) return;
  if (shown.uid === UNKNOWN_UID) {
    tell('В файлах нет UID исследования: заметки и отметки не сохраняются');
    return;
  }
  notes?.addNote(shown.uid, plainText(finishedReport()));
  tell('Описание добавлено в заметки исследования');
}
