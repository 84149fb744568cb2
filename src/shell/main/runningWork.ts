import type { RunningWork } from './program.ts';

/** Work that has not ended by then hangs, and must not keep the program from quitting for ever. */
const LIMIT_MS = 10 * 60_000;

export function createRunningWork(): RunningWork {
  const running = new Set<Promise<unknown>>();
  return {
    track(work) {
      running.add(work);
      const ended = () => running.delete(work);
      work.then(ended, ended);
      return work;
    },
    get busy() {
      return running.size > 0;
    },
    async settled(limitMs = LIMIT_MS) {
      let timer: NodeJS.Timeout | undefined;
      const limit = new Promise((resolve) => {
        timer = setTimeout(resolve, limitMs);
      });
      await Promise.race([Promise.allSettled(running), limit]);
      clearTimeout(timer);
    },
  };
}
