/*
 * Turns a study's phase-contrast groups into a window with flow measurements. The groups are read
 * into planes, the planes measured along a single direction get their stored state back, and a
 * session over them goes to the window, which then shows its notes. Another opening can overtake
 * this one while it waits, so the window is built only after a last look at whether it is still
 * wanted.
 */
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../../viewer/display/app.ts';
import { withPinned } from '../../../viewer/display/pixels/pixelCache.ts';
import { isOpenElsewhere, workOn } from '../../../viewer/launcher/openWork.ts';
import { flowGroups } from '../series/flowGroups.ts';
import { beginOpening } from '../shared/cardiacWindow.ts';
import { NOT_LOADED } from '../shared/storedResults.ts';
import { planesOf } from './state/planes.ts';
import { FlowSession } from './state/session.ts';
import { restore } from './state/stored.ts';
import { buildWindow } from './view/window.ts';

const SEVERAL_DIRECTIONS =
  'Потоки: в этой серии скорость измерена сразу по нескольким осям, и по файлам не видно, какая из них поперёк среза. Поток по ней не посчитать.';

export async function open(series: SeriesRecord | null, study: StudyRecord | null | undefined): Promise<void> {
  const groups = study ? flowGroups(study) : [];
  if (!study || !groups.length)
    return showStatus(
      'Потоки: в исследовании не найдено серии с измерением потока (фазовый контраст по фазам сердечного цикла)',
    );
  const isWanted = beginOpening();
  if ((await isOpenElsewhere(workOn('flow', study))) || !isWanted()) return;
  showStatus('Потоки: читаю серии…');
  const reading = withPinned(groups.flat(), () => planesOf(groups));
  const read = await Progress.track('flow', 'Чтение серий потока', reading);
  // The others stay in `read`, so that a study with nothing but multi-directional planes gets a
  // different message from one without velocity images.
  const planes = read.filter(({ directions }) => directions === 1);
  const restored = await Promise.all(planes.map(restore));
  showStatus('');
  // The study may have been closed during the reading, so its uid is looked up again among the
  // loaded ones.
  if (!isWanted() || !app.studies.some(({ uid }) => uid === study.uid)) return;
  if (!planes.length)
    return showStatus(
      read.length ? SEVERAL_DIRECTIONS : 'Потоки: не удалось найти изображения скорости в серии с фазовым контрастом',
    );

  // A magnitude series leads to the plane that it lies in.
  const ofSeries = groups.find((images) => images.some((image) => series?.images.includes(image)));
  // The plane whose first velocity image belongs to the given series wins, then one of the same
  // group, and failing both the first plane.
  const first =
    planes.find(({ vel }) => series?.images.includes(vel[0]!)) ?? planes.find(({ vel }) => ofSeries?.includes(vel[0]!));
  const session = new FlowSession(planes, first ?? planes[0]!);
  buildWindow(session, study);
  const saved = restored.find((one) => one.saved)?.saved;
  const when = saved && new Date(saved).toLocaleString('ru');
  session.refresh(when ? `Контуры восстановлены (сохранены ${when}). Щелчок по сосуду обведёт его заново.` : undefined);
  const refused = read.find(({ directions, vel }) => directions > 1 && series?.images.includes(vel[0]!));
  if (refused) session.note(SEVERAL_DIRECTIONS, true);
  if (restored.some(({ failed }) => failed)) session.note(NOT_LOADED, true);
}
