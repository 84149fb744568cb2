import type { Program, StudyDatabase } from '../../../shell/main/program.ts';
import { derivedFolder } from '../files/places.ts';
import { filesIn, isFolder } from './indexFolders.ts';
import type { StudyIndex } from './studyIndex.ts';

/** A longer list would make every start of the program and every change of the index slow. */
const MOST_FILES = 5000;

/** A study with more files than the index lists is never shown as complete. */
const isCut = (files: string[]) => files.length >= MOST_FILES;

/** The files of a study when it is opened, and studies that are opened where they lie. */
export function createOpenedStudies(program: Program, index: StudyIndex, folders: Pick<StudyDatabase, 'addDerived'>) {
  async function filesOf(studyUid: string, quiet = false): Promise<string[]> {
    await index.read;
    const entry = index.get(studyUid);
    if (!entry) return [];
    const files = entry.folder
      ? await filesIn(program.intake, entry.folder)
      : await program.studyFiles.reachable(entry.files ?? []);
    const current = index.get(studyUid);
    // The study may have been deleted or copied meanwhile.
    if (current?.folder !== entry.folder || current.files !== entry.files) return files;
    if (entry.files) {
      const partialFiles = files.length < entry.files.length || isCut(entry.files);
      if (partialFiles !== current.partialFiles) index.change(studyUid, { partialFiles });
    }
    if (!quiet && files.length) index.change(studyUid, { opened: Date.now() });
    return files;
  }

  async function noteOpened(studyUid: string, files: string[]): Promise<void> {
    await index.read;
    const listed = new Set(index.get(studyUid)?.files);
    const isListed = listed.size > 0 && files.every((path) => listed.has(path));
    if (!isListed && !(await hasFolder(studyUid))) await takeOpened(studyUid, files, listed);
    index.change(studyUid, { opened: Date.now() });
  }

  /** A folder with nothing but computed series doesn't stand for the study that they were computed from. */
  async function hasFolder(studyUid: string): Promise<boolean> {
    const folder = index.get(studyUid)?.folder;
    return Boolean(folder) && folder !== derivedFolder(index.folder, studyUid) && isFolder(folder!);
  }

  /** The new files come first: an image that also lay elsewhere is from now on opened from its new place. */
  async function takeOpened(studyUid: string, files: string[], listed: Set<string>): Promise<void> {
    const all = [...new Set([...files, ...listed])].slice(0, MOST_FILES);
    const found = new Set<string>();
    const images = (await program.studyFiles.readHeaders(all)).filter((header) => {
      if (header.studyUid !== studyUid || found.has(header.sopUid)) return false;
      if (header.sopUid) found.add(header.sopUid);
      return true;
    });
    if (!images.length) return;
    index.take(images, { folder: null, source: 'recent' });
    index.change(studyUid, { partialFiles: isCut(all) });
    await folders.addDerived(studyUid, derivedFolder(index.folder, studyUid));
  }

  return { filesOf, noteOpened };
}
