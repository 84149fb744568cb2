/** The grid of image windows: how many there are, which is active, which fills the whole. */

import { app } from '../../display/app.ts';
import { gridSize, layoutFor, validGrid } from '../../display/gridSpec.ts';
import { redrawOthers, refreshUi } from '../../display/redraw.ts';
import { Viewport } from '../../display/viewport.ts';
import { T } from '../../i18n/language.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { byId, el } from '../../kit/dom.ts';
import { provide, use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fillEmpty } from '../../studies/windows/fillEmpty.ts';
import { applyGridSizes } from './splitters.ts';

/**
 * Options for setLayout. closeViewport passes keepEmpty so that closing one window doesn't bring
 * another series in; with extend the new grid counts as growth only if neither rows nor columns
 * shrink.
 */
export interface LayoutOptions {
  /** The grid grows around the windows that stand in it. */
  extend?: boolean;
  keepEmpty?: boolean;
  /** No series is shown twice. */
  uniqueOnly?: boolean;
  /** Chosen by one of the doctor's own layouts. */
  hang?: boolean;
}

const CLEAN_HINT_MS = 2600;

declare module '../../kit/registry.ts' {
  interface PageModules {
    setLayout(spec: string, options?: LayoutOptions): void;
    layoutChanged(spec: string): void;
    hangBar(): void;
    exitMirror(): void;
    toolHome(): void;
    setSnapshotPick(on: boolean): void;
    View3d: {
      open: boolean;
      close(): void;
      syncDockSize(): void;
      /** It fills the window's image area. */
      readonly open3d: boolean;
      setLeft(mode: 'turn' | 'win' | 'pan' | 'zoom'): void;
      /** What the left and the right mouse button do in it. */
      mouseNames(): [left: string, right: string];
    };
    setClean(on: boolean, viewport?: Viewport): void;
  }
}

/**
 * Switches the grid to a spec such as "2x3" and ignores an invalid one. The modes that depend on
 * the old grid are ended first, then the windows and track sizes are built, and only then are
 * empty windows filled and the active one checked.
 */
export function setLayout(spec: string, options: LayoutOptions = {}): void {
  if (!validGrid(spec)) return;
  const [rows, columns] = gridSize(spec);
  const [oldRows, oldColumns] = gridSize(app.layout);
  // From 2x2 to 2x3 the grid extends; from 2x2 to 1x3 it does not, since a row is lost, and the
  // change is then treated as an ordinary one even if extend was asked for.
  const extending = !!options.extend && rows >= oldRows && columns >= oldColumns;
  if (app.mpr3d) use('leaveOrtho')?.();
  // The grid saved for leaving the mirror survives only a change to 1x1, the layout the mirror
  // itself uses.
  if (spec !== '1x1') app.preMirror = null;
  setClean(false);
  unmaximize();
  const comparing = app.compare?.pair.every((viewport) => app.viewports.includes(viewport));
  // A comparison goes on only while both its windows stand in the grid and the layout is either
  // the same or extended.
  if (!comparing || (spec !== app.layout && !extending)) use('stopCompare')?.();
  if (!options.hang && !extending) {
    app.hang = null;
    use('hangBar')?.();
  }
  // Must run while app.viewports still has the old order. Added rows alone need no rearranging,
  // because windows are stored row by row and new ones simply join the end.
  if (extending && columns > oldColumns) app.viewports = widened(rows, columns, oldRows, oldColumns);
  app.layout = spec;
  // Relative track sizes. Extending 1x2 with columns [2, 1] to 1x3 gives [2, 1, 1]; any other
  // change makes all tracks equal.
  const sizes = (count: number, old: number[] = []) =>
    Array.from({ length: count }, (_, i) => (extending ? (old[i] ?? 1) : 1));
  app.colFr = sizes(columns, app.colFr);
  app.rowFr = sizes(rows, app.rowFr);
  fillGrid(rows * columns);
  use('layoutChanged')?.(spec);
  if (!options.keepEmpty) fillEmpty(app.viewports, options);
  // The active window may have been cut off by a smaller grid. The first one exists for certain,
  // as a valid grid has at least one cell.
  if (!app.active || !app.viewports.includes(app.active)) setActive(app.viewports[0]!);
  redrawOthers(null);
}

/** New columns come to the right, so that each window keeps its cell. */
function widened(rows: number, columns: number, oldRows: number, oldColumns: number): Viewport[] {
  // Going from 2x2 to 2x3, cells 0 and 1 keep old windows 0 and 1, cells 3 and 4 get old windows 2
  // and 3, and cells 2 and 5 get new ones. An old cell without a window is also given a new one.
  const old = app.viewports;
  return Array.from({ length: rows * columns }, (_, cell) => {
    const row = Math.floor(cell / columns);
    const column = cell % columns;
    const stays = row < oldRows && column < oldColumns;
    return (stays && old[row * oldColumns + column]) || new Viewport();
  });
}

/**
 * Cuts or pads the list to exactly count windows, then puts their elements into the page in the
 * same order. Fusion is stopped for the windows that fall out while the old list is still at hand.
 */
function fillGrid(count: number): void {
  const windows = app.viewports.slice(0, count);
  while (windows.length < count) windows.push(new Viewport());
  for (const dropped of app.viewports.slice(count)) use('Fusion')?.stop(dropped);
  app.viewports = windows;
  byId('grid').replaceChildren(...windows.map((viewport) => viewport.el));
  applyGridSizes();
}

/**
 * Removes a window and closes up the rest. Windows without a series go with it, so the new grid is
 * sized by the series that remain.
 */
