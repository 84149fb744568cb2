/** Closing studies: the work on them is saved, their memory freed. */

import { UNKNOWN_UID } from '../../base/records/images.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { seriesOfMeasureKey } from '../../dicom/recognising/savedSeries.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { setClean } from '../display/grid/enlarging.ts';
import { fillEmpty } from '../display/grid/fillEmpty.ts';
import { leaveModes } from '../display/modes.ts';
import { currentPatient, imagesOf, studiesInView } from '../display/openStudies.ts';
import { forgetPixels, pixelCache } from '../display/pixels/pixelCache.ts';
import { redrawOthers, refreshUi } from '../display/redraw.ts';
import { checkShown } from '../display/shown.ts';
import type { Viewport } from '../display/viewport.ts';
import { stopCompare } from './compare/comparison.ts';
import { regroup } from './regroup.ts';
import { studyBeingRead } from './session/readingOrder.ts';
import { returnToStudy } from './session/session.ts';
import { showPatient } from './stepping.ts';
import { forgetTurns } from './turns.ts';

/** Takes the changes at once; tells later whether the doctor's notes could be kept. */
async function saveWork(): Promise<boolean> {
  const saved = use('Notes')?.flush();
  viewerEvents.emit('beforeStudyClosed');
  try {
    return (await saved) ?? true;
  } catch (error) {
    console.error(error);
    return false;
  }
}

const NOT_SAVED = 'Исследование закрыто, но заметки сохранить не удалось';

/** Files without a study UID tell nobody which study is meant, unless there is only one. */
export async function removeStudy(uid: string): Promise<void> {
  const meant = app.studies.filter((study) => study.uid === uid);
  if (meant.length === 1 || (meant.length && uid !== UNKNOWN_UID)) await letGo(meant[0]!);
}

/** The doctor does. With its last study the second window of a pair goes, and the first one keeps its own. */
export async function closeStudy(study: StudyRecord): Promise<void> {
  if (app.studies.length === 1 && use('MonitorLink')?.secondary) window.close();
  else await letGo(study);
}

async function letGo(study: StudyRecord): Promise<void> {
  const notes = use('Notes');
  if (notes?.hasUnsaved(study.uid) && !(await notes.mayClose(study.uid))) return;
  if (!app.studies.includes(study)) return;
  const saving = saveWork();
  const last = app.studies.length === 1;
  if (last) {
    empty();
    // The second window of a pair waits for what the first one turns to.
    if (!use('MonitorLink')?.secondary) void api.showBrowser('');
  } else drop(study);
  const done = last
    ? 'Исследование закрыто, работа сохранена'
    : 'Исследование закрыто, работа сохранена — откроется как было';
  showStatus((await saving) ? done : NOT_SAVED);
}

/** Without a word, since another one comes. */
export function dropStudy(study: StudyRecord): void {
  void saveWork();
  if (app.studies.length === 1) empty();
  else drop(study);
}

function drop(study: StudyRecord): void {
  for (const key of app.measures.keys()) if (seriesOfMeasureKey(study, key)) app.measures.delete(key);
  forgetTurns(study);
  // A study that was only shown beside the one being read leaves it as it is.
  const turnsAway = app.compare?.studies.includes(study) || studyBeingRead() === study;
  const closed = new Set(imagesOf(study));
  for (const image of closed) {
    forgetPixels(image);
    // A read that is under way would bring them back.
    void image.loading?.then(() => forgetPixels(image));
  }
  if (app.compare?.studies.includes(study)) stopCompare();
  const viewports = app.viewports.filter(({ series }) => series && study.series.includes(series));
  app.selected = null;
  app.images = app.images.filter((image) => !closed.has(image));
  regroup();
  viewerEvents.emit('studyClosed');
  use('renderSeriesList')?.();
  const beside = studiesInView();
  if (!turnsAway || !returnToStudy(beside.length ? beside : app.studies)) refill(viewports);
  // Their headers and lines spoke of the closed study.
  redrawOthers(null);
  refreshUi();
}

/** Only the viewports that lost their study get something else: the others are being read. */
function refill(viewports: readonly Viewport[]): void {
  if (app.orthoVps?.some((viewport) => viewports.includes(viewport))) leaveModes('planes');
  const read = app.viewports.find(({ series }) => series);
  if (!read) showPatient(currentPatient());
  else if (!app.active?.series) setActive(read);
  fillEmpty(viewports);
}

function empty(): void {
  document.getElementById('status')?.dispatchEvent(new Event('status-reset'));
  setClean(false);
  leaveModes('planes');
  if (app.compare) stopCompare();
  Object.assign(app, { images: [], studies: [], patients: [], locate: null, selected: null, hang: null });
  checkShown();
  viewerEvents.emit('hangChanged');
  app.measures.clear();
  app.turns.clear();
  pixelCache.bytes = 0;
  pixelCache.lru.clear();
  for (const viewport of app.viewports) viewport.clear();
  viewerEvents.emit('studyClosed');
  use('renderSeriesList')?.();
  refreshUi();
}

/** Closes everything, unless that would lose marks which the doctor wants to keep. Tells whether it did. */
export async function closeAllStudies(message: string): Promise<boolean> {
  const notes = use('Notes');
  if (notes?.hasUnsaved() && !(await notes.mayClose())) return false;
  clearStudy(message);
  return true;
}

/** Closes everything at once. */
export function clearStudy(message: string): void {
  const saving = saveWork();
  empty();
  showStatus(message);
  void saving.then((saved) => saved || showStatus(NOT_SAVED));
}
