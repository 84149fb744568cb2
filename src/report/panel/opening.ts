/** Brings the report of the study being read into the panel. */
import type { StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { endTypingIn } from '../../kit/typingOn.ts';
import { studyDay, studyLine } from '../../viewer/display/names.ts';
import { shownStudy } from '../../viewer/display/openStudies.ts';
import { monitorLink } from '../../viewer/workspace/monitors/monitorLink.ts';
import { turnAway } from '../dictation/dictation.ts';
import { openDocument } from '../document/changes.ts';
import { answerChoices } from '../editor/answeredChoices.ts';
import { firstSection, newReport, type OpenReport, reportOfFile } from '../editor/openReport.ts';
import { panelStudy, reportOn, wantedKey } from '../editor/panelStudy.ts';
import { isUntouched, openReports, publishCurrent, saveNow, takeOther } from '../editor/saving.ts';
import { showSections } from '../editor/sections.ts';
import { fetchTemplates, panel, type StudyReport, templateById } from '../editor/state.ts';
import { isOpen, setLabel, tell, ui } from '../elements/elements.ts';
import { guessTemplate } from '../templates/guessTemplate.ts';
import { bringTypedBack, keepTyped } from './typedPhrase.ts';

async function readReport(uid: string): Promise<{ report: OpenReport; updated: number } | null> {
  const file = await api.report.load(uid);
  if (file && 'setAside' in file) {
    tell('Сохранённое описание не удалось прочитать. Его файл отложен рядом, начато новое описание');
    return null;
  }
  const report = file && reportOfFile(file);
  // Another window may have added the template since the list was fetched.
  if (report?.tpl && !templateById(report.tpl)) await fetchTemplates();
  if (!file || !report) return null;
  return { report, updated: file.updated };
}

async function begin(study: StudyRecord): Promise<StudyReport> {
  if (!panel.templates.length) await fetchTemplates();
  const key = keyOfStudy(study);
  const begun = newReport(guessTemplate(panel.templates, study));
  const { report, updated } = (await readReport(study.uid)) ?? { report: begun, updated: 0 };
  const held = openDocument(key, study.uid, report, updated);
  openReports.set(key, held);
  return held;
}

const beginnings = new Map<string, Promise<StudyReport>>();

/** A report is read from disk once for each window, whoever asks for it first. */
export function reportOf(study: StudyRecord): Promise<StudyReport> {
  const key = keyOfStudy(study);
  const known = openReports.get(key);
  if (known) return Promise.resolve(known);
  const beginning = beginnings.get(key) ?? begin(study).finally(() => beginnings.delete(key));
  beginnings.set(key, beginning);
  return beginning;
}

/** Takes over what another window saved, unless there is newer text here. */
export async function hearSaved(uid: string): Promise<void> {
  const held = openReports.get(uid);
  if (!held || held.unsaved) return;
  const before = held.report;
  const read = await readReport(uid);
  if (!read || held.unsaved || held.report !== before) return;
  Object.assign(held, { stored: read.report, updated: read.updated });
  takeOther(held, read.report);
}

/** Offers to turn the report to the study that the doctor looks at. */
function drawTurn(study: StudyRecord | undefined): void {
  const active = shownStudy();
  const isApart = active !== study;
  ui.turn.hidden = !isApart;
  ui.study.parentElement?.classList.toggle('apart', isApart);
  if (isApart && active) setLabel(ui.turnDate, studyDay(active));
}

/** The study has another side or region, say. A report in which the doctor has done nothing begins anew. */
export function followCorrection(study: StudyRecord): void {
  if (isOpen()) drawStudyLine();
  const held = openReports.get(keyOfStudy(study));
  if (held && isUntouched(held)) {
    const begun = newReport(guessTemplate(panel.templates, study));
    held.stored = begun;
    takeOther(held, begun);
  } else if (held === panel.shown) {
    answerChoices('program');
    publishCurrent();
  }
}

/** The line names the patient of the text below it, also while the next one's report is on its way. */
function drawStudyLine(): void {
  const study = panelStudy();
  drawTurn(study);
  if (panel.shown && (!study || panel.shown.key !== keyOfStudy(study))) return;
  const line = study ? studyLine(study) : T('Нет открытого исследования');
  if (ui.study.textContent !== line) ui.study.textContent = line;
}

export function showReport(held: StudyReport | null): void {
  if (panel.shown) endTypingIn(ui.root);
  void saveNow();
  panel.shown = held;
  if (held) reportOn(held.key);
  Object.assign(panel, { active: held ? firstSection(held.report) : 0, chosen: false });
  drawStudyLine();
  showSections();
  publishCurrent();
  if (held) bringTypedBack(held);
}

/** Each wait may end with the doctor somewhere else; the caller then tries again. */
async function turnTo(study: StudyRecord | undefined, hide: () => void): Promise<void> {
  const key = wantedKey();
  const stillWanted = () => isOpen() && wantedKey() === key;
  const wasShowing = panel.shown !== null;
  if (wasShowing) await turnAway();
  if (!stillWanted()) return;
  keepTyped();
  // Nothing of the previous patient stays on the screen while the next report is read.
  if (wasShowing) showReport(null);
  if (!study) return;
  const routed = wasShowing && (await monitorLink.routeReport(study.uid, 'show'));
  if (!stillWanted()) return;
  if (routed) return hide();
  const held = await reportOf(study);
  if (stillWanted()) showReport(held);
}

/** The doctor goes on with the report of the study that is being looked at. */
export function turnToActive(hide: () => void): Promise<void> {
  const study = shownStudy();
  if (study) reportOn(keyOfStudy(study), true);
  return render(hide);
}

let turning: Promise<void> | null = null;

/** Resolves when the panel shows the study of the active viewport. `hide` is for a report that went to the other monitor. */
export function render(hide: () => void): Promise<void> {
  const isBehind = () => isOpen() && panel.shown?.key !== wantedKey();
  async function catchUp(): Promise<void> {
    try {
      while (isBehind()) await turnTo(panelStudy(), hide);
    } catch (error) {
      console.error(error);
      tell('Не удалось прочитать сохранённое описание или шаблоны. Закройте панель и откройте её снова');
    } finally {
      turning = null;
    }
  }
  if (isOpen()) drawStudyLine();
  if (isBehind()) turning ??= catchUp();
  return turning ?? Promise.resolve();
}
