/** A thread that reads and copies the files of studies, so that the main process never waits for a disc. */
import { serveTasks, tell } from '../../../dicom/main/serveTasks.ts';
import type { Tasks } from '../../../dicom/main/workerPool.ts';
import { copyIntoDatabase, copyingMark, markCopied } from './copyIntoDatabase.ts';
import { readFileHeader } from './fileHeader.ts';
import { anyReachable, filledFiles, foldersIn, reachableFiles } from './reachableFiles.ts';

const FILES_PER_NOTICE = 10;

/** One after another: the order of the answers is that of the files. */
async function each<R>(files: string[], work: (file: string, i: number) => Promise<R>): Promise<R[]> {
  const results: R[] = [];
  for (const [i, file] of files.entries()) results.push(await work(file, i));
  return results;
}

const tasks = {
  readHeaders: async (files: string[]) => (await each(files, readFileHeader)).filter((header) => header !== undefined),
  copy(database: string, files: string[], first: number, lasts: string[], studyUids: (string | undefined)[]) {
    const incomplete = new Set<string>();
    return each(files, async (file, i) => {
      const outcome = await copyIntoDatabase(database, file, first + i, studyUids[i]);
      if (outcome.result === 'failed' && outcome.missingIn) incomplete.add(outcome.missingIn);
      if ('folder' in outcome && lasts.includes(file) && !incomplete.has(outcome.folder)) markCopied(outcome.folder);
      if ((first + i) % FILES_PER_NOTICE === 0) tell(first + i + 1);
      return outcome;
    });
  },
  reachable: (files: string[]) => reachableFiles(files),
  filled: filledFiles,
  foldersIn,
  copyingMarks: (folders: string[]) => folders.map(copyingMark),
  anyReachable: (lists: string[][]) => lists.map((files) => anyReachable(files)),
} satisfies Tasks;
export type StudyFileTasks = typeof tasks;

serveTasks(tasks);
