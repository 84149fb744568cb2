/**
 * Brings a study back as the doctor left it: viewports, slices, brightness, links. Whoever turns the window to a study
 * that was read before does it here.
 */

import { latestOnly } from '../../../base/latestOnly.ts';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { resolveSavedSeries, type SavedSeries } from '../../../dicom/recognising/savedSeries.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref } from '../../../kit/preferences/preferences.ts';
import { use } from '../../../kit/registry.ts';
import { noticeButton, noticeClose, showNotice } from '../../../kit/status/noticeCard.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { applyGridSizes } from '../../display/grid/splitters.ts';
import { leaveEveryMode } from '../../display/modes.ts';
import { allSeries, studyOf } from '../../display/openStudies.ts';
import { isXrayPreset } from '../../display/presets/applyPreset.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import { whileShown } from '../../display/shown.ts';
import type { Viewport } from '../../display/viewport.ts';
import { showStudy } from '../showStudy.ts';
import { beginReading, isLastRead, lastRead, studyBeingRead } from './readingOrder.ts';
import {
  fittingSizes,
  keepForLater,
  keptForLater,
  knownLinks,
  knownView,
  type SessionRecord,
  type SessionWindow,
  snapshot,
} from './sessionRecord.ts';
import { pruneRecords, readRecord, removeRecord, writeRecord } from './sessionStorage.ts';

/** With the way to the disk, an arrangement is safe within two seconds. */
const SAVE_EVERY_MS = 1500;
const NOTICE = 'session';
const NOTICE_MS = 8000;

/** The study and the text of the last record written, without its time. */
let written = '';
let restoring = false;
const restores = latestOnly();

const showsOtherWork = () =>
  app.opening || app.analysisWindow || app.tool || app.liver || app.monitorView || app.compare || app.preMirror;

/** Viewports that show something else than a study being read keep its record as it was. */
const isReading = () => !(showsOtherWork() || app.mpr3d || use('isReformatting')?.());

/** The planes come back on top of what was read before them. */
function savePlanes(): void {
  const planes = restoring || showsOtherWork() ? null : use('planesAsTheyStand')?.();
  const record = planes && readRecord(planes.study);
  if (!record) return;
  const text = JSON.stringify(planes);
  if (text === written) return;
  written = text;
  writeRecord(planes.study, JSON.stringify({ ...record, at: Date.now(), planes }));
}

/**
 * Another study in one of the viewports is a guest there: its own record stays as it was left. False when the study being
 * read would not come back as it stands.
 */
export function saveSession(): boolean {
  savePlanes();
  if (restoring || !isReading()) return false;
  const study = studyBeingRead();
  const record = snapshot();
  if (!record || !study || study.uid === UNKNOWN_UID || !takesOver(study, record)) return false;
  const { uid } = study;
  const text = uid + JSON.stringify({ ...record, at: 0 });
  if (text === written) return true;
  written = text;
  writeRecord(uid, JSON.stringify(record));
  return true;
}

const filled = ({ vps }: SessionRecord) => vps.filter(Boolean).length;

/**
 * A series dragged into the only viewport of another study doesn't turn the window to its own study, whose arrangement
 * is kept until the doctor arranges as much anew.
 */
function takesOver(study: StudyRecord, record: SessionRecord): boolean {
  if (isLastRead(study)) return true;
  const left = readRecord(study.uid);
  if (left && filled(left) > filled(record)) return false;
  beginReading(study);
  return true;
}

export function forgetSession(uid: string): void {
  if (app.analysisWindow || app.monitorView) return;
  removeRecord(uid);
  written = '';
}

function recordOf(uid: string): SessionRecord | null {
  if (app.analysisWindow || app.monitorView || loadPref('kvt_session_restore', '1') === '0') return null;
  return uid === UNKNOWN_UID ? null : readRecord(uid);
}

export const hasSession = (uid: string): boolean => recordOf(uid) !== null;

interface Left {
  study: StudyRecord;
  record: SessionRecord;
  /** Viewport by viewport, the series that are open. */
  found: (SavedSeries | null)[];
}

