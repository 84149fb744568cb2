/** A pool of workers for one calculation; each fits one slice at a time. */
import { clamp } from '../../../base/numbers.ts';
import type { fitSlice, SliceResult } from '../core/dixonFit.ts';

export interface FitJob {
  id: number;
  args: Parameters<typeof fitSlice>;
}
export type FitAnswer = { id: number; r: SliceResult } | { id: number; error: string };

export interface Fitters {
  count: number;
  fit(...args: FitJob['args']): Promise<SliceResult>;
  /** Ends the workers and rejects every open job. */
  close(): void;
}

/** By default two processors are left to the window and the rest of the program. */
export function fitters(count = clamp((navigator.hardwareConcurrency || 4) - 2, 1, 4)): Fitters {
  const queue: FitJob[] = [];
  // Holds every open job by id, both those still queued and those already with a worker.
  const waiting = new Map<number, { resolve(result: SliceResult): void; reject(error: Error): void }>();
  let lastId = 0;
  let failure: Error | undefined;

  function feed(): void {
    // A worker is taken off `idle` with its job and returns when it answers, so none holds two at
    // once.
    while (idle.length && queue.length) idle.pop()!.postMessage(queue.shift());
  }

  function fail(message: string): void {
    // The first failure is kept for good: later calls of `fit` are rejected with it, and closing
    // the pool afterwards doesn't replace it.
    failure ??= new Error(message);
    queue.length = 0;
    for (const { reject } of waiting.values()) reject(failure);
    waiting.clear();
  }

  function startWorker(): Worker {
    const worker = new Worker('dixon.worker.js');
    worker.onmessage = ({ data }: MessageEvent<FitAnswer>) => {
      const job = waiting.get(data.id);
      waiting.delete(data.id);
      // The job can be gone already if the pool failed in the meantime. An error answer concerns
      // this job alone, and the worker goes on to the next.
      if ('error' in data) job?.reject(new Error(data.error));
      else job?.resolve(data.r);
      idle.push(worker);
      feed();
    };
    // Such an error names no job, so all open ones are rejected; otherwise the lost one would wait
    // for ever.
    worker.onerror = (event) => {
      event.preventDefault();
      fail(event.message || 'worker');
    };
    return worker;
  }

  const workers = Array.from({ length: count }, startWorker);
  // A copy, because `idle` shrinks while workers are busy and `close` must still reach them all.
  const idle = [...workers];
  return {
    count,
    fit: (...args) =>
      new Promise((resolve, reject) => {
        if (failure) return reject(failure);
        waiting.set(++lastId, { resolve, reject });
        queue.push({ id: lastId, args });
        feed();
      }),
    // After a finished calculation no job is open, and this merely ends the workers and bars new
    // fits.
    close() {
      for (const worker of workers) worker.terminate();
      fail('closed');
    },
  };
}
