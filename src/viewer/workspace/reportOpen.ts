import { recorded, T } from '../../i18n/language.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { apartInDay, studyHeading } from '../display/names.ts';
import { shownStudy, studyOf } from '../display/openStudies.ts';

let reported = '';
let named = '';

/** The window bears the name of the patient being read, also after the doctor went on to another one. */
function nameWindow(): void {
  const study = shownStudy();
  const { name, date } = study ? studyHeading(study) : { name: '', date: '' };
  const program = app.toolName && T(app.toolName);
  const title = [
    [program, name, date, study && apartInDay(study)].filter(Boolean).join(' · '),
    T('Quillora (Квиллора)'),
  ]
    .filter(Boolean)
    .join(' — ');
  if (title === named) return;
  named = title;
  document.title = recorded(title);
}

/** Tells the main process which studies are open here, the one being read first. */
export function reportOpen(): void {
  nameWindow();
  const shown = studyOf(app.active?.series);
  const uids = app.studies.map(({ uid }) => uid).sort((a, b) => Number(b === shown?.uid) - Number(a === shown?.uid));
  if (uids.join() === reported) return;
  reported = uids.join();
  void api.viewer.report(uids).then(() => viewerEvents.emit('studiesReported'));
}

export function startReportOpen(): void {
  viewerEvents.on('shownChanged', reportOpen);
}
