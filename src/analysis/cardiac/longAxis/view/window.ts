/** Puts the long-axis window together. */
import './longAxis.css';
import { el } from '../../../../kit/dom.ts';
import { hotkeys } from '../../../../kit/hotkeys/hotkeys.ts';
import { workOn } from '../../../../viewer/launcher/openWork.ts';
import { closeCardiac, takeRoot } from '../../shared/cardiacWindow.ts';
import { speedControl } from '../../shared/cine.ts';
import { windowHeader } from '../../shared/controls.ts';
import { isUndoKey } from '../../shared/history.ts';
import { assign } from '../state/marking.ts';
import type { LaxSession } from '../state/session.ts';
import { leftColumn, rightColumn } from './columns.ts';
import { wireMouse } from './mouse.ts';
import { Stage } from './stage.ts';
import { phaseBar, toolbar } from './toolbar.ts';

/**
 * Escape works in steps: during a drag it does nothing, with a tool or brush chosen it puts that
 * down, and only with neither does it close the window.
 */
function stepBack(s: LaxSession): void {
  if (s.drag) return;
  if (!s.tool && !s.preview.brush) closeCardiac();
  s.tool = null;
  s.preview.brush = null;
  s.repaint();
}

export function buildWindow(s: LaxSession): void {
  const stage = new Stage(s);
  const speed = speedControl();
  const toggleCine = () => s.toggleCine(speed.speed);
  const focusPane = () => stage.edit.canvas.focus({ preventScroll: true });
  // The names are of two kinds: hotkey identifiers returned by `hotkeys.match`, and plain
  // `event.key` values such as Escape and the arrows. `keyDown` looks them up in that order, after
  // the undo key.
  const actions: Record<string, () => void> = {
    cdCine: toggleCine,
    cdEd: () => assign(s, 'ed'),
    cdEs: () => assign(s, 'es'),
    cdHeart: () => stage.setView(null),
    Escape: () => stepBack(s),
    ArrowLeft: () => s.showFrame(s.frame - 1),
    ArrowRight: () => s.showFrame(s.frame + 1),
  };

  function keyDown(event: KeyboardEvent): void {
    const { target, key } = event;
    const pressesButton = target instanceof HTMLButtonElement && (key === ' ' || key === 'Enter');
    const action = isUndoKey(event) ? () => s.undo() : (actions[hotkeys.match(event, 'vurare') || ''] ?? actions[key]);
    // Space and Enter on a focused button are left to the browser, which turns them into a click,
    // and a select keeps all its keys. During a save no shortcut runs.
    if (!action || s.saving || pressesButton || target instanceof HTMLSelectElement) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    action();
  }

  const { root, signal } = takeRoot({ kind: 'lax', work: workOn('lax', s.cine.st), keyDown });
  root.append(
    windowHeader(s.cine.images[0]!),
    leftColumn(s, focusPane),
    el('section', { className: 'cd-main' }, toolbar(s, toggleCine, speed.element), stage.element, phaseBar(stage)),
    rightColumn(s, signal, focusPane),
  );
  wireMouse(stage, speed.step, signal);
  // The zoom belongs to the geometry of the previous cine, so a newly selected one starts whole.
  s.events.on('selected', () => stage.setView(null));
  s.events.on('shown', () => {
    // `inert` blocks clicks and focus during a save; the shortcuts are held back separately by the
    // `s.saving` check in `keyDown`.
    root.inert = s.saving;
    stage.paint();
  });
  // The drawing scale depends on the canvas's client width, so a change of layout needs a repaint
  // even if the session has not changed.
  const resizing = new ResizeObserver(() => stage.paint());
  resizing.observe(stage.edit.canvas);
  // The end of the window's life: playback and the observer would otherwise go on working for
  // elements no longer in use.
  signal.addEventListener('abort', () => {
    s.closed = true;
    s.stopCine();
    resizing.disconnect();
  });
  focusPane();
}
