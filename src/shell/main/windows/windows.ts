import type { ProgramWindow, Rectangle, WindowOptions } from '../../../platform/types.ts';
import type { Program, Windows } from '../program.ts';
import { createHandOver } from './handOver.ts';
import { toFocused } from './menu.ts';
import { createOpenStudies } from './openStudies.ts';
import { createScreens } from './screens.ts';

const BACKGROUND = '#1d1e20';
const POPUP_BACKGROUND = '#26272a';

/** One that fills the screen goes back to where it stood before. */
const placeOf = ({ fullScreen, normalBounds, bounds }: ProgramWindow) => (fullScreen ? normalBounds : bounds);

/** The database window and the viewers: how they are made, close, come forward and come back. */
export function createWindows(program: Program): Windows {
  const { platform, state, bridge } = program;
  const viewers = new Set<ProgramWindow>();
  const analysis = new WeakSet<ProgramWindow>();
  const cleanFull = new WeakSet<ProgramWindow>();
  /** Viewers that the doctor has worked in. */
  const used = new WeakSet<ProgramWindow>();
  let database: ProgramWindow | null = null;
  let lastViewer: ProgramWindow | null = null;
  /** Where the viewer that closed last stood. */
  let lastBounds: Rectangle | null = null;

  const { handOver, appear, dropEnd } = createHandOver(program);
  const studies = createOpenStudies(program);
  const { onOneScreen, isOnScreen, mainRoom } = createScreens(platform);

  const own = () => (database ? [database, ...viewers] : [...viewers]).filter((window) => !window.destroyed);
  /** The program windows are going away for good, or until the start window lets the program in again. */
  const leaving = () => state.quitting || state.locked;

  function createWindow(
    options: Pick<WindowOptions, 'role' | 'page' | 'title' | 'height' | 'show' | 'place' | 'popups'>,
  ) {
    const window = platform.createWindow({
      ...options,
      width: 1400,
      background: BACKGROUND,
      bridge: true,
      scripts: true,
    });
    window.on('loaded', () => window.setZoom(program.help.interfaceSize));
    return window;
  }

  function createDatabase(place?: Rectangle): ProgramWindow {
    const window = createWindow({
      place,
      role: 'database',
      page: '/database.html',
      title: program.language.T('Quillora — База исследований'),
      height: 880,
      show: true,
    });
    database = window;
    window.addCloseRule(() => {
      if (leaving() || ![...viewers].some((viewer) => viewer.visible)) return true;
      window.hide();
      return false;
    });
    let bounds = window.bounds;
    window.on('closing', () => {
      bounds = window.bounds;
    });
    window.on('closed', () => {
      if (database !== window) return;
      database = null;
      keepOneVisible(bounds);
    });
    studies.tellDatabase();
    return window;
  }

  function createViewer(options: { analysis?: boolean; place?: Rectangle } = {}): ProgramWindow {
    const viewer = createWindow({
      role: 'viewer',
      page: '/viewer.html',
      title: 'Quillora (Квиллора)',
      height: 900,
      show: false,
      place: options.place,
      popups: {
        'osr-charts': {
          title: program.language.T('Графики — Quillora (Квиллора)'),
          background: POPUP_BACKGROUND,
          minWidth: 380,
          minHeight: 420,
        },
        'osr-report': {
          title: program.language.T('Описание — Quillora (Квиллора)'),
          background: POPUP_BACKGROUND,
          minWidth: 400,
          minHeight: 450,
        },
      },
    });
    viewers.add(viewer);
    lastViewer = viewer;
    if (options.analysis) analysis.add(viewer);

    viewer.on('focus', () => {
      used.add(viewer);
      lastViewer = viewer;
    });
    viewer.on('gone', (reason) => {
      if (reason === 'memory') recoverFromMemory(viewer);
    });
    viewer.on('closing', () => {
      lastBounds = placeOf(viewer);
    });
    viewer.on('closed', () => {
      program.monitors.forget(viewer);
      viewers.delete(viewer);
      if (lastViewer === viewer) lastViewer = [...viewers].at(-1) ?? null;
      studies.forget(viewer);
      keepOneVisible(lastBounds);
    });
    return viewer;
  }

  /**
   * After a window closed: the program never runs on with hidden windows alone. With no viewer left the
   * database window comes back in the place that became free, else the viewer used last.
   */
  function keepOneVisible(place: Rectangle | null): void {
    if (leaving() || own().some((window) => window.visible)) return;
    const next = viewers.size === 0 ? database : viewerTarget();
    if (next) appear(next, place);
  }

  /** The page of a viewer ran out of memory: the window goes, and the doctor is told in the database window. */
  function recoverFromMemory(viewer: ProgramWindow): void {
    if (state.quitting || viewer.destroyed) return;
    const seen = (window: ProgramWindow) => window.visible && !window.minimised;
    const othersSeen = [...viewers].some((other) => other !== viewer && seen(other) && !other.crashed);
    if (!state.locked && seen(viewer) && !othersSeen) {
      dropEnd();
      if (database?.crashed) {
        const dead = database;
        database = null;
        dead.destroy();
      }
      const window = database ?? createDatabase(viewer.normalBounds);
      if (window.minimised) window.restore();
      if (onOneScreen(window.bounds, viewer.normalBounds)) window.setBounds(viewer.normalBounds);
      showDatabase('viewer-memory', window);
    }
    viewer.destroy();
  }

  /** For the first viewer: that of the list, unless the images stood on another screen. */
  function placeForViewer(): Rectangle | undefined {
    if (!database?.visible) return undefined;
    const stoodApart = lastBounds && isOnScreen(lastBounds) && !onOneScreen(lastBounds, database.bounds);
    return stoodApart ? lastBounds! : database.bounds;
  }

  function viewerTarget(): ProgramWindow | null {
    return lastViewer?.destroyed ? null : lastViewer;
  }

  function showDatabase(command = '', front: ProgramWindow | null = platform.focusedWindow()): void {
    if (state.locked) {
      void program.gate.refresh(false);
      return;
    }
    const window = database ?? createDatabase(front?.normalBounds);
    // It may have crashed while nobody saw it.
    if (window.crashed) window.reload();
    handOver(front && viewers.has(front) ? front : null, window);
    if (command) bridge.send(window, 'onBrowserCommand', command);
  }

  function toggleDatabase(): void {
    const viewer = viewerTarget();
    const front = platform.focusedWindow();
    if (database && front === database && viewer) {
      handOver(database, viewer);
      returnPrograms();
    } else showDatabase('', front);
  }

  /**
   * A program's window gives its place to the database window, and studies that are opened there go to other windows. It
   * may hold results that were not saved, so it comes back on top of them. With a study, only where it is shown.
   */
  function returnPrograms(studyUid?: string): void {
    for (const viewer of viewers) {
      const isMeant = studyUid === undefined || studies.of(viewer).includes(studyUid);
      if (isMeant && analysis.has(viewer) && used.has(viewer) && !viewer.visible) appear(viewer, null);
    }
  }

  function allToFront(): void {
    const front = platform.focusedWindow();
    for (const window of platform.windows())
      if (window !== front && window.visible && !window.minimised) window.focus();
    front?.focus();
    returnPrograms();
  }

  // The desktop brings back what was seen on a screen that is gone, at best, and nothing that was hidden there.
  platform.on('displayRemoved', () => {
    const room = mainRoom();
    for (const window of own())
      if (room && !isOnScreen(placeOf(window)) && !program.monitors.isSecondary(window)) window.setBounds(room);
  });

  bridge.handle('showBrowser', ({ window }, command) => {
    showDatabase(typeof command === 'string' ? command : '', window);
    return null;
  });

  return {
    get database() {
      return database;
    },
    viewers,
    viewerTarget,
    own,
    createDatabase,
    createViewer,
    placeForViewer,
    isAnalysis: (viewer) => analysis.has(viewer),
    setCleanFull(viewer, on) {
      if (on) cleanFull.add(viewer);
      else cleanFull.delete(viewer);
    },
    isCleanFull: (viewer) => cleanFull.has(viewer),
    handOver,
    showDatabase,
    toggleDatabase,
    returnPrograms,
    allToFront,
    studiesOf: studies.of,
    toFocused: (command) => toFocused(program, command),
  };
}
