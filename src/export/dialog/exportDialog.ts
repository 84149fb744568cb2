/** Runs the export that the dialog describes, one at a time in a window. The dialog never touches files. */
import { STOPPED } from '../../base/records/exports.ts';
import { gapsText } from '../../database/opening/gaps.ts';
import { personKey } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import type { StudyContext } from '../exportModule.ts';
import { severalName } from '../severalStudies.ts';
import { isStopped, STOPPED_TEXT } from '../wholeOrNothing.ts';
import { isRangeWithin } from './choices.ts';
import { ExportCard } from './exportCard.ts';
import { exportDicom } from './exportDicom.ts';
import type { ExportSource, Outcome } from './source.ts';

const card = new ExportCard();
/**
 * Guards against a second run, keeps the dialog from being opened on another source meanwhile, and
 * tells this window's progress from that of others.
 */
let running = false;
/**
 * Names the target of the last export that gave an outcome, for the button that reveals it.
 */
let lastToken = '';

function write(): Promise<Outcome | null> {
  const { source, state } = card;
  const choices = card.choices();
  // With 120 slices, 5 to 200 is refused, and so is an empty field. The error is thrown before any
  // promise exists, but `run` calls this inside its `try` and catches it all the same.
  if (choices.what === 'range' && !isRangeWithin(choices, source.viewport!.count))
    throw new Error('Укажите первый и последний срез в пределах серии.');
  return choices.format === 'dicom'
    ? exportDicom(source, choices, state.say)
    : source.viewport!.exportPictures(choices, state.say);
}

async function run(): Promise<void> {
  if (running) return;
  // Set before the first wait, so that a second click finds the run under way. One `true` marks
  // the run, disables the start button and hides the reveal button.
  running = card.go.disabled = card.reveal.hidden = true;
  card.stop.hidden = false;
  try {
    // Null means that the doctor gave up on the way. Nothing is announced then, and the progress
    // ends without counting as a failure.
    const outcome = await write();
    if (outcome) {
      lastToken = outcome.token;
      card.state.say(outcome.text, !outcome.isWhole);
      showStatus(outcome.text);
      card.reveal.hidden = false;
    }
    Progress.finish('export', '', outcome?.isWhole === false);
  } catch (error) {
    // Stopping is the doctor's own wish, so it ends with its own text and without the mark of an
    // error.
    const text = isStopped(error) ? STOPPED_TEXT : T(`Ошибка: ${(error as Error).message}`);
    Progress.finish('export', isStopped(error) ? STOPPED : 'не получилось', !isStopped(error));
    card.state.say(text, !isStopped(error));
    // With the dialog closed nobody sees its state line, so the message goes to the status line.
    if (!card.dialog.isOpen) showStatus(text);
  } finally {
    // Runs after success, failure and stop alike; otherwise the dialog could not start another
    // export.
    running = card.go.disabled = false;
    card.stop.hidden = true;
  }
}

card.go.onclick = run;
card.stop.hidden = true;
card.stop.onclick = () => Progress.stop('export');
card.reveal.onclick = () => void api.exp.reveal(lastToken);
// Every window hears of every export.
api.exp.onProgress(({ done, total }) => {
  if (!running) return;
  Progress.set('export', 'Экспорт', done, total);
  card.state.say(`Записано ${done} из ${total}…`);
});

export function studySource({ studies, anonymize }: StudyContext): ExportSource {
  // Needs at least one study. Name, date and description are used only when it is the single one.
  const { patientName, date, desc } = studies[0]!.study;
  const isSingle = studies.length === 1;
  const files = studies.flatMap(({ opened }) => opened.files);
  const what = isSingle ? [patientName || T('Без имени'), fmtDate(date), desc] : [severalName(studies)];
  const line = [...what, T(`${files.length} файлов`), ...studies.map(({ opened }) => gapsText(opened))];
  // Drops empty parts, such as a missing description, so that no two separators meet.
  return {
    line: line.filter(Boolean).join(' · '),
    patient: [...new Set(studies.map(({ study }) => personKey(study) ?? study.studyUid))].join('\n'),
    patientName: isSingle ? patientName : severalName(studies),
    date: isSingle ? date : '',
    anonymize,
    files: () => files,
    gaps: () => studies.map(({ opened }) => opened),
    studies,
  };
}

/**
 * Opening replaces the card's source and rewrites its state line, so it has to wait for the end of
 * a run.
 */
export function openExportDialog(source: ExportSource): void {
  if (running) showStatus(T('Дождитесь окончания экспорта'));
  else card.open(source);
}

export const closeExportDialog = (): void => card.dialog.close();
