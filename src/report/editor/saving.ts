/** When reports are saved, and what the paste key gets of them. */
import { UNKNOWN_UID } from '../../base/records/images.ts';
import type { ReportParts } from '../../base/records/report.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { tell, ui } from '../elements/elements.ts';
import { extensions, reportEvents } from './extensions.ts';
import { leavingSections } from './leaving.ts';
import { fileOf } from './openReport.ts';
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
  api.report.current(why ? null : parts(), shown.key, why);
}

/** After every edit of the shown report, typed or made by the program. */
export function changed(): void {
  const { shown } = panel;
  if (!shown) return;
  collect();
  shown.unsaved = true;
  // What the doctor has to look at is not pasted in the meantime.
  if (shown.report.raw || shown.report.asm || extensions.drafts?.isStale(shown.report)) publishCurrent();
  clearTimeout(timer);
  timer = window.setTimeout(saveNow, QUIET_MS);
  reportEvents.emit('changed', shown.report);
}

async function save(held: StudyReport): Promise<boolean> {
  held.unsaved = false;
  const saved = await api.report.save(held.uid, fileOf(held.report)).catch((error) => {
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

/** Saves what waits, also what failed before. Resolves to whether all of it is on disk. */
export function saveNow(): Promise<boolean> {
  clearTimeout(timer);
  if (panel.shown?.unsaved) publishCurrent();
  // A report without a UID can never be saved: the doctor hears that while writing it, not with every later one.
  const waiting = [...openReports.values()].filter(
    (held) => held.unsaved && (held === panel.shown || held.uid !== UNKNOWN_UID),
  );
  if (waiting.length) lastWrite = Promise.all(waiting.map(save)).then((results) => results.every(Boolean));
  return lastWrite;
}
