/** One piece of work as the display knows it. Times are wall-clock milliseconds. */
export interface ProgressTask {
  label: string;
  done: number;
  /** 0 while nobody knows the total. */
  total: number;
  /** Takes the place of the counted text; for a finished task, its result. */
  text: string;
  /** The numbers count one stage of several, so they say nothing about the time left. */
  stage: boolean;
  /** A step of some other work, such as reading the images it needs. */
  part: boolean;
  started: number;
  /** Last update. */
  at: number;
  /** When the result goes; 0 while the task runs. */
  hideAt: number;
  error: boolean;
  /** Where and when the present estimate of the time left began. */
  from: number;
  since: number;
}

/** Work that ends sooner than this leaves no result behind. */
const QUICK = 700;
const RESULT_MS = 2500;
const FAILURE_MS = 8000;
/** A sender that says nothing for so long has stopped without a last word. */
const SILENT = 5 * 60_000;

export const FAILED = 'не получилось';

export const isRunning = (task: ProgressTask) => task.hideAt === 0;

/** The window's tasks in the order in which they started. */
export function createTasks() {
  const tasks = new Map<string, ProgressTask>();

  function end(task: ProgressTask, text: string, error: boolean, now: number): void {
    Object.assign(task, { text, error, hideAt: now + (error ? FAILURE_MS : RESULT_MS) });
  }

  return {
    get: (id: string) => tasks.get(id),
    any: () => tasks.size > 0,
    drop: (id: string) => tasks.delete(id),

    set(id: string, label: string, done: number, total: number, text: string, stage: boolean): void {
      const now = Date.now();
      const known = tasks.get(id);
      const running = known && isRunning(known) ? known : undefined;
      const goesOn = running && running.total === total && done >= running.done;
      const update: ProgressTask = {
        label,
        done,
        total,
        text,
        stage,
        part: id.startsWith('read:'),
        started: running?.started ?? now,
        at: now,
        hideAt: 0,
        error: false,
        from: goesOn ? running.from : done,
        since: goesOn ? running.since : now,
      };
      if (running) Object.assign(running, update);
      else {
        // A new run goes to the end: it began last.
        tasks.delete(id);
        tasks.set(id, update);
      }
    },

    /** Tells how long the result stays, or null when there was nothing to end. */
    finish(id: string, text: string, error: boolean): number | null {
      const task = tasks.get(id);
      if (!task || !isRunning(task)) return null;
      const now = Date.now();
      if (!error && now - task.started < QUICK) {
        tasks.delete(id);
        return 0;
      }
      end(task, text, error, now);
      return task.hideAt - now;
    },

    /** Takes away results whose time is over and gives up on transfers that fell silent. */
    expire(now: number): void {
      for (const [id, task] of tasks) {
        if (!isRunning(task)) {
          if (task.hideAt <= now) tasks.delete(id);
        } else if (id.startsWith('rx:') && now - task.at > SILENT) end(task, 'снимки перестали приходить', true, now);
      }
    },

    /** The task to show: a failure is never hidden behind other work, a result never hides work that runs. */
    chosen(): { id: string; task: ProgressTask } | undefined {
      const list = [...tasks].map(([id, task]) => ({ id, task }));
      return list.findLast(({ task }) => task.error) ?? list.findLast(({ task }) => isRunning(task)) ?? list.at(-1);
    },

    /** How much other work runs beside the shown task; steps are no work of their own. */
    othersRunning(shown: ProgressTask): number {
      if (shown.part) return 0;
      return [...tasks.values()].filter((task) => task !== shown && isRunning(task) && !task.part).length;
    },
  };
}
