import { join } from 'node:path';
import { openWorkerPool } from '../../dicom/main/workerPool.ts';
import type { Platform } from '../../platform/types.ts';
import type { WordTasks } from './word.worker.ts';

const LIMIT_MS = 5 * 60_000;

/** Has a thread do a task, and ends it: Word files are read now and then. */
export function inWordThread<K extends keyof WordTasks>(
  { paths }: Platform,
  task: K,
  ...args: Parameters<WordTasks[K]>
): Promise<Awaited<ReturnType<WordTasks[K]>>> {
  const pool = openWorkerPool<WordTasks>(join(paths.resources, 'main/word.worker.js'), 1);
  return pool.run(task, args, { limitMs: LIMIT_MS }).finally(pool.end);
}
