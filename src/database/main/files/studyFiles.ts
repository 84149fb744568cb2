import { join } from 'node:path';
import { openWorkerPool } from '../../../dicom/main/workerPool.ts';
import type { CopyOutcome } from './copyIntoDatabase.ts';
import type { FileHeader } from './fileHeader.ts';
import type { StudyFileTasks } from './studyFiles.worker.ts';

/**
 * A network folder or a stick answers several requests at once. These threads wait for it, not the few that Node.js
 * has for all files of the program.
 */
const THREADS = 4;
const FILES_AT_ONCE = 50;
/** A file of many gigabytes on a slow disc takes its time; a disc that is gone takes for ever. */
const LIMIT_MS = 60 * 60_000;

/** Reads and copies the files of studies away from the main process's own thread. */
export interface StudyFiles {
  /** In the order of the files, without those that are no images of a study. */
  readHeaders(files: string[]): Promise<FileHeader[]>;
  /** Whether one of them has pixels, or can't be read. */
  anyPicture(files: string[]): Promise<boolean>;
  /** One after another; `first` is the place of the first among all that are copied together. */
  copy(database: string, files: string[], first: number): Promise<CopyOutcome[]>;
}

export function openStudyFiles(resources: string): StudyFiles {
  const pool = openWorkerPool<StudyFileTasks>(join(resources, 'main/studyFiles.worker.js'), THREADS);
  const limit = { limitMs: LIMIT_MS };
  return {
    async readHeaders(files) {
      const parts: Promise<FileHeader[]>[] = [];
      for (let at = 0; at < files.length; at += FILES_AT_ONCE)
        parts.push(pool.run('readHeaders', [files.slice(at, at + FILES_AT_ONCE)], limit));
      return (await Promise.all(parts)).flat();
    },
    anyPicture: async (files) => files.length > 0 && pool.run('anyPicture', [files], limit),
    copy: (database, files, first) => pool.run('copy', [database, files, first], limit),
  };
}
