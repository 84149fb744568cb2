/** When reports are saved, and what the paste key gets of them. */
import { UNKNOWN_UID } from '../../base/records/images.ts';
import type { ReportParts } from '../../base/records/report.ts';
import { keyOfStudy, personKey } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { setUnsaved, type UnsavedWork } from '../../kit/unsavedWork.ts';
import { tell, ui } from '../elements/elements.ts';
import { extensions, reportEvents } from './extensions.ts';
import { joinReports } from './joinReports.ts';
import { leavingSections } from './leaving.ts';
import { fileOf, reportOfFile } from './openReport.ts';
import { panelStudy } from './panelStudy.ts';
import { collect, confirmedContent } from './sections.ts';
import { finishedParts } from './sectionText.ts';
import { panel, SETTINGS, type StudyReport } from './state.ts';

const QUIET_MS = 600;

/** Every report that this window has opened, by the key of its study. */
export const openReports = new Map<string, StudyReport>();

let timer = 0;
let lastWrite: Promise<boolean> = Promise.resolve(true);

/** The finished text of the shown report. */
export function parts(): ReportParts {
  collect();
  return finishedParts(leavingSections(), loadPref(SETTINGS.head, ''), confirmedContent());
}

/** The paste key gets what copying would give without a question, and never a text that is not on the screen. */
export function publishCurrent(): void {
  const { shown } = panel;
  const study = panelStudy();
  if (!shown || !study || shown.key !== keyOfStudy(study)) return;
  collect();
  const why = ui.sections.checkVisibility()
    ? (extensions.drafts?.whyHeld(shown.report) ?? '')
    : T('Описание ещё не написано: его текст не показан на экране.');
  api.report.current(why ? null : parts(), shown.key, why, personKey(study));
}

/** After every edit of the shown report, typed or made by the program. */
export function changed(): void {
  const { shown } = panel;
  if (!shown) return;
  collect();
  shown.unsaved = true;
  setUnsaved(unsavedReports, true);
  // What the doctor has to look at is not pasted in the meantime.
  if (shown.report.raw || shown.report.asm || extensions.drafts?.isStale(shown.report)) publishCurrent();
  clearTimeout(timer);
  timer = window.setTimeout(saveNow, QUIET_MS);
  reportEvents.emit('changed', shown.report);
}

/** After the program changed a report that the doctor had left for another patient's. */
export function changedUnseen(held: StudyReport): void {
  held.unsaved = true;
  setUnsaved(unsavedReports, true);
  void saveNow();
}

/** Another window saved this report after this one had read it: what both wrote stands in it from now on. */
async function join(held: StudyReport): Promise<boolean> {
  const file = await api.report.load(held.uid);
  const other = file && 'sections' in file ? reportOfFile(file) : null;
  if (!file || !('sections' in file) || !other) return false;
  if (held === panel.shown) collect();
  const stored = { ...fileOf(other), updated: file.updated };
  const { version, updated, ...joined } = joinReports(held.stored, fileOf(held.report), stored);
  held.stored = structuredClone(stored);
  Object.assign(held.report, joined);
  reportEvents.emit('joined', held);
  return true;
}

async function write(held: StudyReport, seen: number | null = held.stored.updated): Promise<boolean> {
  const file = structuredClone(fileOf(held.report));
  const saved = await api.report.save(held.uid, file, seen);
  if (saved === true) held.stored = file;
  if (saved !== 'behind') return saved;
  // Without the other's text there is nothing to keep.
  return (await join(held)) ? write(held) : write(held, null);
}

async function save(held: StudyReport): Promise<boolean> {
  held.unsaved = false;
  const saved = await write(held).catch((error) => {
    console.error(error);
    return false;
  });
  if (saved) return true;
  held.unsaved = true;
  tell(
    held.uid === UNKNOWN_UID
      ? 'В файлах нет UID исследования: описание не сохраняется. Скопируйте текст'
      : 'Описание не сохранилось: оно слишком большое (вставлена картинка?) или диск недоступен. Скопируйте текст',
  );
  return false;
}

/** What of a report without a UID has left by the clipboard or Word: that text is not lost with the window. */
const handedOut = new WeakMap<StudyReport, string>();
const contentOf = ({ report }: StudyReport) => JSON.stringify({ ...fileOf(report), updated: 0 });

const hasUnsaved = () =>
  [...openReports.values()].some((held) => held.unsaved && handedOut.get(held) !== contentOf(held));

/** Such a report can't be saved, so the doctor is asked about it only while it has not been taken anywhere. */
export function noteHandedOut(held: StudyReport): void {
  if (held.uid !== UNKNOWN_UID) return;
  handedOut.set(held, contentOf(held));
  setUnsaved(unsavedReports, hasUnsaved());
}

/** Of all the window's reports, also those of patients who are no longer on the screen. */
const unsavedReports: UnsavedWork = {
  async flush() {
    await saveNow();
    return !hasUnsaved();
  },
  mayClose: () =>
    askConfirmation(
      'Описание не удалось сохранить. Если закрыть окно сейчас, оно пропадёт. Скопируйте текст, если он нужен.',
      'Закрыть без сохранения',
    ),
};

/** Saves what waits, also what failed before. Resolves to whether all of it is on disk. */
export function saveNow(): Promise<boolean> {
  clearTimeout(timer);
  if (panel.shown?.unsaved) publishCurrent();
  // A report without a UID can never be saved: the doctor hears that while writing it, not with every later one.
  const waiting = [...openReports.values()].filter(
    (held) => held.unsaved && (held === panel.shown || held.uid !== UNKNOWN_UID),
  );
  if (!waiting.length) return lastWrite;
  const writing = Promise.all(waiting.map(save)).then((results) => {
    if (lastWrite === writing) setUnsaved(unsavedReports, hasUnsaved());
    return results.every(Boolean);
  });
  lastWrite = writing;
  return writing;
}
