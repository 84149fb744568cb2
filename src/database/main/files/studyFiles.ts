import { join } from 'node:path';
import type { StudyFiles } from '../../../base/records/studyFiles.ts';
import { openWorkerPool } from '../../../dicom/main/workerPool.ts';
import type { StudyDatabase } from '../../../shell/main/program.ts';
import type { StudyFileTasks } from './studyFiles.worker.ts';

/**
 * A network folder or a stick answers several requests at once. These threads wait for it, not the few that Node.js
 * has for all files of the program.
 */
const THREADS = 4;
const FILES_AT_ONCE = 20;
const STAMPS_AT_ONCE = 500;
const LISTS_AT_ONCE = 20;
const FOLDERS_AT_ONCE = 1000;
/** Nearly always the first file tells; the rest of a long list is sent only when it is needed. */
const FILES_TO_TRY = 24;
/** A file of many gigabytes on a slow disc takes its time; a disc that is gone takes for ever. */
const LIMIT_MS = 60 * 60_000;

export function openStudyFiles(resources: string, apart: StudyDatabase['apart']): StudyFiles {
  const pool = openWorkerPool<StudyFileTasks>(join(resources, 'main/studyFiles.worker.js'), THREADS);
  const limit = { limitMs: LIMIT_MS };
  const first = true;

  const findAny = (lists: string[][]) =>
    inParts(lists, LISTS_AT_ONCE, (part) => pool.run('anyReachable', [part], limit));

  return {
    readHeaders: async (files) =>
      apart(await inParts(files, FILES_AT_ONCE, (part) => pool.run('readHeaders', [part], limit))),
    // Somebody waits for these to open a study, and nobody for the headers of a preview or an index.
    reachable: (files) => inParts(files, FILES_AT_ONCE, (part) => pool.run('reachable', [part], { ...limit, first })),
    filled: (files) => inParts(files, FILES_AT_ONCE, (part) => pool.run('filled', [part], { ...limit, first })),
    stamps: (files) => inParts(files, STAMPS_AT_ONCE, (part) => pool.run('stamps', [part], limit)),
    holdSamePicture: (one, other) => pool.run('holdSamePicture', [one, other], limit),
    correctMaps: (files, source) => pool.run('correctMaps', [files, source], limit),
    foldersIn: (folder) => pool.run('foldersIn', [folder], limit),
    copyingMarks: (folders) => inParts(folders, FOLDERS_AT_ONCE, (part) => pool.run('copyingMarks', [part], limit)),
    async anyReachable(lists) {
      const found = await findAny(lists.map((files) => files.slice(0, FILES_TO_TRY)));
      const left = lists.flatMap((files, i) => (found[i] || files.length <= FILES_TO_TRY ? [] : i));
      const foundLater = await findAny(left.map((i) => lists[i]!.slice(FILES_TO_TRY)));
      for (const [place, i] of left.entries()) found[i] = foundLater[place]!;
      return found;
    },
    async copy(database, files, first, copied, known) {
      const hear = (count: unknown) => copied(count as number);
      const all = { lasts: [], studyUids: [], begun: Date.now(), scattered: [], ...known };
      const outcomes = await pool.run('copy', [database, files, first, all], { ...limit, hear });
      const stored = await apart(outcomes.flatMap((outcome) => (outcome.result === 'copied' ? outcome.stored : [])));
      const headers = new Map(stored.map((header) => [header.file, header]));
      return outcomes.map((outcome) =>
        outcome.result === 'copied' ? { ...outcome, stored: headers.get(outcome.stored.file)! } : outcome,
      );
    },
  };
}

/** All threads work on a long list; the results keep its order. */
async function inParts<T, R>(list: T[], size: number, work: (part: T[]) => Promise<R[]>): Promise<R[]> {
  const parts: Promise<R[]>[] = [];
  for (let at = 0; at < list.length; at += size) parts.push(work(list.slice(at, at + size)));
  return (await Promise.all(parts)).flat();
}
