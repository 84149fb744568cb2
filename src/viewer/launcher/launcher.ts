/** The one door to every analysis program: offers, mode bar, step column and the mirror. */
import './launcher.css';
import { provide } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { addMode } from '../display/modes.ts';
import { studyOf } from '../display/openStudies.ts';
import { onDrawAll, onRefreshUi } from '../display/redraw.ts';
import { whenLayoutIsFree } from '../mouse/heldLayout.ts';
import { ICONS } from './icons.ts';
import { exitMirror, mirrorMode } from './mirror.ts';
import { renderModebar } from './modeBar.ts';
import { analysisItems, runAnalysis } from './offers.ts';
import type { ProgramEntry } from './programEntry.ts';
import { addPrograms, startProgram } from './programs.ts';
import { renderToolBody } from './steps/stepColumn.ts';
import { toolHome } from './steps/toolWindow.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    mirrorMode: typeof mirrorMode;
    exitMirror(): void;
    toolHome(): void;
  }
}

/**
 * The mode bar takes room in the layout, so its rendering is handed to whenLayoutIsFree, while the
 * step column is rendered at once.
 */
function render(): void {
  whenLayoutIsFree(renderModebar);
  renderToolBody();
}

/** Leaving the mirror must not bring back the series of a study that was closed meanwhile. */
function forgetClosedSeries(): void {
  // Only the series is taken out and the entry stays, so the other views keep their places.
  // exitMirror then clears the window at that place.
  for (const view of app.preMirror?.views ?? []) if (!studyOf(view.series)) view.series = null;
  // With no study left there is no grid to return to, and exitMirror then does nothing.
  if (!app.studies.length) app.preMirror = null;
}

export function startLauncher(programs: Readonly<Record<string, ProgramEntry>>): void {
  addPrograms(programs);
  // Callers get the drawing itself in place of the icon's name, and no run function; they pass the
  // id back to runAnalysis to carry out an offer.
  provide('analysisItems', (series) =>
    analysisItems(series).map(({ id, icon, name, title, key }) => ({ id, icon: ICONS[icon], name, title, key })),
  );
  provide('runAnalysis', runAnalysis);
  provide('startProgram', startProgram);
  provide('mirrorMode', mirrorMode);
  provide('exitMirror', exitMirror);
  provide('toolHome', toolHome);
  addMode('mirror', exitMirror);
  viewerEvents.on('studyClosed', forgetClosedSeries);
  // Both events lead to the same render, since a change of the interface and a full redraw can
  // each alter the mode or its steps.
  onRefreshUi(render);
  onDrawAll(render);
}
