import { byId } from '../dom.ts';
import { provide } from '../registry.ts';
import { line } from './line.ts';
import { findPlace } from './place.ts';
import { createRow } from './row.ts';
import { createTasks, FAILED, isRunning, type ProgressTask } from './tasks.ts';
import { infoOf, percentOf } from './wording.ts';

/** Reports how far the work is. Waiting for it lets the window draw. */
export type Step = (done?: number, total?: number, text?: string) => Promise<void>;

/** The window's one display of long work. Each piece of work reports under its own id. */
export interface ProgressDisplay {
  /** Starts or updates a task; `total` 0 means that nobody knows the total. */
  set(id: string, label: string, done?: number, total?: number, text?: string, stage?: boolean): void;
  /** Ends a running task. Without a running task of this id nothing happens. */
  finish(id: string, text?: string, error?: boolean): void;
  /** Takes a task away without a result. */
  drop(id: string): void;
  /** Shows the task, does the work and tells how it ended: false, null and `{ ok: false }` are failures. */
  run<R>(id: string, label: string, work: (step: Step) => R | Promise<R>): Promise<R>;
  /** Shows the task while work that already goes on does so; gives the same promise back. */
  track<P extends Promise<unknown>>(id: string, label: string, promise: P): P;
  /** Resolves when the next frame is on the screen, or soon in a window that paints none. */
  painted(): Promise<void>;
  line(percent?: number | null): string;
  /** While the task is shown running, a button stops it so. */
  stoppable(id: string, stop: () => unknown): void;
  /** Stops a task as its button does. */
  stop(id: string): void;
}

declare module '../registry.ts' {
  interface PageModules {
    Progress: ProgressDisplay;
  }
}

const TICK_MS = 1000;
const PAINT_WAIT_MS = 60;

const isFailure = (result: unknown) =>
  result === false || result === null || (typeof result === 'object' && (result as { ok?: unknown }).ok === false);

function painted(): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, PAINT_WAIT_MS);
    // The frame is painted after its callbacks; a timer started there comes after the painting.
    requestAnimationFrame(() => setTimeout(resolve));
  });
}

const tasks = createTasks();
const stops = new Map<string, () => unknown>();
const tracked = new Map<string, { pending: number; failed: boolean }>();
/** Shows the tasks as they are now; in a page without the display nothing. */
let render = () => {};

const set: ProgressDisplay['set'] = (id, label, done = 0, total = 0, text = '', stage = false) => {
  tasks.set(id, label, done, total, text, stage);
  render();
};

const finish: ProgressDisplay['finish'] = (id, text = '', error = false) => {
  const stays = tasks.finish(id, text, error);
  if (stays === null) return;
  if (stays) setTimeout(() => render(), stays + 50);
  render();
};
const finishBy = (id: string, failed: boolean) => finish(id, failed ? FAILED : '', failed);

async function run<R>(id: string, label: string, work: (step: Step) => R | Promise<R>): Promise<R> {
  set(id, label);
  await painted();
  let waited = performance.now();
  let over = false;
  const step: Step = async (done, total, text) => {
    const task = tasks.get(id);
    // A step that comes late must not start a task that nobody ends.
    if (over || (task && !isRunning(task))) return;
    set(id, label, done, total, text);
    if (performance.now() - waited <= PAINT_WAIT_MS) return;
    await painted();
    waited = performance.now();
  };
  try {
    const result = await work(step);
    finishBy(id, isFailure(result));
    return result;
  } catch (error) {
    finishBy(id, true);
    throw error;
  } finally {
    over = true;
  }
}

function track<P extends Promise<unknown>>(id: string, label: string, promise: P): P {
  const group = tracked.get(id) ?? { pending: 0, failed: false };
  tracked.set(id, group);
  group.pending++;
  set(id, label);
  const settle = (failed: boolean) => {
    group.failed ||= failed;
    if (--group.pending) return;
    tracked.delete(id);
    finishBy(id, group.failed);
  };
  promise.then(
    (result) => settle(isFailure(result)),
    () => settle(true),
  );
  return promise;
}

export const Progress: ProgressDisplay = {
  set,
  finish,
  drop(id) {
    if (tasks.drop(id)) render();
  },
  run,
  track,
  painted,
  line,
  stoppable: (id, stop) => void stops.set(id, stop),
  stop: (id) => void stops.get(id)?.(),
};

/** `isEmpty` tells whether the window shows no images yet; opening the first ones is shown larger. */
export function startProgress({ isEmpty = () => false }: { isEmpty?: () => boolean } = {}): void {
  const element = byId('progress');
  const row = createRow(element, () => {
    const chosen = tasks.chosen();
    if (chosen) Progress.stop(chosen.id);
  });
  const place = findPlace(element, show);
  let shownBefore: ProgressTask | undefined;
  let tick: ReturnType<typeof setInterval> | undefined;

  function show(): void {
    const now = Date.now();
    tasks.expire(now);
    if (tasks.any()) tick ??= setInterval(show, TICK_MS);
    else {
      clearInterval(tick);
      tick = undefined;
    }
    const chosen = tasks.chosen();
    place.show(chosen !== undefined);
    const reading = chosen?.id === 'open' && isRunning(chosen.task);
    element.classList.toggle('reading', reading);
    element.classList.toggle('opening', reading && place.inFooter() && isEmpty());
    row.offerStop(chosen !== undefined && isRunning(chosen.task) && stops.has(chosen.id));
    if (chosen) draw(chosen.task, now);
  }

  function draw(task: ProgressTask, now: number): void {
    const running = isRunning(task);
    const percent = percentOf(task);
    const { info, left } = infoOf(task, now);
    const others = tasks.othersRunning(task);
    if (shownBefore !== task) row.fill(null);
    shownBefore = task;
    if (percent !== null) row.fill(percent);
    row.state(task.error ? 'failed' : !running ? 'done' : percent === null ? 'open-ended' : 'counted');
    row.write({
      label: task.label,
      info,
      left,
      more: others ? `ещё ${others}` : '',
      percent: running && percent !== null && !info.includes('%') ? `${Math.floor(percent)}%` : '',
    });
  }

  render = show;
  provide('Progress', Progress);
}