/** How a study was left; null when nothing of it can be brought back. */
function leftAs(study: StudyRecord): Left | null {
  const record = recordOf(study.uid);
  const found = record?.vps.map(findSeries) ?? [];
  return record && found.some(isOf(study)) ? { study, record, found } : null;
}

const isOf = (study: StudyRecord) => (saved: SavedSeries | null | undefined) =>
  !!saved && studyOf(saved.series) === study;

/** For a study that is being opened. False when there is nothing to bring back. */
export async function restoreSession(study: StudyRecord): Promise<boolean> {
  const left = leftAs(study);
  if (!left) return false;
  if (await bringAllBack(left)) showRestored(study, left.record.at);
  return true;
}

/**
 * Goes back to the one of these open studies that was read last, `flat` without its planes. False when none of them was
 * read before.
 */
export function returnToStudy(studies: readonly StudyRecord[], { flat = false } = {}): boolean {
  const read = studies.filter(leftAs);
  const study = lastRead(read) ?? read[0];
  const left = study && leftAs(study);
  if (!left) return false;
  (flat ? bringBack(left) : bringAllBack(left)).catch(reportError);
  return true;
}

async function bringAllBack(left: Left): Promise<boolean> {
  if (!(await bringBack(left))) return false;
  if (left.record.planes) await use('showSavedPlanes')?.(left.record.planes);
  return true;
}

/** A viewport was left empty since its series was not open, and now it is. */
export const canFillGaps = (): boolean =>
  app.viewports.some((viewport) => !viewport.series && findSeries(keptForLater(viewport)));

function findSeries(saved: SessionWindow | null): SavedSeries | null {
  if (!saved) return null;
  const byUid = new Map(allSeries().map((series) => [series.uid, series]));
  const found = resolveSavedSeries(byUid, saved.series, saved.index);
  const reformatted = saved.orientation !== 'native' || saved.slab;
  return found?.legacyNativeOnly && reformatted ? null : found;
}

/** False when the doctor went on to another study before all volumes were built. */
async function bringBack({ study, record, found }: Left): Promise<boolean> {
  const stillWanted = restores.begin();
  restoring = true;
  try {
    leaveEveryMode();
    const links = linksAfter(record);
    // Drawing one restored viewport must not change the next.
    use('clearWindowLinks')?.();
    setLayout(record.layout, { keepEmpty: true });
    Object.assign(app, fittingSizes(record));
    applyGridSizes();
    const viewports = [...app.viewports];
    for (const [place, viewport] of viewports.entries()) {
      const series = found[place];
      if (series) showSaved(viewport, record.vps[place]!, series);
      else {
        viewport.clear();
        keepForLater(viewport, record.vps[place]);
      }
    }
    beginReading(study);
    if (record.hang) app.hang = { ...record.hang, study };
    viewerEvents.emit('hangChanged');
    // The series that was active may be closed by now, or a guest's: the doctor turns to this study.
    const isOwn = isOf(study);
    setActive(viewports[isOwn(found[record.active]) ? record.active : found.findIndex(isOwn)]!);
    for (const [place, viewport] of viewports.entries()) {
      if (found[place]) await reformat(viewport, record.vps[place]!, found[place], stillWanted);
      if (!stillWanted()) return false;
    }
    for (const [place, viewport] of viewports.entries()) layOver(viewport, record.vps[place]);
    restoreLinks(links);
    return true;
  } finally {
    if (stillWanted()) restoring = false;
  }
}

type Links = Pick<SessionRecord, 'autoWindowLinks' | 'lastWindowLinks' | 'sync' | 'link'>;

/** On two monitors the links belong to both windows, and stay when one of them turns to another study. */
function linksAfter(record: SessionRecord): Links {
  const { autoWindowLinks, lastWindowLinks, sync, link } = app;
  return use('MonitorLink')?.paired ? { autoWindowLinks, lastWindowLinks, sync, link: { ...link } } : record;
}

function restoreLinks({ autoWindowLinks, lastWindowLinks, sync, link }: Links): void {
  if (typeof autoWindowLinks === 'boolean') app.autoWindowLinks = autoWindowLinks;
  const links = knownLinks(lastWindowLinks);
  if (links.length) app.lastWindowLinks = links;
  if (sync) use('setLink')?.('slices', true);
  for (const kind of ['mm', 'zoom', 'wl'] as const) if (link?.[kind]) use('setLink')?.(kind, true);
  refreshUi();
  drawAll();
}

