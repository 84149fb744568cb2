/** A thread that reads and copies the files of studies, so that the main process never waits for a disc. */
import { serveTasks } from '../../../dicom/main/serveTasks.ts';
import type { Tasks } from '../../../dicom/main/workerPool.ts';
import { copyFiles } from './copyFiles.ts';
import { copyingMark } from './copyIntoDatabase.ts';
import { readFileHeader } from './fileHeader.ts';
import { anyReachable, filledFiles, foldersIn, reachableFiles, stampsOf } from './reachableFiles.ts';
import { holdSamePicture } from './samePicture.ts';

/** One after another: the order of the answers is that of the files. */
async function each<R>(files: string[], work: (file: string) => Promise<R>): Promise<R[]> {
  const results: R[] = [];
  for (const file of files) results.push(await work(file));
  return results;
}

const tasks = {
  readHeaders: async (files: string[]) => (await each(files, readFileHeader)).filter((header) => header !== undefined),
  copy: copyFiles,
  // It needs the names of all elements, which take long to load.
  correctMaps: async (files: string[], source: string) => (await import('./correctMaps.ts')).correctMaps(files, source),
  holdSamePicture,
  reachable: (files: string[]) => reachableFiles(files),
  filled: filledFiles,
  stamps: stampsOf,
  foldersIn,
  copyingMarks: (folders: string[]) => folders.map(copyingMark),
  anyReachable: (lists: string[][]) => lists.map((files) => anyReachable(files)),
} satisfies Tasks;
export type StudyFileTasks = typeof tasks;

serveTasks(tasks);
