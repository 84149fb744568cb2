/** When viewports and toolbar follow a change. */
import { app } from './app.ts';
import type { Viewport } from './viewport.ts';

type Step = () => void;

const uiSteps: Step[] = [];
const afterDrawAll: Step[] = [];
let sources = new Set<Viewport | null>();
let pending = false;
let held = false;

/** Adds a step that brings a part of the window around the images in line with the state. */
export function onRefreshUi(step: Step): void {
  uiSteps.push(step);
}

/** Adds a step that follows each redraw of all viewports. */
export function onDrawAll(step: Step): void {
  afterDrawAll.push(step);
}

export function refreshUi(): void {
  for (const step of uiSteps) step();
}

/**
 * A grid that is set up in several steps is drawn once, when it stands: viewports that are drawn from now on wait for
 * `drawAll`, or for the next frame if that comes first.
 */
export function holdDrawing(): void {
  held = true;
  redrawOthers(null);
}

export const isDrawingHeld = (): boolean => held;

/** All are measured before any is drawn: texts that one of them changes would make the next lay the page out again. */
function drawEach(viewports: readonly Viewport[]): void {
  for (const viewport of viewports) viewport.renderHead();
  for (const viewport of viewports) viewport.frameSize = viewport.size;
  try {
    for (const viewport of viewports) viewport.draw();
  } finally {
    for (const viewport of viewports) viewport.frameSize = null;
  }
}

export function drawAll(): void {
  held = false;
  // Picking another measurement, or none, ends the choice that a selection frame made.
  if (!app.selected || !app.multi.has(app.selected)) app.multi.clear();
  drawEach(app.viewports);
  for (const step of afterDrawAll) step();
}

/**
 * Draws every viewport but the source in the next frame. However many viewports change within one frame, each of the
 * others is drawn once. Null draws them all.
 */
export function redrawOthers(source: Viewport | null): void {
  sources.add(source);
  if (pending) return;
  pending = true;
  requestAnimationFrame(() => {
    const drawn = sources;
    sources = new Set();
    pending = held = false;
    drawEach(app.viewports.filter((viewport) => drawn.has(null) || !drawn.has(viewport)));
  });
}
