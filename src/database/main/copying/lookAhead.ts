import type { StudyFiles } from '../../../base/records/studyFiles.ts';
import { studyFolder } from '../files/places.ts';
import { markOf } from '../index/entries.ts';

const FILES_AT_ONCE = 200;
/** A disc in a drive takes as long to look ahead as to copy, and it shows after a few seconds. */
const TRIED_MS = 5000;
const LONGEST_MS = 30_000;

/** What is to be copied into a study's folder. */
export interface Expected {
  studyUid: string;
  folder: string;
  first: string;
  /** Once it is copied the study is whole, and it stays so when the program ends before the next. */
  last: string;
  /** Marks of the images, to know afterwards which ones are missing. */
  images: string[];
}

/**
 * The studies that the files belong to, by each file of theirs that tells which image it is. Empty when looking ahead
 * would take too long: the studies are then whole together at the end.
 */
export async function lookAhead(
  studyFiles: StudyFiles,
  database: string,
  files: string[],
  signal?: AbortSignal,
): Promise<Map<string, Expected>> {
  const studies = new Map<string, Expected>();
  const found = new Map<string, Expected>();
  const begun = performance.now();
  for (let at = 0; at < files.length && !signal?.aborted; at += FILES_AT_ONCE) {
    const ms = performance.now() - begun;
    if (ms > TRIED_MS && (ms / at) * files.length > LONGEST_MS) return new Map();
    for (const header of await studyFiles.readHeaders(files.slice(at, at + FILES_AT_ONCE))) {
      const { file, studyUid } = header;
      const image = markOf(header);
      if (!image) continue;
      const folder = studyFolder(database, studyUid);
      const study = studies.get(folder) ?? { studyUid, folder, first: file, last: file, images: [] };
      studies.set(folder, study);
      study.last = file;
      study.images.push(image);
      found.set(file, study);
    }
  }
  return found;
}
