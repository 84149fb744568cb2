/** Puts the flow window together. */
import './flow.css';
import type { StudyRecord } from '../../../../base/records/series.ts';
import { el } from '../../../../kit/dom.ts';
import { hotkeys } from '../../../../kit/hotkeys/hotkeys.ts';
import { workOn } from '../../../../viewer/launcher/openWork.ts';
import { closeCardiac, takeRoot } from '../../shared/cardiacWindow.ts';
import { windowHeader } from '../../shared/controls.ts';
import { isUndoKey } from '../../shared/history.ts';
import type { FlowSession } from '../state/session.ts';
import { createCine } from './cine.ts';
import { leftColumn, rightColumn } from './columns.ts';
import { flowCurve } from './curve.ts';
import { wireMouse } from './mouse.ts';
import { Stage } from './stage.ts';
import { phaseRow, toolbar } from './toolbar.ts';

/**
 * Assembles the window around one session, one stage and one cine, which the toolbar, phase row,
 * curve and mouse handling share. Keys and controls change the session, and its events lead back
 * to the stage, which repaints or moves its view. The root has to be taken before the parts are
 * built, since it supplies the abort signal that the curve and the mouse wiring need and that ends
 * playback and resize watching.
 */
const ARROWS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };

export function buildWindow(session: FlowSession, study: StudyRecord): void {
  const cine = createCine(session);
  const stage = new Stage(session);

  function keyDown(event: KeyboardEvent): void {
    const step = ARROWS[event.key];
    // Keys that match no branch return early and stay available to other listeners. A matched key
    // is consumed even when a brush gesture in progress keeps it from changing the phase or
    // undoing.
    if (event.key === 'Escape') closeCardiac();
    else if (step) {
      // Playback stops first, so that it does not move the phase on after the step.
      cine.stop();
      if (!stage.gesture.brushed) session.showPhase(session.t + step);
    } else if (isUndoKey(event)) {
      if (!stage.gesture.brushed) session.undo();
    } else if (hotkeys.match(event, 'vurare') === 'cdCine') cine.toggle();
    else return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  const { root, signal } = takeRoot({ kind: 'flow', work: workOn('flow', study), keyDown });
  const middle = [toolbar(stage, cine), stage.element, phaseRow(stage, cine), flowCurve(session, cine.stop, signal)];
  root.append(
    windowHeader(session.plane.vel[0]!),
    leftColumn(session, study),
    el('section', { className: 'cd-main' }, ...middle),
    rightColumn(session, study),
  );
  wireMouse(stage, cine, signal);
  for (const name of ['changed', 'phase'] as const) session.events.on(name, () => stage.paint());
  session.events.on('planeOpened', () => stage.setView(null));
  // A view that is already zoomed is kept; only an unzoomed stage moves to the first vessel.
  session.events.on('firstVessel', () => stage.zoomed || stage.toVessel());
  // The texts on the pictures keep their size on the screen.
  const resizing = new ResizeObserver(() => stage.paint());
  resizing.observe(stage.element);
  signal.addEventListener('abort', () => {
    cine.stop();
    resizing.disconnect();
  });
  stage.toVessel();
}
