/** Phases in the viewports, each as a projection of its whole volume, and the ways to step through them. */
import { clamp } from '../../base/numbers.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { seriesVolume } from '../../viewer/display/pixels/seriesVolume.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import { state, toolPhases } from './state.ts';
import { phaseSeconds } from './temporal.ts';

const CINE_MS = 700;
/** Wheel distance for one phase: a trackpad sends it in small parts. */
const WHEEL_STEP = 40;

/** The series that a viewport will show once its volume is built. */
const coming = new Map<Viewport, SeriesRecord>();

/** False when the viewport was asked for something else meanwhile. */
export async function showProjection(viewport: Viewport, series: SeriesRecord): Promise<boolean> {
  coming.set(viewport, series);
  const stillWanted = () => coming.get(viewport) === series;
  try {
    // Built first, or a thin slice would flash between two projections.
    await seriesVolume(series, stillWanted);
    if (!stillWanted()) return false;
  } finally {
    if (stillWanted()) coming.delete(viewport);
  }
  const { ww, wc, ...place } = viewport.view;
  const fromProjection = viewport.slab.mode !== 'none' && viewport.orientation === 'native';
  const fromSlices = viewport.series && !fromProjection;
  viewport.setSeries(series);
  // A projection may lie mirrored against its slices, so each kind of view is given back at its own stage.
  if (fromSlices) Object.assign(viewport.view, place);
  await viewport.setSlab('mip', Number.POSITIVE_INFINITY);
  if (viewport.series !== series) return false;
  if (fromProjection) Object.assign(viewport.view, place);
  viewport.draw();
  return true;
}

/** The viewports go to another step. */
export function stopShowing(): void {
  coming.clear();
  setCine(false);
}

async function showPhase(place: number, index: number): Promise<void> {
  const viewport = app.viewports[place];
  const phase = toolPhases()?.[index];
  renderToolBody();
  if (viewport && phase && (await showProjection(viewport, phase))) refreshUi();
}

export function showSingle(index: number): Promise<void> {
  state.phase = index;
  return showPhase(0, index);
}

/** Both phases are seen through the same grey levels: those of the left one. */
export async function showCompared(side: 'left' | 'right', index: number): Promise<void> {
  state[side] = index;
  await showPhase(side === 'left' ? 0 : 1, index);
  const [first, second] = app.viewports;
  if (!first?.series || !second?.series) return;
  second.copyWindowLevel(first);
  second.draw();
}

export function setCine(on: boolean): void {
  clearInterval(state.cine);
  state.cine = on ? setInterval(nextInCine, CINE_MS) : undefined;
  renderToolBody();
}

function nextInCine(): void {
  // Phases that take longer than a tick would otherwise never be shown.
  if (!coming.size) void runReported(() => showSingle((state.phase + 1) % toolPhases()!.length));
}

/** "Фаза 3 из 8" and the like, with the phase's time and the peak hint after it. */
export function describePhase(name: string, index: number): string {
  const time = phaseSeconds(toolPhases() ?? [])?.[index];
  const fromStart = time !== undefined && T(`${Math.round(time)} с от начала`);
  return [T(name), fromStart, index === state.peak && T('пик артерий (подсказка)')].filter(Boolean).join(' · ');
}

/** -1 for a viewport that shows something else. */
function phaseIn(viewport: Viewport | null): number {
  const series = viewport && app.viewports.includes(viewport) && (coming.get(viewport) ?? viewport.series);
  return series ? (toolPhases()?.indexOf(series) ?? -1) : -1;
}

export function pickPhase(viewport: Viewport, index: number): void {
  const phases = toolPhases();
  if (!phases?.[index] || phaseIn(viewport) < 0) return;
  const compared = app.viewports.length === 2;
  if (!compared) setCine(false);
  showStatus(describePhase(`Фаза ${index + 1} из ${phases.length}`, index));
  const side = viewport === app.viewports[0] ? 'left' : 'right';
  void runReported(() => (compared ? showCompared(side, index) : showSingle(index)));
}

/** False for a viewport without a phase. */
export function movePhase(viewport: Viewport | null, by: number): boolean {
  const index = phaseIn(viewport);
  if (index >= 0) pickPhase(viewport!, clamp(index + by, 0, toolPhases()!.length - 1));
  return index >= 0;
}

let wheelDistance = 0;

export function wheel(viewport: Viewport, { shiftKey, deltaX, deltaY }: WheelEvent): boolean {
  if (shiftKey || phaseIn(viewport) < 0) return false;
  wheelDistance += deltaY || deltaX;
  if (Math.abs(wheelDistance) >= WHEEL_STEP) {
    movePhase(viewport, Math.sign(wheelDistance));
    wheelDistance = 0;
  }
  return true;
}
