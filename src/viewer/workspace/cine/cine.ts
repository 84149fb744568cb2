/** Plays one viewport as a film: through its slices, or through the phases of a dynamic series on one slice. */

import './cine.css';
import { frameText } from '../../../dicom/recognising/shownFrame.ts';
import { T } from '../../../i18n/language.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import type { Draft } from '../../measurements/draft.ts';
import { putPhase } from '../../studies/switcher/showPhase.ts';
import { isHeartSeries } from './heart.ts';

const GUARD_MS = 400;
const USUAL_SPEED = 10;

export const Cine = {
  vp: null as Viewport | null,
  /** Through the phases of the viewport's series; otherwise through its slices. */
  phases: false,
  playing: false,
  /** Of the next step. */
  dir: 1 as 1 | -1,
  /** The frames that are played, both included. */
  from: 0,
  to: 0,
  /** The other viewports with phases go along. */
  everywhere: false,
};

let timer = 0;
let guard = 0;
/** How many frames there were when the range was set. */
let frames = 0;
/** An unfinished measurement that the film began with. */
let known: Draft | undefined;

/** What shows the film's state beside the images. */
interface Display {
  open(): void;
  sync(): void;
  close(): void;
}
let bar: Display | null = null;

export function showCineIn(display: Display): void {
  bar = display;
}

/** Frames in a second. */
export const cineFps = (): number => Number(loadPref('osr_cine_fps', '')) || USUAL_SPEED;
export const cineBounce = (): boolean => loadPref('osr_cine_bounce', '0') === '1';

export function cineCount(): number {
  const { vp, phases } = Cine;
  return (phases ? vp?.series?.phases?.length : vp?.stack?.count) ?? 0;
}

export function cineAt(): number {
  const { vp, phases } = Cine;
  return (phases ? vp?.series?.phases?.indexOf(vp.series) : vp?.index) ?? 0;
}

/** The same command again stops the film. */
export function cineStart(viewport: Viewport | null, phases: boolean): void {
  const again = Cine.vp === viewport && Cine.phases === phases;
  cineStop();
  if (again || !viewport?.series) return;
  if (phases && (viewport.series.phases?.length ?? 0) <= 1) {
    showStatus('Фазы есть только у динамики');
    return;
  }
  const film = viewport.stack?.count === 1 && frameText(viewport.image);
  if (film) {
    showStatus(`${T('Фильм из этого файла программа не показывает')}: ${film}`);
    return;
  }
  Object.assign(Cine, { vp: viewport, phases, dir: 1 });
  playAllFrames();
  Cine.everywhere = phases && isHeartSeries(viewport.series);
  bar?.open();
  guard = window.setInterval(watch, GUARD_MS);
  cinePlay(true);
  showStatus(`Кино ${phases ? 'по фазам' : 'по срезам'} · пробел — пауза, Esc — стоп`);
}

function playAllFrames(): void {
  frames = cineCount();
  Object.assign(Cine, { from: 0, to: frames - 1 });
}

/** The film ends with its viewport, and its bar hides with it. */
function watch(): void {
  if (Cine.vp?.el.isConnected) bar?.sync();
  else cineStop();
}

export function cineStop(): void {
  if (!Cine.vp) return;
  clearInterval(timer);
  clearInterval(guard);
  bar?.close();
  Object.assign(Cine, { vp: null, playing: false });
  showStatus('Кино остановлено');
}

/** A measurement that is being drawn on what plays. */
const unfinished = () =>
  (Cine.everywhere ? app.viewports : [Cine.vp]).find((viewport) => viewport?.draft)?.draft ?? undefined;

export function cinePlay(on: boolean): void {
  clearInterval(timer);
  Cine.playing = on;
  known = unfinished();
  if (on) timer = window.setInterval(tick, 1000 / cineFps());
  bar?.sync();
}

/** A dialog or a menu is open. It may be about the frame in sight, so the film holds that until the doctor has answered. */
export const isAsked = (): boolean => !!document.querySelector('dialog[open], .ctx-panel');

function tick(): void {
  if (!Cine.vp?.series || !app.viewports.includes(Cine.vp)) {
    cineStop();
    return;
  }
  if (isAsked()) return;
  // A measurement must end on the frame where it was begun.
  const drawn = unfinished();
  if (drawn && drawn !== known) {
    cinePlay(false);
    return;
  }
  // Another series or plane came into the viewport: the old range may end beyond it.
  if (cineCount() !== frames) playAllFrames();
  cineGo(nextFrame());
}

function nextFrame(): number {
  const { from, to } = Cine;
  const next = cineAt() + Cine.dir;
  const within = (frame: number) => Math.min(to, Math.max(from, frame));
  if (next >= from && next <= to) return next;
  if (!cineBounce()) return Cine.dir > 0 ? from : to;
  Cine.dir = Cine.dir > 0 ? -1 : 1;
  return within(cineAt() + Cine.dir);
}

export function cineGo(frame: number): void {
  const { vp, phases } = Cine;
  if (!vp?.series) return;
  const count = cineCount();
  const shown = Math.min(count - 1, Math.max(0, frame));
  if (phases) {
    const length = vp.series.phases!.length;
    cinePhase(vp, shown);
    if (Cine.everywhere) followPhase(shown, length);
  } else vp.index = shown;
  vp.draw();
  bar?.sync();
}

/** Viewports with fewer or more phases show the same moment of the cycle. */
function followPhase(phase: number, count: number): void {
  for (const other of app.viewports) {
    const phases = other.series?.phases?.length ?? 0;
    if (other === Cine.vp || phases <= 1 || other.orientation !== 'native') continue;
    const same = count > 1 ? Math.round((phase * (phases - 1)) / (count - 1)) : 0;
    if (other.series!.phases![same] === other.series) continue;
    cinePhase(other, same);
    other.draw();
  }
}

/** Puts another phase of a dynamic into the viewport; place and view stay. */
function cinePhase(viewport: Viewport, phase: number): void {
  const series = viewport.series?.phases?.[phase];
  if (!series || series === viewport.series) return;
  const { view, preset, index, image, orientation, slab, fusion } = viewport;
  // Only a reformat or an overlay needs the whole change of series, which draws a slice that nobody sees.
  if (orientation !== 'native' || slab.mode !== 'none' || fusion || app.mpr3d) {
    viewport.setSeries(series);
    Object.assign(viewport, { view, preset, pendingPreset: null });
  }
  putPhase(viewport, series, { image, index });
  viewerEvents.emit('seriesChanged', viewport);
}

/** Frames in a second from now on. */
export function setCineSpeed(fps: number): void {
  savePref('osr_cine_fps', String(fps));
  if (Cine.playing) cinePlay(true);
  else bar?.sync();
}

export function startCine(): void {
  viewerEvents.on('viewportClosed', (viewport) => viewport === Cine.vp && cineStop());
  viewerEvents.on('seriesLeft', (viewport, next) => {
    if (!next || Cine.vp !== viewport) return;
    const isOtherStudy = studyOf(next) !== studyOf(viewport.series);
    if (isOtherStudy || (Cine.phases && (next.phases?.length ?? 0) <= 1)) cineStop();
  });
  // Before its viewport gets a series of another study.
  viewerEvents.on('studyClosed', () => Cine.vp?.series || cineStop());
  const open = () => !!app.active?.series;
  addCommands({
    cine: { name: 'Кино по срезам', enabled: open, run: () => cineStart(app.active, false) },
    cinePhases: { name: 'Кино по фазам динамики', enabled: open, run: () => cineStart(app.active, true) },
  });
}
