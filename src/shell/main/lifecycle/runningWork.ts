/*
 * Remembers promises until they end, failed or not, so that others can wait for them up to a
 * limit.
 */
import type { RunningWork } from '../program.ts';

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
    async settled(limitMs) {
      let timer: NodeJS.Timeout | undefined;
      const limit = new Promise((resolve) => {
        timer = setTimeout(resolve, limitMs);
      });
      // Waits only for what runs now; workEnded asks again for work begun since.
      await Promise.race([Promise.allSettled(running), limit]);
      clearTimeout(timer);
    },
  };
}
