/** Brings a study back as the doctor left it: viewports, slices, brightness, links. */

import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { resolveSavedSeries, type SavedSeries } from '../../../dicom/recognising/savedSeries.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref } from '../../../kit/preferences/preferences.ts';
import { noticeButton, noticeClose, showNotice } from '../../../kit/status/noticeCard.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveEveryMode } from '../../display/modes.ts';
import { allSeries, studyOf } from '../../display/openStudies.ts';
import { isXrayPreset } from '../../display/presets/applyPreset.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { showStudy } from '../../studies/showStudy.ts';
import { clearWindowLinks, setLink } from '../links/setLink.ts';
import { knownLinks, knownView, type SessionRecord, type SessionWindow, snapshot } from './sessionRecord.ts';
import { pruneRecords, readRecord, removeRecord, writeRecord } from './sessionStorage.ts';

/**
 * Saves how the viewports of the studies on screen stand and rebuilds that state when a study is
 * opened again. Saving runs from a timer and page events through one function, which skips states
 * that are in transition and states already written. Restoring reads the record, matches its
 * series with the open ones, then fills the viewports one after another. The two halves share a
 * flag that keeps saving off during a restore, and the text last written.
 */
const SAVE_EVERY_MS = 3000;
const NOTICE = 'session';
const NOTICE_MS = 8000;

/** The text of the last record written, without its time. */
let written = '';
/**
 * True while a restore awaits its viewports. The timer goes on firing in that time, and would
 * otherwise overwrite the record with a half-built grid.
 */
let restoring = false;

/** Viewports that show something else than a study being read keep its record as it was. */
function isReading(): boolean {
  return !(app.opening || app.analysisWindow || app.tool || app.liver || app.monitorView || app.compare || app.mpr3d);
}

/** Colour pictures and those that can't be decoded never get the grey values that a preset waits for. */
function awaitsBrightness({ pendingPreset, image }: Viewport): boolean {
  // A viewport with a pending preset and no image yet still counts as waiting, since its image may
  // turn out to be a grey one.
  return !!pendingPreset && !(image && (image.rgb || !image.supported));
}

/**
 * Safe to call as often as events come: it returns without writing while a restore runs, while
 * another mode is on, while a brightness is pending, or when nothing changed.
 */
export function saveSession(): void {
  if (restoring || !isReading()) return;
  if (app.viewports.some(awaitsBrightness)) return;
  const record = snapshot();
  if (!record) return;
  // The time is set to 0 for the comparison alone. With the real time each text would differ from
  // the last, and the timer would write every three seconds.
  const text = JSON.stringify({ ...record, at: 0 });
  if (text === written) return;
  written = text;
  // With series of two studies side by side, the whole record goes under both uids, so either
  // study can bring the grid back. Viewports without a study give undefined, which is skipped
  // below.
  const uids = new Set(app.viewports.map(({ series }) => studyOf(series)?.uid));
  for (const uid of uids) if (uid && uid !== UNKNOWN_UID) writeRecord(uid, JSON.stringify(record));
}

/**
 * Emptying the remembered text matters as much as removing the record: without it an unchanged
 * screen would compare equal and not be stored again.
 */
export function forgetSession(uid: string): void {
  if (app.analysisWindow || app.monitorView) return;
  removeRecord(uid);
  written = '';
}

/**
 * Null when the preference is '0', in the analysis and monitor windows, and for the unknown uid,
 * which different studies could share.
 */
function recordOf(uid: string): SessionRecord | null {
  if (app.analysisWindow || app.monitorView || loadPref('kvt_session_restore', '1') === '0') return null;
  return uid === UNKNOWN_UID ? null : readRecord(uid);
}

/**
 * True says only that a record exists; restoreSession can still answer false when none of its
 * series is found.
 */
export const hasSession = (uid: string): boolean => recordOf(uid) !== null;

/** False when there is nothing to bring back. */
export async function restoreSession(study: StudyRecord): Promise<boolean> {
  const record = recordOf(study.uid);
  // Keeps the order and length of the record's viewports, with null for an empty or unmatched one,
  // so that a place in one list is the same place in the other.
  const found = record?.vps.map(findSeries) ?? [];
  if (!record || !found.some(Boolean)) return false;
  restoring = true;
  try {
    await showRecord(record, found);
  } finally {
    restoring = false;
  }
  showRestored(study, record.at);
  return true;
}

