/** An open study grows while a scanner sends it, and the window says that there is more to come. */
import { showHint, showStatus, statusText } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { shownStudy, studiesInView } from '../../viewer/display/openStudies.ts';
import { onOtherStudy } from '../../viewer/display/shown.ts';
import { loadPaths } from '../../viewer/workspace/loading/loadPaths.ts';

export const CORRECTED = 'Исследование пришло заново с исправленными данными';
const MORE_TO_COME = 'Исследование ещё приходит: новые снимки появятся здесь сами';

/** Open studies of which images have come that this window doesn't have yet. */
const arriving = new Set<string>();

const isOpen = (studyUid: string) => app.studies.some(({ uid }) => uid === studyUid);

async function takeIn(studyUid: string, files: string[]): Promise<void> {
  const wasTold = statusText() === MORE_TO_COME;
  arriving.delete(studyUid);
  const added = await loadPaths(files, { appendStudy: studyUid });
  if (added && wasTold) showStatus(`Добавлено снимков: ${added}`);
}

async function renew(studyUid: string, files: string[]): Promise<void> {
  const renewed = await loadPaths(files, { appendStudy: studyUid, renew: true });
  // Of a study that stands behind the line would be taken for the one being read.
  if (renewed && studiesInView().some(({ uid }) => uid === studyUid)) showStatus(CORRECTED);
}

/** Of other patients' studies that still arrive the line says nothing. */
const isShownArriving = () => arriving.has(shownStudy()?.uid ?? '');

function tellArriving(): void {
  if (isShownArriving()) showHint(MORE_TO_COME, isShownArriving);
}

export function followArrivingImages(): void {
  api.net.onProgress(({ studyUid }) => {
    if (arriving.has(studyUid) || !isOpen(studyUid)) return;
    arriving.add(studyUid);
    tellArriving();
  });
  onOtherStudy(tellArriving);
  api.db.onRenewed((uid, files) => void renew(uid, files));
  api.pacs.onFiles((uid, files) => void takeIn(uid, files));
}
