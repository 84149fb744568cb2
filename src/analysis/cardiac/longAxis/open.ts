/*
 * Opens the long-axis window on a study, or tells the user that it holds no suitable cine. The
 * cines are listed, prepared and restored from storage before the session and its window are
 * built, so nothing is shown half read. The waits leave time for the user to go elsewhere, so
 * `isWanted` is asked again before the window is built, and a stale opening ends quietly.
 */
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../../viewer/display/app.ts';
import { isOpenElsewhere, workOn } from '../../../viewer/launcher/openWork.ts';
import { guessViews, longAxisCines } from '../series/longAxisCines.ts';
import { prepareCine } from '../series/preparedCine.ts';
import { beginOpening, openKind } from '../shared/cardiacWindow.ts';
import { NOT_LOADED } from '../shared/storedResults.ts';
import { Vurare } from '../vurare.program.ts';
import { LaxSession } from './state/session.ts';
import { restore } from './state/stored.ts';
import { buildWindow } from './view/window.ts';

export async function open(series: SeriesRecord | null, study: StudyRecord | null | undefined): Promise<void> {
  const listed = study ? longAxisCines([study]) : [];
  if (!study || !listed.length)
    return showStatus(
      'Длинные оси: в исследовании не найдено кино по длинной оси (одна плоскость, фазы сердечного цикла)',
    );
  const isWanted = beginOpening();
  if ((await isOpenElsewhere(workOn('lax', study))) || !isWanted()) return;
  showStatus('Длинные оси: читаю серии…');
  // Asked now: the short-axis analysis ends when this window takes its place.
  const saxReference = openKind() === 'sax' ? await Vurare.referencePhases(study, true) : null;
  const reading = Promise.all(guessViews(listed).map(prepareCine));
  const cines = await Progress.track('lax', 'Чтение длинных осей', reading);
  const readable = await Promise.all(cines.map(restore));
  showStatus('');
  // The study may have been closed during the reading, so it is looked up again by its uid.
  if (!isWanted() || !app.studies.some(({ uid }) => uid === study.uid)) return;

  // The series that was asked for comes first, then a four-chamber view, then whatever is listed
  // first.
  const first = cines.find(({ s }) => s === series) ?? cines.find(({ view }) => view === '4ch') ?? cines[0]!;
  const session = new LaxSession(cines, first, saxReference ?? null);
  buildWindow(session);
  session.refresh();
  // Only an explicit false from `restore` counts as stored work that did not load.
  if (readable.includes(false)) session.note(NOT_LOADED, true);
}
