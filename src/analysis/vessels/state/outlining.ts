/** Keeps the contours of the current vessel in line with the curve that the viewports show. */

import { clamp } from '../../../base/numbers.ts';
import { Cpr, resultViews } from '../../../reformat/curved/state.ts';
import { redrawOthers } from '../../../viewer/display/redraw.ts';
import { median } from '../../../volumes/vessels/values.ts';
import { carriedMeasure, carriedPoints, carrier, isSameVessel } from '../core/carriedMeasures.ts';
import { applyEdits } from '../core/contour.ts';
import { curveKey, framesOf, isOutlined, runsThrough, type VesselLine } from '../core/line.ts';
import { LumenJob } from '../core/lumenJob.ts';
import type { MeasuredVessel } from '../core/part.ts';
import { madeAgain } from '../core/stent.ts';
import { saveSoon } from './saving.ts';
import { current, noOutlines, onCt, shownLine, shownVessel, state, storeLine, vesselEvents } from './state.ts';
import { rememberLine } from './undo.ts';

/** So many sections are outlined at once, more in turns of so many milliseconds. */
const AT_ONCE = 60;
const TURN_MS = 12;
/** The cross-section is zoomed to show five diameters, and no less than 15 mm of its width. */
const FIT = { width: 150, diameters: 5, least: 15 };
/** A soft-tissue window burns the lumen out. */
export const ANGIOGRAPHY = 'ct:angio';

/** The line that was looked at last. This runs at every frame, and a new line is rare. */
let followed: VesselLine | null = null;
/** Its points: those of the current vessel may be newer. */
let drawn = { pts: Cpr.pts, bridges: Cpr.bridges };

export const isOutlining = (): boolean => !!state.job;

/** Fits the viewports above to the current vessel. */
export function fitViews({ zoom }: { zoom: boolean }): void {
  if (onCt()) for (const one of resultViews()) if (one.preset !== ANGIOGRAPHY) one.applyPreset(ANGIOGRAPHY);
  const diameters = current().Q.flatMap((lumen) => (isOutlined(lumen) ? lumen.dmean : []));
  if (!zoom || !diameters.length) return;
  const shown = Math.max(FIT.least, FIT.diameters * median(diameters));
  Object.assign(Cpr.sec!.view, { zoom: clamp(FIT.width / shown, 1, FIT.width / FIT.least), panX: 0, panY: 0 });
}

/** The first of two levels that a tool waits for lay on the line before. */
function forgetLevel(): void {
  if (state.pending && 'first' in state.pending) state.pending.first = undefined;
}

/** What was placed on the line before goes on to this one as far as it has its place there; all of it can be undone. */
function carryLevels(line: VesselLine): void {
  const [vessel, before] = [current(), rememberLine(followed!, drawn)];
  const { evar, measures, pts } = before.was;
  const sameVessel = isSameVessel(Cpr.pts, pts, before.line);
  const carry = sameVessel ? carrier(before.line, line) : () => undefined;
  if (!sameVessel) {
    vessel.checked = false;
    Cpr.bridges = [];
  }
  vessel.evar = carriedPoints(evar, carry);
  vessel.measures = measures.flatMap((one) => carriedMeasure(one, carry) ?? []);
  // They are made again when the new line is outlined.
  if (vessel.measures.length) vessel.readBack ??= [];
  forgetLevel();
}

function announceLine(): void {
  storeLine();
  vesselEvents.emit('vessels');
  vesselEvents.emit('measures');
}

function forgetLine(): void {
  if (current().key) rememberLine(followed!, drawn);
  Object.assign(current(), noOutlines(), { readBack: undefined, checked: false, measures: [], evar: {} });
  forgetLevel();
  Cpr.bridges = [];
  state.job = null;
  announceLine();
  saveSoon();
}

function takeReadBack(measured: MeasuredVessel): void {
  const vessel = current();
  applyEdits(vessel.Q, vessel.readBack ?? []);
  vessel.measures = vessel.measures.flatMap((one) => {
    const fits = one.key === vessel.key;
    // An earlier version measured a lumen through occlusions, mixed up the two sides of a stenosis and kept the sizes
    // for a stent when a contour was corrected.
    if (fits && !['stenosis', 'length', 'evar'].includes(one.kind)) return one;
    return madeAgain(measured, one, vessel.evar) ?? (fits ? one : []);
  });
  vessel.readBack = undefined;
}

function endIfDone(job: LumenJob): void {
  const measured = shownVessel();
  if (!job.done || !measured) return;
  state.job = null;
  if (current().readBack) takeReadBack(measured);
  if (job.fresh) fitViews({ zoom: true });
  vesselEvents.emit('measures');
  // In the next frame: this may be in the middle of one.
  redrawOthers(null);
}

function workInTurns(job: LumenJob): void {
  job.turn(TURN_MS);
  endIfDone(job);
  if (job.done) return;
  setTimeout(() => {
    if (state.job !== job) return;
    workInTurns(job);
    for (const viewport of resultViews()) viewport.draw();
  });
}

/** Starts outlining when the line has changed, or was left before all of it was outlined. */
export function followLine(): void {
  const [vessel, line, volume] = [current(), shownLine(), Cpr.series?.volume];
  if (!state.on || state.loading) return;
  if (Cpr.pts.length < 2) {
    if (vessel.key || vessel.readBack) forgetLine();
    return;
  }
  if (!line || !volume) return;
  if (line === followed) {
    if (state.job) endIfDone(state.job);
    return;
  }
  const key = curveKey(line);
  const same = key === vessel.key && runsThrough(line, vessel.frames);
  if (!same && vessel.key) carryLevels(line);
  else if (!same && !vessel.readBack && !vessel.auto) rememberLine(line, { pts: [], bridges: [] });
  followed = line;
  drawn = { pts: Cpr.pts, bridges: Cpr.bridges };
  if (same && (state.job || !(vessel.readBack || vessel.Q.includes(undefined)))) return;
  // Reading a vessel back changes nothing in its file.
  if (!same && (vessel.key || !vessel.readBack)) saveSoon();
  const job = new LumenJob(volume, onCt(), framesOf(line, Cpr.bridges), vessel, Cpr.sec!.index);
  Object.assign(vessel, { key, frames: job.frames, Q: job.Q, own: job.own });
  state.job = job;
  fitViews({ zoom: false });
  announceLine();
  if (job.all <= AT_ONCE) job.turn();
  workInTurns(job);
}

/** The section on the screen goes first. */
export function outlineShown(): void {
  const { job } = state;
  if (!job) return;
  job.outlineNow(Cpr.sec!.index);
  endIfDone(job);
}

/** The current vessel with every contour, however long that takes. Null without a line. */
export function finishedVessel(): MeasuredVessel | null {
  followLine();
  const { job } = state;
  job?.turn();
  if (job) endIfDone(job);
  return shownVessel();
}
