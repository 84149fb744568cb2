/*
 * Fits one slice per message on a worker's thread and answers under the job's id, moving the maps'
 * buffers instead of copying them.
 */
import { fitSlice } from '../core/dixonFit.ts';
import type { FitAnswer, FitJob } from './fitters.ts';

addEventListener('message', ({ data: { id, args } }: MessageEvent<FitJob>) => {
  try {
    const r = fitSlice(...args);
    const transfer = 'refuse' in r ? [] : Object.values(r).map(({ buffer }) => buffer);
    postMessage({ id, r } satisfies FitAnswer, { transfer });
  } catch (error) {
    // Caught here, a failure rejects its own job; uncaught it would reach `onerror` and end the
    // whole pool.
    postMessage({ id, error: (error as Error).message || String(error) } satisfies FitAnswer);
  }
});
