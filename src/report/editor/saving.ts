/** When reports are saved, and what the paste key gets of them. */
import { pauseTimer } from '../../base/pauseTimer.ts';
import { UNKNOWN_UID } from '../../base/records/images.ts';
import { keyOfStudy, personKey } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { setUnsaved, type UnsavedWork } from '../../kit/unsavedWork.ts';
import { studyHeading } from '../../viewer/display/names.ts';
import { flush as saveMarks } from '../../viewer/notes/saving.ts';
import { type By, change, documentEvents, takeOver } from '../document/changes.ts';
import { tell, ui } from '../elements/elements.ts';
import { whyHeld } from '../review/questions.ts';
import { joinReports } from './joinReports.ts';
import { finishedReport, leavingReadyText } from './leaving.ts';
import { fileOf, type OpenReport, reportOfFile } from './openReport.ts';
import { panelStudy } from './panelStudy.ts';
import { reportEvents } from './reportEvents.ts';
import { drawSections, renderTemplateName } from './sections.ts';
import { panel, type StudyReport } from './state.ts';

const QUIET_MS = 600;
/** Until a report that the disk refused is tried again. */
const RETRY_MS = 5000;

/** Every report that this window has opened, by the key of its study. */
export const openReports = new Map<string, StudyReport>();

const timer = pauseTimer(saveNow);
/** The paste key may be pressed right after the last letter, which is drawn first. */
const publishing = pauseTimer(publishCurrent);
/** What waits has failed before, and the doctor was told. */
let retrying = false;
/** He was told so last, whatever he has written since. */
let saysFailed = false;
let saving: Promise<boolean> = Promise.resolve(true);

/** The doctor has done nothing in it yet, on no day: nobody has read its ready text. */
export const isUntouched = ({ updated, unsaved }: StudyReport): boolean => !updated && !unsaved;

/** The paste key gets what copying would give without a question, and never a text that is not on the screen. */
export function publishCurrent(): void {
  const { shown } = panel;
  const study = panelStudy();
  if (!shown || !study || shown.key !== keyOfStudy(study)) return;
  const why = ui.sections.checkVisibility()
    ? isUntouched(shown)
      ? T('В описании пока только готовый текст. Прочитайте его и нажмите «Копировать описание».')
      : whyHeld(shown)
    : T('Описание ещё не написано: его текст не показан на экране.');
  api.report.current(why ? null : finishedReport(), shown.key, why, personKey(study), studyHeading(study).name);
}

/** After every edit, typed or made by the program, also of a report that the doctor has left for another patient's. */
function edited(held: StudyReport, by: By): void {
  if (by === 'screen') {
    if (held === panel.shown) show();
    return;
  }
  held.unsaved = true;
  setUnsaved(unsavedReports, true);
  if (held !== panel.shown) {
    void saveNow();
    return;
  }
  panel.chosen = false;
  publishing.ask(0);
  retrying = false;
  timer.ask(QUIET_MS);
  show();
}

function show(): void {
  drawSections();
  reportEvents.emit('changed');
}

/** Another window saved this report after this one had read it: what both wrote stands in it from now on. */
async function join(held: StudyReport): Promise<boolean> {
  const file = await api.report.load(held.uid);
  const other = file && 'sections' in file && reportOfFile(file);
  if (!other) return false;
  const joined = joinReports(held.stored, held.report, other);
  Object.assign(held, { stored: other, updated: file.updated });
  takeOther(held, joined);
  return true;
}

/** Shows what another window wrote, around the caret. */
export function takeOther(held: StudyReport, report: OpenReport): void {
  takeOver(held, report);
  if (held !== panel.shown) return;
  renderTemplateName();
  reportEvents.emit('replaced');
  publishCurrent();
}

/** The shown report leaves the panel: handed out again, it says the same. Without a UID it doesn't outlast the program. */
export function keepReadyText(): void {
  const { shown } = panel;
  if (!shown || shown.uid === UNKNOWN_UID) return;
  const handedOut = leavingReadyText();
  if (JSON.stringify(handedOut) === JSON.stringify(shown.report.handedOut)) return;
  change(shown, (report) => Object.assign(report, { handedOut }), 'program');
  void saveNow();
}

/** The paste key took the report. What the doctor has to look at by now is not settled by that. */
export function notePasted(study: string): void {
  const { shown } = panel;
  if (shown?.key === study && !whyHeld(shown)) keepReadyText();
}

async function write(held: StudyReport, seen: number | null = held.updated): Promise<boolean> {
  // Another window that hears of a number before its measurement would take that for removed.
  await saveMarks();
  const { report } = held;
  const file = fileOf(report);
  const saved = await api.report.save(held.uid, file, seen);
  if (saved === true) Object.assign(held, { stored: report, updated: file.updated, unsaved: held.report !== report });
  if (saved !== 'behind') return saved;
  // Without the other's text there is nothing to keep.
  return (await join(held)) ? write(held) : write(held, null);
}

/** The report counts as unsaved until it is on disk, so that nothing that another window saves takes its place before. */
async function save(held: StudyReport): Promise<boolean> {
  const saved = await write(held).catch((error) => {
    console.error(error);
    if (held.uid !== UNKNOWN_UID) timer.ask(RETRY_MS);
    return false;
  });
  if (saved) {
    if (held.unsaved) timer.ask(QUIET_MS);
    if (saysFailed) tell('Описание сохранено');
  } else if (!retrying)
    tell(
      held.uid === UNKNOWN_UID
        ? 'В файлах нет UID исследования: описание не сохраняется. Скопируйте текст'
        : 'Описание не сохранилось: оно слишком большое (вставлена картинка?) или диск недоступен. Скопируйте текст',
    );
  retrying = saysFailed = !saved;
  return saved;
}

const hasUnsaved = () => [...openReports.values()].some(({ unsaved }) => unsaved);

/** A report without a UID can't be saved. What has left by the clipboard or Word is not lost with the window. */
export function noteHandedOut(held: StudyReport): void {
  if (held.uid !== UNKNOWN_UID) return;
  Object.assign(held, { stored: held.report, updated: Date.now(), unsaved: false });
  setUnsaved(unsavedReports, hasUnsaved());
}

/** Of all the window's reports, also those of patients who are no longer on the screen. */
const unsavedReports: UnsavedWork = {
  async flush() {
    // The doctor may go on typing while it is written.
    while ((await saveNow()) && waitingReports().length);
    return !hasUnsaved();
  },
  mayClose: () =>
    askConfirmation(
      'Описание не удалось сохранить. Если закрыть окно сейчас, оно пропадёт. Скопируйте текст, если он нужен.',
      'Закрыть без сохранения',
    ),
};

/** A report without a UID can never be saved: the doctor hears that while writing it, not with every later one. */
const waitingReports = () =>
  [...openReports.values()].filter((held) => held.unsaved && (held === panel.shown || held.uid !== UNKNOWN_UID));

/** Saves what waits, also what failed before. Resolves to whether all of it is on disk. */
export function saveNow(): Promise<boolean> {
  timer.stop();
  if (panel.shown?.unsaved) publishCurrent();
  const waiting = waitingReports();
  if (!waiting.length) return saving;
  // Each save goes on from what the one before has stored.
  const turn = saving.then(async () => {
    const saved = await Promise.all(waiting.map((held) => !held.unsaved || save(held)));
    if (saving === turn) setUnsaved(unsavedReports, hasUnsaved());
    return saved.every(Boolean);
  });
  saving = turn;
  return turn;
}

documentEvents.on('edited', edited);
