/*
 * Runs the demo worker's draw task in a pool of one, opened anew for each write, and passes its
 * messages to onProgress. The pool is ended on success and failure alike, and a failure still
 * reaches the caller.
 */
import { join } from 'node:path';
import type { DemoProgress } from '../../../base/records/studies.ts';
import { openWorkerPool } from '../../../dicom/main/workerPool.ts';
import type { DrawnDemo, Program } from '../../../shell/main/program.ts';
import type { DemoTasks } from './demo.worker.ts';

const LIMIT_MS = 5 * 60_000;

export function createDrawnDemo({ platform }: Program): DrawnDemo {
  return {
    async write(folder, onProgress) {
      const pool = openWorkerPool<DemoTasks>(join(platform.paths.resources, 'main/demo.worker.js'), 1);
      const hear = (news: unknown) => onProgress(news as DemoProgress);
      await pool.run('draw', [folder], { limitMs: LIMIT_MS, hear }).finally(pool.end);
    },
  };
}
