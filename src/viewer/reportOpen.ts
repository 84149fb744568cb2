import { app } from '../display/app.ts';
import { studyHeading } from '../display/names.ts';

let reported = '';

/** Tells the main process which studies are open here, and names the window after the one being read. */
export function reportOpen(): void {
  const uids = app.studies.map(({ uid }) => uid);
  if (uids.join() !== reported) {
    reported = uids.join();
    void api.viewer.report(uids);
  }
  const study =
    app.studies.find(({ series }) => app.active?.series && series.includes(app.active.series)) ?? app.studies[0];
  const { name, date } = study ? studyHeading(study) : { name: '', date: '' };
  document.title = [name, date, 'Quillora'].filter(Boolean).join(' · ');
}
