import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { FolderSource, ImportProgress, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { CopyingMark, FileHeader, FolderNews } from '../../../base/records/studyFiles.ts';
import { isWellRead } from '../../../dicom/file/likelyDecoding.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';
import { forgetCopying, readAwaited } from '../files/awaited.ts';
import { type FolderContent, filesIn, type ReadFolder } from '../files/folderHeaders.ts';
import { derivedFolder, isReceivedStudy, isStudyName } from '../files/places.ts';
import { type Copy, entryOf, foldersOf, lacksCopied, markOf, type OutsideFile } from './entries.ts';
import type { StudyIndex } from './studyIndex.ts';

/** Read at once, so that all threads have work when each study has a few files. */
const FOLDERS_AT_ONCE = 16;

export const isFolder = (path: string) =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/** What was found of a study just now. */
interface News extends Omit<FolderNews, 'known'> {
  copy?: Copy;
  /** Files that were opened where they lie. */
  opened?: FileHeader[];
  /** Series that were computed for a study without a folder of its own. */
  computed?: FileHeader[];
}

export type FolderIndexing = ReturnType<typeof createFolderIndexing>;

/** Makes the lines of studies in the index from all places where their images lie. */
export function createFolderIndexing(program: Program, index: StudyIndex, readFolder: ReadFolder) {
  /** Two renewals of a study at once would each miss what the other found. */
  const inTurn = createQueue();

  /** The folders that hold images of the study now, the present one first. */
  async function copiesOf(studyUid: string, before: StudyIndexEntry | undefined, found?: Copy): Promise<Copy[]> {
    const folders = new Set([...(before ? foldersOf(before) : []), ...(found ? [found.folder] : [])]);
    const copies: Copy[] = [];
    for (const folder of folders) {
      if (folder === found?.folder) copies.push(found);
      else if (await isFolder(folder)) {
        const { headers } = await readFolder(folder);
        const images = headers.filter((header) => header.studyUid === studyUid);
        const source = folder === before?.folder ? (before.source as FolderSource) : index.sourceOf(folder);
        if (images.length) copies.push({ folder, source, images });
      }
    }
    return copies;
  }

  /** The new files come first: an image that also lay elsewhere is from now on opened from its new place. */
  async function outsideOf(
    before: StudyIndexEntry | undefined,
    { opened = [], computed = [] }: News,
  ): Promise<OutsideFile[]> {
    const known = new Set([...opened, ...computed].map(({ file }) => file));
    const images = new Set(opened.map(markOf));
    const listed = (before?.files ?? [])
      .map((file, i) => ({ file, image: before?.fileImages?.[i] ?? '' }))
      .filter(({ file, image }) => !known.has(file) && !(image && images.has(image)));
    const headers = await program.studyFiles.readHeaders(listed.map(({ file }) => file));
    const headerOf = new Map(headers.map((header) => [header.file, header]));
    const withHeader = (header: FileHeader): OutsideFile => ({ file: header.file, image: markOf(header), header });
    const earlier = listed.map(({ file, image }) => {
      const header = headerOf.get(file);
      return header ? withHeader(header) : { file, image };
    });
    const found = new Set<string>();
    return [...opened.map(withHeader), ...earlier, ...computed.map(withHeader)].filter(({ image }) => {
      if (image && found.has(image)) return false;
      found.add(image);
      return true;
    });
  }

  /** Puts a study's line into the index, made anew from what is known and what was found now. */
  const renew = (studyUid: string, news: News): Promise<StudyIndexEntry[]> =>
    inTurn(async () => {
      const before = index.get(studyUid);
      const copies = await copiesOf(studyUid, before, news.copy);
      const outside = await outsideOf(before, news);
      // Deleted meanwhile: what lies elsewhere must not bring it back.
      if (before && !index.get(studyUid)) return [];
      // It may have been opened, or noted upon, meanwhile.
      const entry = entryOf(copies, outside, index.get(studyUid), news, index.transferOf(studyUid));
      if (!entry) return [];
      index.take(entry);
      return [entry];
    });

  async function take(
    folder: string,
    source: FolderSource,
    { headers, emptied }: FolderContent,
    { awaited = [], renewed }: FolderNews = {},
  ): Promise<StudyIndexEntry[]> {
    const studies = new Map<string, FileHeader[]>();
    for (const header of headers) {
      const images = studies.get(header.studyUid);
      if (images) images.push(header);
      else studies.set(header.studyUid, [header]);
    }
    const entries: StudyIndexEntry[] = [];
    for (const [studyUid, images] of studies)
      entries.push(
        ...(await renew(studyUid, { copy: { folder, source, images }, awaited: [...awaited, ...emptied], renewed })),
      );
    return entries;
  }

  /** As `indexFolder`, one of many: the index is written now and then, and whoever calls it saves at the end. */
  async function takeFolder(folder: string, source: FolderSource, news: FolderNews = {}): Promise<StudyIndexEntry[]> {
    await index.read;
    const entries = await take(folder, source, await readFolder(folder, news.known), news);
    index.saveSometimes();
    return entries;
  }

  async function indexFolder(folder: string, source: FolderSource, news?: FolderNews): Promise<StudyIndexEntry[]> {
    const entries = await takeFolder(folder, source, news);
    if (entries.length) await index.save();
    return entries;
  }

  interface Found {
    folder: string;
    source: FolderSource;
    mark: CopyingMark;
  }

  /** Study folders that the index doesn't know, or not as they are now. */
  async function findFolders(root: string, source: FolderSource, known: ReadonlySet<string>): Promise<Found[]> {
    const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
    const isStudy = source === 'import' ? isStudyName : isReceivedStudy;
    const folders = entries.flatMap((entry) =>
      entry.isDirectory() && isStudy(entry.name) ? join(root, entry.name) : [],
    );
    const marks = await program.studyFiles.copyingMarks(folders);
    return folders.flatMap((folder, i) =>
      marks[i] === 'none' && known.has(folder) ? [] : { folder, source, mark: marks[i]! },
    );
  }

  /** Earlier versions misread some names. One image tells whether the name reads better now. */
  async function correctMisread(): Promise<number> {
    let count = 0;
    for (const { folder, source, patientName } of index.all()) {
      if (!folder || isWellRead(patientName)) continue;
      const files = await filesIn(program.intake, folder);
      const [header] = await program.studyFiles.readHeaders(files.slice(0, 1));
      if (header && header.patientName !== patientName && isWellRead(header.patientName))
        count += (await takeFolder(folder, source as FolderSource)).length;
    }
    return count;
  }

  /**
   * Finds the studies of which the index doesn't know: of an earlier version, of a run that broke off, or all of them
   * after the index was lost.
   */
  async function syncFolders(
    roots: { root: string; source: FolderSource }[],
    tell: (progress: ImportProgress) => void = () => {},
  ): Promise<number> {
    await index.read;
    const known = new Set(index.all().flatMap(foldersOf));
    const found: Found[] = [];
    for (const { root, source } of roots) found.push(...(await findFolders(root, source, known)));
    const whole: string[] = [];
    let count = 0;
    for (let at = 0; at < found.length; at += FOLDERS_AT_ONCE) {
      tell({ done: at, total: found.length });
      const part = found.slice(at, at + FOLDERS_AT_ONCE);
      const contents = await Promise.all(part.map(({ folder }) => readFolder(folder)));
      for (const [i, { folder, source, mark }] of part.entries()) {
        const awaited = mark === 'copying' ? await readAwaited(folder) : undefined;
        const entries = await take(folder, source, contents[i]!, { awaited });
        if (mark === 'copied' || (awaited && !entries.some(lacksCopied))) whole.push(folder);
        else if (mark === 'copying' && !awaited)
          for (const entry of entries) index.take({ ...entry, partialFiles: true });
        count += entries.length;
      }
      index.saveSometimes();
    }
    tell({ done: found.length, total: found.length });
    count += await correctMisread();
    if (count) await index.save();
    for (const folder of whole) await forgetCopying(folder);
    return count;
  }

  /** Finds whole study folders that came without the program, say back from the Trash. `isGrowing`: it writes there. */
  async function findReturned(
    roots: { root: string; source: FolderSource }[],
    isGrowing: (folder: string) => boolean,
  ): Promise<number> {
    const known = new Set(index.all().flatMap(foldersOf));
    let count = 0;
    for (const { root, source } of roots)
      for (const { folder, mark } of await findFolders(root, source, known))
        if (mark === 'none' && !isGrowing(folder)) count += (await takeFolder(folder, source)).length;
    if (count) await index.save();
    return count;
  }

  /** Adds computed series that were written for a study. */
  async function addDerived(studyUid: string, folder: string): Promise<StudyIndexEntry[]> {
    await index.read;
    const entry = index.get(studyUid);
    if (!entry) return indexFolder(folder, 'import');
    if (entry.folder) return indexFolder(entry.folder, entry.source as FolderSource);
    const entries = await renew(studyUid, { computed: (await readFolder(folder)).headers });
    await index.save();
    return entries;
  }

  return {
    indexFolder,
    takeFolder,
    syncFolders,
    findReturned,
    addDerived,
    addOpened: (studyUid: string, opened: FileHeader[]) => renew(studyUid, { opened }),
    derivedFolder: (studyUid: string) => index.get(studyUid)?.folder ?? derivedFolder(index.folder, studyUid),
  };
}
