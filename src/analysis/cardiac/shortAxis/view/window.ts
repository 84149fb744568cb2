/** Puts the short-axis window together over an analysis. */
import './shortAxis.css';
import './results.css';
import { el } from '../../../../kit/dom.ts';
import { workOn } from '../../../../viewer/launcher/openWork.ts';
import type { ShortAxisCandidate } from '../../series/shortAxisSeries.ts';
import { VurareBody } from '../../shared/body.ts';
import { takeRoot } from '../../shared/cardiacWindow.ts';
import { windowHeader } from '../../shared/controls.ts';
import { createLgeBar } from '../enhancement/lgeBar.ts';
import { createPanes } from '../panes/paneColumn.ts';
import { type Analysis, firstImage } from '../state/analysis.ts';
import { stopCine } from '../state/frames.ts';
import { saves } from '../state/saving.ts';
import { createSession, refresh, type Session } from '../state/session.ts';
import { hideAll, type KeyActions, keyDown } from '../tools/keys.ts';
import { listenToMouse } from '../tools/mouse.ts';
import { createGrid } from './grid.ts';
import { leftColumn, type Reopen } from './leftColumn.ts';
import { rightColumn } from './rightColumn.ts';
import { createRvReview } from './rvReview.ts';
import { createSliceCanvas } from './sliceCanvas.ts';
import { createFocusToggle, createNavigation, createStepper } from './stage.ts';
import { createTiles } from './tiles.ts';
import { createToolbar } from './toolbar.ts';

/**
 * The order matters. The root and its signal come first, because the session is made from them;
 * then each part is built around the session and subscribes to its events; the first events go out
 * last, when all are listening. The signal ends the window's own listeners and starts the
 * clean-up.
 */
export function buildWindow(a: Analysis, candidates: readonly ShortAxisCandidate[], reopen: Reopen): Session {
  const { study, members } = a.candidate;
  const work = workOn('vurare', study, members);
  // `s` and `keys` are declared further down. That works because the handler reads them only when
  // a key is pressed, and no key event can arrive before this synchronous function has finished.
  const taken = takeRoot({ kind: 'sax', work, keyDown: (event) => keyDown(s, event, keys) });
  const { root, signal } = taken;
  const s = createSession(a, taken);
  // Done before the header and the columns are built, so that they find the study's stored values
  // in a.patient.
  Object.assign(a.patient, VurareBody.read(study));

  const toolbar = createToolbar(s);
  const slice = createSliceCanvas(s);
  const focus = createFocusToggle(s, root);
  const review = createRvReview(s, () => toolbar.undoButton.focus());
  const grid = createGrid(s);
  const view = el('div', { className: 'cd-view' }, ...slice.layers, createStepper(s), focus.element);
  view.append(createTiles(s));
  const main = el(
    'div',
    { className: 'cd-main' },
    toolbar.bar,
    a.lge && createLgeBar(s),
    toolbar.brushBar,
    toolbar.runLine,
    el('div', { className: 'cd-stage' }, view, createPanes(s, root)),
    createNavigation(s, slice, review.element),
    grid.element,
  );
  root.classList.toggle('lge', !!a.lge);
  const header = windowHeader(firstImage(a), toolbar.draft, toolbar.run);
  root.append(header, leftColumn(a.candidate, candidates, reopen), main, rightColumn(s));

  const keys: KeyActions = {
    toggleCine: toolbar.cine.toggle,
    focusRvReview: review.focus,
    // Answers whether there was an enlarged view to leave, so that the key handler can tell if the
    // key was used up.
    leaveFocus() {
      const enlarged = focus.isEnlarged();
      if (enlarged) focus.toggle();
      return enlarged;
    },
  };
  listenToMouse(s, slice, { stepSpeed: toolbar.cine.stepSpeed, toggleFocus: focus.toggle });
  // Listens in the capture phase, so a control that stops the event on its way cannot leave the
  // hiding switched on after Shift is released.
  addEventListener('keyup', ({ key }) => key === 'Shift' && hideAll(s, false), { capture: true, signal });
  // When the window loses focus with Shift held, its keyup goes elsewhere, so the hiding is ended
  // here too.
  addEventListener('blur', () => hideAll(s, false), { signal });
  addEventListener('beforeunload', () => void saves.flush(), { signal });
  // Stops what would outlive the window: the cine, a run in progress and saves still waiting. None
  // of the results are awaited.
  signal.addEventListener('abort', () => {
    stopCine(s);
    if (s.running) void api.vurare.cancel();
    void saves.flush();
  });

  // Buttons made by the toolbar have no pressed or disabled look until this event. It has to
  // follow the building of all parts, as a listener added later would miss it.
  s.events.emit('controls');
  refresh(s);
  grid.centre();
  return s;
}
