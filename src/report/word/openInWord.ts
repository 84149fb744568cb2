/** The report as a Word document, in the doctor's form where there is one. */
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { untilArrived } from '../../kit/unsavedWork.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { undecidedItems } from '../assistant/column/inReport.ts';
import { finishedReport } from '../editor/leaving.ts';
import { leavingNotes, mayLeave } from '../editor/output.ts';
import { panelStudy } from '../editor/panelStudy.ts';
import { noteHandedOut } from '../editor/saving.ts';
import { isSimple, panel, shownReport } from '../editor/state.ts';
import { tell, ui } from '../elements/elements.ts';
import { TITLES } from '../plainReport.ts';
import { formFields } from './formFields.ts';
import { selectedWordFrames } from './framePicker.ts';

/**
 * A second press within this time counts as consent to leave out the undecided items; a later one
 * warns again.
 */
const WARNING_HOLDS_MS = 8000;

/**
 * True from the press until the document is written or has failed. `drawWordButton` reads it only
 * when called, so each change must be followed by a redraw.
 */
let writing = false;
/**
 * Zero lies far more than eight seconds back, so the first press with undecided items warns.
 */
let warned = 0;

/** The doctor has just been told what stays out of the document, so the next press goes through. */
export function noteWordWarning(): void {
  warned = Date.now();
}

/**
 * A report with `asm` counts as one more item: three undecided ones and it make 4.
 */
const undecided = () => undecidedItems() + (shownReport()?.asm ? 1 : 0);

export function drawWordButton(): void {
  const count = isSimple() ? 0 : undecided();
  ui.word.textContent = count ? `Открыть в Word · ждёт решения: ${count}` : 'Открыть в Word';
  ui.word.disabled = writing;
}

/**
 * The shown report must belong to the study in the panel, or one patient's text could go out under
 * another's name. `mayLeave` is asked last, once the other conditions hold.
 */
export async function openInWord(): Promise<void> {
  const [held, study] = [panel.shown, panelStudy()];
  if (!held || !study || held.key !== keyOfStudy(study) || writing || !mayLeave('save')) return;
  if (undecided() && Date.now() - warned > WARNING_HOLDS_MS) {
    noteWordWarning();
    return tell(
      `В Word уйдёт только подтверждённое. Ждёт вашего решения: ${undecided()}, оно подсвечено в тексте. Нажмите ещё раз, чтобы открыть Word без него`,
    );
  }

  const name = [TITLES.description, study.patientName, fmtDate(study.date)].join(' ').trim();
  const finished = finishedReport();
  const [notes, fields, template] = [leavingNotes(), formFields(study), held.report.tpl];
  // Set before the first wait, so a second press stops at the check above.
  writing = true;
  drawWordButton();
  const document = selectedWordFrames(held).then((frames) => api.report.word(name, finished, fields, template, frames));
  // Stays empty when the answer is `null` without an error; the message then gives no reason.
  let why = '';
  const written = await untilArrived(document).catch((error: Error) => {
    console.error(error);
    why = `: ${T(error.message)}`;
  });
  writing = false;
  drawWordButton();
  if (!written) return tell(T('Не удалось сохранить документ Word') + why);
  // Ends before `noteHandedOut`, so a report refused for the form's sake isn't marked as handed
  // out.
  if (written.former)
    return tell(
      `Не записано: в бланке данные другого пациента («${written.former}»). Сотрите их в файле и выберите бланк заново`,
    );
  // `held` was taken at the press: by now the panel may show another report.
  noteHandedOut(held);
  tell(
    written.inForm ? 'Описание открыто в Word в вашем бланке.' : 'Описание открыто в Word.',
    'Файл лежит в папке «Документы → Quillora описания».',
    ...notes,
  );
}
