/** Who goes on without a pause loses no more than this with a crash. */
const LONGEST_MS = 2000;

export interface PauseTimer {
  readonly isWaiting: boolean;
  /** The job runs after this time, unless it is asked for again meanwhile. */
  ask(ms: number): void;
  stop(): void;
}

/** Gathers what comes quickly after one another into one job, such as a save, and never puts it off for long. */
export function pauseTimer(job: () => unknown): PauseTimer {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let latest = 0;

  function stop(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  return {
    get isWaiting() {
      return timer !== undefined;
    },
    ask(ms) {
      const now = performance.now();
      if (timer === undefined) latest = now + Math.max(ms, LONGEST_MS);
      clearTimeout(timer);
      timer = setTimeout(
        () => {
          timer = undefined;
          job();
        },
        Math.min(ms, latest - now),
      );
    },
    stop,
  };
}
