import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FolderSource, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { FileHeader } from '../../../base/records/studyFiles.ts';
import type { Intake, Program } from '../../../shell/main/program.ts';
import { COPYING, derivedFolder, isStudyName } from '../files/places.ts';
import { withImages } from './entries.ts';
import type { StudyIndex } from './studyIndex.ts';

/** Lies beside the received studies. */
const RECEIVED_LIST = 'received.json';

export const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/** The files of studies below a folder. */
export async function filesIn({ walk }: Intake, folder: string): Promise<string[]> {
  return (await walk(folder)).filter((path) => basename(path) !== RECEIVED_LIST);
}

/** Puts study folders of the program's own into the index. */
export function createFolderIndexing(program: Program, index: StudyIndex) {
  /** `known` spares reading the headers of files that were just copied there. */
  async function indexFolder(
    folder: string,
    source: FolderSource,
    known: FileHeader[] = [],
  ): Promise<StudyIndexEntry[]> {
    await index.read;
    const headers = new Map(known.map((header) => [header.file, header]));
    const files = await filesIn(program.intake, folder);
    for (const header of await program.studyFiles.readHeaders(files.filter((path) => !headers.has(path))))
      headers.set(header.file, header);
    const images = files.flatMap((path) => headers.get(path) ?? []);
    if (!images[0] || (await hasFullerFolder(images[0].studyUid, folder, images.length))) return [];
    const entries = index.take(images, { folder, source });
    await index.save();
    return entries;
  }

  /** A study may be both copied and received; the folder with more images stands for it. */
  async function hasFullerFolder(studyUid: string, folder: string, count: number): Promise<boolean> {
    const present = index.get(studyUid);
    if (!present?.folder || present.folder === folder || present.count < count) return false;
    return isFolder(present.folder);
  }

  /** Finds studies that an earlier version kept, or all of them after the index was lost. */
  async function syncFolders(roots: { root: string; source: FolderSource }[]): Promise<number> {
    await index.read;
    const known = new Set(index.all().map((entry) => entry.folder));
    let count = 0;
    for (const { root, source } of roots)
      for (const entry of await readdir(root, { withFileTypes: true }).catch(() => [])) {
        const folder = join(root, entry.name);
        if (!entry.isDirectory() || !isStudyName(entry.name)) continue;
        const isUnfinished = await stat(join(folder, COPYING)).catch(() => null);
        if (known.has(folder)) count += isUnfinished ? await noteInterrupted(folder, source) : 0;
        else if (!isUnfinished) count += (await indexFolder(folder, source)).length;
      }
    return count;
  }

  /** A copy into a listed study broke off: the list gets what did arrive, and says that more was meant to. */
  async function noteInterrupted(folder: string, source: FolderSource): Promise<number> {
    const entries = await indexFolder(folder, source);
    for (const { studyUid } of entries) program.studies.setIncomplete(studyUid, true);
    return entries.length;
  }

  /** Adds computed series that were written for a study. */
  async function addDerived(studyUid: string, folder: string): Promise<StudyIndexEntry[]> {
    await index.read;
    const entry = index.get(studyUid);
    if (!entry) return indexFolder(folder, 'import');
    if (entry.folder) return indexFolder(entry.folder, entry.source as FolderSource);
    const headers = await program.studyFiles.readHeaders(await filesIn(program.intake, folder));
    const current = index.get(studyUid);
    if (!current?.files) return [];
    const listed = new Set(current.files);
    const extended = withImages(
      current,
      headers.filter((header) => !listed.has(header.file)),
    );
    index.put(extended);
    await index.save();
    return [extended];
  }

  return {
    indexFolder,
    syncFolders,
    addDerived,
    derivedFolder: (studyUid: string) => index.get(studyUid)?.folder ?? derivedFolder(index.folder, studyUid),
  };
}
