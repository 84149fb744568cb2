/** Closing studies: the work on them is saved, their memory freed. */

import { app } from '../display/app.ts';
import { forgetPixels, pixelCache } from '../display/pixels/pixelCache.ts';
import { refreshUi } from '../display/redraw.ts';
import { showStatus } from '../display/status.ts';
import { use } from '../kit/registry.ts';
import type { StudyRecord } from '../records/series.ts';
import { currentPatient, regroup } from './studySet.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    /** Sends unsaved notes; resolves to whether all were kept. */
    flushNotes(): Promise<boolean>;
    saveSession(): void;
    /** Lets go what a module keeps for a closed study; without one, for all. */
    forgetStudy(study?: StudyRecord): void;
    showPatient(patient: ReturnType<typeof currentPatient>): void;
  }
}

/** Tells when the doctor's notes could not be kept. */
async function saveWork(): Promise<boolean> {
  // Started but not yet awaited, so the session is saved in the same turn. Both calls are made
  // before saveWork hands back its promise, and callers may change app right after it.
  const saved = use('flushNotes')?.();
  use('saveSession')?.();
  // Without a notes module there is nothing to lose, which counts as saved.
  return (await saved) ?? true;
}

const closedText = (saved: boolean, more: string) =>
  saved ? `Исследование закрыто, работа сохранена${more}` : 'Исследование закрыто, но заметки сохранить не удалось';

export async function removeStudy(uid: string): Promise<void> {
  const study = app.studies.find((open) => open.uid === uid);
  if (!study) return;
  // The saving must begin before anything is taken out of app. Its result is awaited only for the
  // closing message, so the window does not wait for it.
  const saving = saveWork();
  // Also true when there are no images at all. The whole window is emptied then, and the database
  // window comes forward.
  if (app.images.every(({ studyUid }) => studyUid === uid)) {
    clearStudy('');
    void api.showBrowser('');
    showStatus(closedText(await saving, ''));
    return;
  }
  use('forgetStudy')?.(study);
  // Phases and the series of a b-group have uids of their own, so their turns are deleted one by
  // one.
  for (const series of study.series.flatMap((one) => [one, ...(one.phases ?? []), ...(one.bGroup ?? [])]))
    app.turns.delete(series.uid);
  // Has to come before the images are filtered below, or their pixels could no longer be found.
  for (const image of app.images) if (image.studyUid === uid) forgetPixels(image);
  if (app.compare?.studies.includes(study)) use('stopCompare')?.();
  app.selected = null;
  app.images = app.images.filter(({ studyUid }) => studyUid !== uid);
  regroup();
  use('renderSeriesList')?.();
  if (app.viewports.some(({ series }) => !series)) use('showPatient')?.(currentPatient());
  refreshUi();
  use('reportOpen')?.();
  showStatus(closedText(await saving, ' — откроется как было'));
}

/** Empties the window. */
export function clearStudy(message: string): void {
  document.getElementById('status')?.dispatchEvent(new Event('status-reset'));
  // Saved first, because the lines below empty what the notes and the session are about.
  void saveWork();
  use('setClean')?.(false);
  use('leaveOrtho')?.();
  use('stopCompare')?.();
  Object.assign(app, { images: [], studies: [], patients: [], locate: null, selected: null });
  use('forgetStudy')?.();
  app.measures.clear();
  app.turns.clear();
  // The byte count and the list of entries are reset together; a count left behind would charge
  // the empty cache for pixels it no longer holds.
  pixelCache.bytes = 0;
  pixelCache.lru.clear();
  for (const viewport of app.viewports) viewport.clear();
  use('renderSeriesList')?.();
  refreshUi();
  use('reportOpen')?.();
  showStatus(message);
}