async function reformat(
  viewport: Viewport,
  saved: SessionWindow,
  found: SavedSeries,
  stillWanted: () => boolean,
): Promise<void> {
  const { orientation, slab } = saved;
  if (orientation === 'native' && !slab) return;
  const asked = () => stillWanted() && viewport.series === found.series;
  viewport.obl = saved.obl ?? null;
  if (asked() && orientation !== 'native') await viewport.setOrientation(orientation);
  if (asked() && slab) await viewport.setSlab(slab.mode, slab.mm ?? Number.POSITIVE_INFINITY);
  if (asked()) placeSaved(viewport, saved, found);
}

function showSaved(viewport: Viewport, saved: SessionWindow, found: SavedSeries): void {
  viewport.setSeries(found.series);
  if (saved.orientation === 'native' && !saved.slab) placeSaved(viewport, saved, found);
}

function placeSaved(viewport: Viewport, saved: SessionWindow, { series, index }: SavedSeries): void {
  const same = saved.image ? series.images.findIndex((image) => imageName(image) === saved.image) : -1;
  viewport.index = Math.max(0, Math.min(same < 0 ? index : same, (viewport.stack?.count ?? 1) - 1));
  Object.assign(viewport.view, knownView(viewport.view, saved.view));
  if (saved.awaits) viewport.applyPreset(saved.awaits);
  else {
    // The saved brightness stands; a preset of the doctor's may mean another one by now.
    viewport.preset = saved.preset === 'file' || isXrayPreset(saved.preset) ? saved.preset : 'custom';
    viewport.pendingPreset = null;
  }
  viewport.draw();
}

function layOver(viewport: Viewport, saved: SessionWindow | null | undefined): void {
  const over = saved?.overlay;
  const series = over && viewport.series && allSeries().find(({ uid }) => uid === over.series);
  if (series) void use('Fusion')?.start(viewport, series, over.settings);
}

/** For a study that the doctor reads already. As soon as this is kept, it takes the place of how he had left the study. */
export function offerSession(study: StudyRecord): void {
  const record = recordOf(study.uid);
  if (!record) return;
  const goBack = () => {
    writeRecord(study.uid, JSON.stringify(record));
    restoreSession(study).catch(reportError);
  };
  showNotice({
    kind: NOTICE,
    ms: NOTICE_MS,
    holds: whileShown(study),
    content: [
      noticeClose(NOTICE),
      el('b', { textContent: 'Исследование открыто целиком' }),
      noticeButton(NOTICE, 'Вернуть прежние окна', goBack),
    ],
  });
}

const timeText = (at: number) =>
  new Date(at).toLocaleString('ru', { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });

function showRestored(study: StudyRecord, at: number): void {
  const startAgain = () => {
    forgetSession(study.uid);
    // They came back with the arrangement, and would keep the new one at its place.
    if (!use('MonitorLink')?.paired) use('clearWindowLinks')?.();
    showStudy(study);
    refreshUi();
  };
  const when = at ? ` (${timeText(at)})` : '';
  showNotice({
    kind: NOTICE,
    ms: NOTICE_MS,
    holds: whileShown(study),
    content: [
      noticeClose(NOTICE),
      el('b', { textContent: 'Продолжаем с того места, где остановились' }),
      el('div', { className: 'quiet', textContent: `Окна, срезы и яркость — как было${when}` }),
      noticeButton(NOTICE, 'Начать заново', startAgain),
    ],
  });
}

export function startSession(): void {
  pruneRecords();
  for (const event of ['beforeStudyClosed', 'beforeTurningAway', 'beforeSeriesPick'] as const)
    viewerEvents.on(event, saveSession);
  viewerEvents.on('studyShown', () => {
    const study = studyBeingRead();
    if (study) beginReading(study);
  });
  setInterval(saveSession, SAVE_EVERY_MS);
  addEventListener('pagehide', saveSession);
  document.addEventListener('visibilitychange', saveSession);
}
