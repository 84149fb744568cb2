import type { StudyFiles } from '../../../base/records/studyFiles.ts';
import { studyFolder } from '../files/places.ts';

const FILES_AT_ONCE = 200;
/** A disc in a drive takes as long to look ahead as to copy, and it shows after a few seconds. */
const TRIED_MS = 5000;
const LONGEST_MS = 30_000;

/**
 * The last file of each study, with the study's folder in the database: once it is copied the study is whole, and it
 * stays so when the program ends before the next. Empty when looking ahead would take too long: the studies are then
 * whole together at the end.
 */
export async function lastOfStudies(
  studyFiles: StudyFiles,
  database: string,
  files: string[],
): Promise<Map<string, string>> {
  const lastFiles = new Map<string, string>();
  const begun = performance.now();
  for (let at = 0; at < files.length; at += FILES_AT_ONCE) {
    const ms = performance.now() - begun;
    if (ms > TRIED_MS && (ms / at) * files.length > LONGEST_MS) return new Map();
    for (const { file, studyUid } of await studyFiles.readHeaders(files.slice(at, at + FILES_AT_ONCE)))
      lastFiles.set(studyFolder(database, studyUid), file);
  }
  return new Map([...lastFiles].map(([folder, file]) => [file, folder]));
}