export function closeViewport(viewport: Viewport): void {
  use('Fusion')?.stop(viewport);
  use('detachFromOrtho')?.(viewport);
  unmaximize();
  const rest = app.viewports.filter((other) => other !== viewport && other.series);
  // Nothing else is shown, so the grid is not reduced: the mirror is left, or the program's start
  // is shown, or the window is merely emptied and stays.
  if (!rest.length) {
    if (app.preMirror) use('exitMirror')?.();
    else if (app.tool) use('toolHome')?.();
    else {
      viewport.clear();
      refreshUi();
    }
    return;
  }
  const spec = layoutFor(rest.length, app.layout);
  // The list is shortened before setLayout, which keeps windows from the front; otherwise the
  // closed one could stay and a later one be dropped. It also lets setLayout notice that a
  // compared window has gone.
  app.viewports = rest;
  setLayout(spec, { keepEmpty: true });
  if (!app.active?.series) setActive(rest[0]!);
  refreshUi();
  redrawOthers(null);
}

/**
 * Makes a window the active one. The costly redraws, charts and notes follow only a real change,
 * but the frame classes are set on each call, since the windows in the grid may be new.
 */
export function setActive(viewport: Viewport): void {
  const changed = app.active !== viewport;
  app.active = viewport;
  app.touched = viewport;
  use('followMpr3d')?.(viewport);
  if (changed) {
    redrawOthers(null);
    use('Charts')?.refresh();
    use('Notes')?.render();
  }
  for (const other of app.viewports) other.el.classList.toggle('active', other === viewport);
  refreshUi();
}

/** Without a word in the status line: other changes end it too. */
function unmaximize(): void {
  app.maxVp = null;
  markMaximized();
}

/**
 * The grid and the window each carry a class, and both are derived from app.maxVp. With null no
 * window matches, so the same code also takes the marks off.
 */
function markMaximized(): void {
  byId('grid').classList.toggle('maxed', !!app.maxVp);
  for (const viewport of app.viewports) viewport.el.classList.toggle('max', viewport === app.maxVp);
}

/**
 * Fills the grid with one window, or brings all back if it fills it already. In a grid with a
 * single window there is nothing to enlarge, so the call acts as a return.
 */
export function toggleMaximize(viewport: Viewport): void {
  const fills = app.maxVp !== viewport && app.viewports.length > 1;
  // Clean mode with several windows rests on a maximised one, so it has to end along with it.
  if (!fills) setClean(false);
  app.maxVp = fills ? viewport : null;
  markMaximized();
  if (viewport.el.classList.contains('mpr3d-host')) use('View3d')?.syncDockSize();
  else setActive(viewport);
  redrawOthers(null);
  showStatus(fills ? T('Окно на весь экран · двойной щелчок или Esc — вернуть все окна') : '');
}

/** A double click on an image: the window fills the grid, then the image the whole screen, then all comes back. */
export function enlargeStep(viewport: Viewport): void {
  // From clean mode one step goes all the way back, past the maximised state. A grid with a single
  // window skips the middle step and goes straight to clean mode.
  if (app.clean) {
    setClean(false);
    unmaximize();
    redrawOthers(null);
  } else if (app.maxVp === viewport || app.viewports.length === 1) setClean(true, viewport);
  else toggleMaximize(viewport);
}

let hintTimer = 0;

/** Nothing but images, on the whole screen. */
export function setClean(on: boolean, viewport: Viewport | null = app.active): void {
  // Does nothing if the state is already as asked. Turning on also needs a window with a series
  // and no open 3D view; turning off is never refused for these reasons.
  if (on === !!app.clean || (on && (!viewport?.series || use('View3d')?.open))) return;
  if (on) {
    // The test for app.maxVp matters: toggling a window that already fills the grid would shrink
    // it.
    if (app.viewports.length > 1 && app.maxVp !== viewport) toggleMaximize(viewport!);
    use('setSnapshotPick')?.(false);
  }
  app.clean = on;
  document.body.classList.toggle('clean', on);
  void api.viewer.clean(on);
  // A timer left from an earlier entry would otherwise hide the hint too soon after a quick exit
  // and return.
  clearTimeout(hintTimer);
  const hint = cleanHint();
  hint.hidden = !on;
  if (on)
    hintTimer = window.setTimeout(() => {
      hint.hidden = true;
    }, CLEAN_HINT_MS);
  redrawOthers(null);
}

/**
 * The hint element is made at first use and then found again by its id, so later calls only show
 * or hide it.
 */
function cleanHint(): HTMLElement {
  const made = document.getElementById('clean-hint');
  if (made) return made;
  const hint = el('div', { id: 'clean-hint', textContent: T('Esc или двойной щелчок — вернуть программу') });
  document.body.append(hint);
  return hint;
}

export function startGrid(): void {
  addCommands({
    clean: {
      name: 'Только снимок на весь экран',
      enabled: () => !!app.active?.series,
      // While clean mode is on, the command goes through enlargeStep, so that the maximised window
      // is also put back.
      run: () => (app.clean ? enlargeStep(app.active!) : setClean(true)),
    },
  });
  provide('setLayout', setLayout);
  provide('setActive', setActive);
  provide('closeViewport', closeViewport);
  provide('toggleMaximize', toggleMaximize);
  provide('setClean', setClean);
  addEventListener('resize', () => redrawOthers(null));
  // The toolbar and the panels take room without a change of the window. A picture drawn for another size is stretched.
  new ResizeObserver(() => redrawOthers(null)).observe(byId('grid'));
}