function findSeries(saved: SessionWindow | null): SavedSeries | null {
  if (!saved) return null;
  const byUid = new Map(allSeries().map((series) => [series.uid, series]));
  const found = resolveSavedSeries(byUid, saved.series, saved.index);
  // A match marked legacyNativeOnly serves only a plain native view; with another plane or a slab
  // saved, the viewport is left empty instead.
  const reformatted = saved.orientation !== 'native' || saved.slab;
  return found?.legacyNativeOnly && reformatted ? null : found;
}

/**
 * The layout comes first because it decides which viewports exist; the active viewport and the
 * links follow once all are filled, so the links act on the final state.
 */
async function showRecord(record: SessionRecord, found: (SavedSeries | null)[]): Promise<void> {
  leaveEveryMode();
  // Drawing one restored viewport must not change the next.
  clearWindowLinks();
  setLayout(record.layout, { keepEmpty: true });
  // Goes over a copy of the list, one viewport at a time, as each may wait for a volume. Places
  // with no matched series are cleared, or they would keep what they showed before.
  for (const [place, viewport] of [...app.viewports].entries()) {
    const series = found[place];
    if (series) await restoreViewport(viewport, record.vps[place]!, series);
    else viewport.clear();
  }
  // A saved −1, or a place the layout no longer has, finds nothing and falls back to the first
  // viewport.
  setActive(app.viewports[record.active] ?? app.viewports[0]!);
  if (typeof record.autoWindowLinks === 'boolean') app.autoWindowLinks = record.autoWindowLinks;
  const links = knownLinks(record.lastWindowLinks);
  if (links.length) app.lastWindowLinks = links;
  if (record.sync) setLink('slices', true);
  for (const kind of ['mm', 'zoom', 'wl'] as const) if (record.link?.[kind]) setLink(kind, true);
  refreshUi();
  drawAll();
}

async function restoreViewport(
  viewport: Viewport,
  saved: SessionWindow,
  { series, index }: SavedSeries,
): Promise<void> {
  viewport.setSeries(series);
  if (saved.orientation !== 'native') await viewport.setOrientation(saved.orientation);
  if (saved.slab) await viewport.setSlab(saved.slab.mode, saved.slab.mm ?? Number.POSITIVE_INFINITY);
  // Another series may have been put here during the waits above; the saved slice and view must
  // not land on it.
  if (viewport.series !== series) return;
  const same = saved.image ? series.images.findIndex((image) => imageName(image) === saved.image) : -1;
  // The image's name wins over its number: saved at 12 but now found at 15, it opens 15. Without a
  // name the index is kept within the stack: 12 in a stack of 10 gives 9, and no stack gives 0.
  viewport.index = Math.max(0, Math.min(same < 0 ? index : same, (viewport.stack?.count ?? 1) - 1));
  Object.assign(viewport.view, knownView(viewport.view, saved.view));
  // The saved brightness stands; a preset of the doctor's may mean another one by now.
  viewport.preset = saved.preset === 'file' || isXrayPreset(saved.preset) ? saved.preset : 'custom';
  // A preset left pending would also hold back saveSession.
  viewport.pendingPreset = null;
  viewport.draw();
}

const timeText = (at: number) =>
  new Date(at).toLocaleString('ru', { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });

function showRestored(study: StudyRecord, at: number): void {
  const startAgain = () => {
    // Removed before the study is shown, so that a lookup during the showing finds no record.
    forgetSession(study.uid);
    showStudy(study);
    refreshUi();
  };
  const when = at ? ` (${timeText(at)})` : '';
  showNotice({
    kind: NOTICE,
    ms: NOTICE_MS,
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
  viewerEvents.on('beforeStudyClosed', saveSession);
  setInterval(saveSession, SAVE_EVERY_MS);
  addEventListener('pagehide', saveSession);
  document.addEventListener('visibilitychange', saveSession);
}
