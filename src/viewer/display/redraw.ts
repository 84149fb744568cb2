/** When viewports and toolbar follow a change. */
import { app } from './app.ts';
import type { Viewport } from './viewport.ts';

type Step = () => void;

const uiSteps: Step[] = [];
const afterDrawAll: Step[] = [];
let sources = new Set<Viewport | null>();
let pending = false;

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

export function drawAll(): void {
  // Picking another measurement, or none, ends the choice that a selection frame made.
  if (!app.selected || !app.multi.has(app.selected)) app.multi.clear();
  for (const viewport of app.viewports) viewport.draw();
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
    pending = false;
    for (const viewport of app.viewports) if (drawn.has(null) || !drawn.has(viewport)) viewport.draw();
  });
}
