import { PROGRAM_MODES, type SeriesWork, type ViewerOpenOptions } from '../../../base/records/opening.ts';
import type { ProgramWindow, Rectangle } from '../../../platform/types.ts';
import type { Program, ViewerOpening } from '../program.ts';
import { whenReady } from './handOver.ts';
import { createOpenWork } from './openWork.ts';

/** Every way of opening images ends here: the files find their window, and the window comes forward. */
export function createViewerOpening(program: Program): ViewerOpening {
  const { windows, files, bridge, state } = program;
  const works = createOpenWork(program);
  /** They come forward by themselves when their first frame is there. */
  const starting = new WeakSet<ProgramWindow>();

  /** A window that studies from the database may go to. A page that crashed would lose them. */
  const reads = (viewer: ProgramWindow) =>
    !viewer.destroyed && !viewer.crashed && !windows.isAnalysis(viewer) && !program.monitors.isSecondary(viewer);

  function existingWindow(focusStudy: string | undefined): ProgramWindow | null {
    const readers = [...windows.viewers].filter(reads);
    const holder = focusStudy && readers.find((viewer) => windows.studiesOf(viewer).includes(focusStudy));
    if (holder) return holder;
    const last = windows.viewerTarget();
    if (!last) return null;
    const target = program.monitors.primaryOf(last) ?? last;
    return reads(target) ? target : (readers.at(-1) ?? null);
  }

  function open(paths: string[], options: ViewerOpenOptions = {}): ProgramWindow | null {
    if (state.locked) {
      void program.gate.refresh(false);
      return null;
    }
    files.allow(paths);
    const ordered = options.newWindow && workOf(options);
    const holder = ordered && works.holder(ordered);
    if (holder) {
      bringForward(holder);
      return holder;
    }
    const existing = options.newWindow ? null : existingWindow(options.focusStudy);
    const place = options.newWindow ? undefined : windows.placeForViewer();
    const viewer = existing ?? windows.createViewer({ analysis: options.mode !== undefined, place });
    bridge.send(viewer, 'onOpenPaths', paths, options);
    const comeForward = () => {
      windows.handOver(options.newWindow ? null : windows.database, viewer, options.from);
      if (options.focusStudy && !options.newWindow) windows.returnPrograms(options.focusStudy);
    };
    if (existing) comeForward();
    else {
      starting.add(viewer);
      whenReady(viewer, () => {
        starting.delete(viewer);
        comeForward();
      });
      // Until its page tells what became of the order.
      if (ordered) works.set(viewer, ordered);
    }
    return viewer;
  }

  function bringForward(viewer: ProgramWindow): void {
    if (!starting.has(viewer)) windows.handOver(null, viewer);
  }

  bridge.handle('viewer.elsewhere', ({ window }, work) => {
    const holder = works.isWork(work) && works.holder(work, window);
    if (holder) bringForward(holder);
    return !!holder;
  });

  bridge.handle('viewer.open', (_source, paths, options) => {
    const allowed = Array.isArray(paths) ? paths.filter((path) => files.has(path)) : [];
    if (allowed.length === 0) return false;
    return open(allowed, readOptions(options)) !== null;
  });

  return { open };
}

/** What a page may ask for, field by field. A field that fails its check is absent. */
export function readOptions(asked: unknown): ViewerOpenOptions {
  if (typeof asked !== 'object' || asked === null) return {};
  const fields = asked as Record<string, unknown>;
  const mode = oneOf(PROGRAM_MODES, fields.mode);
  const options: ViewerOpenOptions = {
    focusStudy: text(fields.focusStudy),
    seriesUid: text(fields.seriesUid),
    newWindow: fields.newWindow ? true : undefined,
    from: origin(fields.from),
    compare: text(fields.compare),
    hideName: fields.hideName ? true : undefined,
    mode,
    run: oneOf(['ct-lungs', 'ct-dose'], fields.run),
  };
  if (mode === 'liver') {
    options.liverManual = fields.liverManual === true;
    const slice = fields.sourceSlice;
    if (Number.isSafeInteger(slice) && (slice as number) >= 0) options.sourceSlice = slice as number;
  }
  if (mode === 'adc') options.adcStart = oneOf(['calculate', 'scanner', 'hist'], fields.adcStart);
  return options;
}

/** The viewer adds to the UID of a series that it has split. */
function workOf({ mode, focusStudy, seriesUid }: ViewerOpenOptions): SeriesWork | undefined {
  const series = seriesUid ? [seriesUid.replace(/[#@].*/, '')] : [];
  return mode && focusStudy ? { mode, study: focusStudy, series } : undefined;
}

const text = (value: unknown) => (typeof value === 'string' ? value : undefined);

function oneOf<const T extends string>(choices: readonly T[], value: unknown): T | undefined {
  return choices.find((choice) => choice === value);
}

/** A smaller rectangle is no row or preview that a window could be seen to grow from. */
function origin(value: unknown): Rectangle | undefined {
  const { x, y, width, height } = (value ?? {}) as Rectangle;
  if (![x, y, width, height].every(Number.isFinite) || width <= 20 || height <= 10) return undefined;
  return { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
}
