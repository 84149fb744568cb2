import { basename, dirname } from 'node:path';
import type { FileHeader } from '../../../base/records/studyFiles.ts';
import { isTableOfContents } from '../../../shell/main/intake/intake.ts';
import type { Intake, Program } from '../../../shell/main/program.ts';
import { markOf } from '../index/entries.ts';
import { stampOf } from './reachableFiles.ts';

/** Lies beside the received studies. */
const RECEIVED_LIST = 'received.json';
/** Studies that are arriving now grow every few seconds. */
const FOLDERS_KEPT = 4;

export const isOfStudies = (file: string): boolean => basename(file) !== RECEIVED_LIST && !isTableOfContents(file);

/** The files of studies below a folder. */
export const filesIn = async ({ walk }: Intake, folder: string): Promise<string[]> =>
  (await walk(folder)).filter(isOfStudies);

export interface FolderContent {
  files: string[];
  /** In the order of the files, without those that are no images of a study. */
  headers: FileHeader[];
  /** Marks of the images whose files a power cut has emptied: their names still tell them. */
  emptied: string[];
}

const markOfName = (file: string) => markOf({ seriesUid: basename(dirname(file)), sopUid: basename(file, '.dcm') });

export interface ReadFolder {
  (folder: string, known?: FileHeader[]): Promise<FolderContent>;
  /** Whose the images are was told anew. */
  forget(): void;
}

/**
 * Reads the headers in a study folder of the program's own. Those of the last folders are read again only when their file
 * was written anew. `known` are headers of files that were written there just now.
 */
export function createFolderReader(program: Program): ReadFolder {
  const kept = new Map<string, Map<string, FileHeader>>();
  const read = async (folder: string, known: FileHeader[] = []): Promise<FolderContent> => {
    const headers = new Map(kept.get(folder));
    for (const header of known) headers.set(header.file, header);
    const files = await filesIn(program.intake, folder);
    const stamps = await program.studyFiles.stamps(files);
    for (const [i, file] of files.entries()) {
      const header = headers.get(file);
      if (header && stampOf(header) !== stamps[i]) headers.delete(file);
    }
    for (const header of await program.studyFiles.readHeaders(files.filter((file) => !headers.has(file))))
      headers.set(header.file, header);
    const present = files.flatMap((file) => headers.get(file) ?? []);
    kept.delete(folder);
    kept.set(folder, new Map(present.map((header) => [header.file, header])));
    if (kept.size > FOLDERS_KEPT) kept.delete(kept.keys().next().value!);
    const emptied = files.filter((file, i) => !stamps[i] && !headers.has(file));
    return { files, headers: present, emptied: emptied.map(markOfName) };
  };
  return Object.assign(read, { forget: () => kept.clear() });
}
