import type { FolderSource, OpenedStudy, StudyIndexEntry } from '../../../base/records/studies.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { filesIn, type ReadFolder } from '../files/folderHeaders.ts';
import { derivedFolder, isInside } from '../files/places.ts';
import { foldersOf, isToldAlike, oneOfEach } from './entries.ts';
import { type FolderIndexing, isFolder } from './indexFolders.ts';
import type { StudyIndex } from './studyIndex.ts';

/** Earlier versions listed no more files of a study, and nobody knows how many there were. */
const MOST_LISTED_EARLIER = 5000;

const NOTHING: OpenedStudy = { files: [], missing: 0, cutOff: false, refused: 0 };

/** The files of a study when it is opened, and studies that are opened where they lie. */
export function createOpenedStudies(
  program: Program,
  index: StudyIndex,
  readFolder: ReadFolder,
  folders: Pick<FolderIndexing, 'addDerived' | 'addOpened' | 'indexFolder'>,
) {
  /** Of images that lie in several folders one file each. Files that are no images stay, but none that is empty. */
  async function filesInFolders(places: string[]): Promise<string[]> {
    if (places.length < 2) return places[0] ? program.studyFiles.filled(await filesIn(program.intake, places[0])) : [];
    const contents = await Promise.all(places.map((folder) => readFolder(folder)));
    const headers = contents.flatMap((content) => content.headers);
    const repeated = new Set(headers.map(({ file }) => file));
    for (const { file } of oneOfEach(headers)) repeated.delete(file);
    return program.studyFiles.filled(contents.flatMap(({ files }) => files.filter((file) => !repeated.has(file))));
  }

  /** How many files a study had when it was last looked through for more images: some files are none. */
  const lookedThrough = new Map<string, number>();

  /** Another computer with the same inbox went on receiving, say, or the doctor on copying in the file manager. */
  async function takeMore({ studyUid, folder, source, count }: StudyIndexEntry, found: number): Promise<void> {
    if (!folder || found <= count || lookedThrough.get(studyUid) === found) return;
    // What the program itself is writing there it counts at the end.
    const [mark] = await program.studyFiles.copyingMarks([folder]);
    if (mark !== 'none' || program.receiver.isGrowing(folder)) return;
    lookedThrough.set(studyUid, found);
    await folders.indexFolder(folder, source as FolderSource);
    program.bridge.broadcast('db.onChanged');
  }

  async function open(studyUid: string, quiet = false): Promise<OpenedStudy> {
    await index.read;
    const entry = index.get(studyUid);
    if (!entry) return NOTHING;
    const places = foldersOf(entry);
    const [inside, outside] = await Promise.all([
      filesInFolders(places),
      program.studyFiles.reachable(entry.files ?? []),
    ]);
    const files = [...inside, ...outside];
    const missing = missingOf(entry, files.length);
    // With its disk a whole study goes and comes back.
    const isAway = entry.folder !== null && !files.length && !(await isFolder(entry.folder));
    const current = index.get(studyUid);
    const cutOff = entry.folder ? Boolean(current?.partialFiles) : isCutShort(entry);
    // The study may have been deleted or copied meanwhile.
    const opened: OpenedStudy = { files, missing, cutOff, refused: current?.refused ?? 0 };
    if (current?.folder !== entry.folder || current.files !== entry.files) return opened;
    const changes: Partial<StudyIndexEntry> = {};
    if (!entry.folder && Boolean(current.partialFiles) !== (missing > 0 || cutOff))
      changes.partialFiles = missing > 0 || cutOff;
    const absent = Math.max(0, entry.count - files.length);
    if (entry.folder && !isAway && (current.absent ?? 0) !== absent) changes.absent = absent;
    if (!quiet && files.length) changes.opened = Date.now();
    if (Object.keys(changes).length) index.change(studyUid, changes);
    // The study's row warns as whoever asked does, and is not listed while its disk is away.
    if ('absent' in changes || 'partialFiles' in changes || isAway) program.bridge.broadcast('db.onChanged');
    takeMore(entry, files.length).catch((error) => program.log.record('main', describe(error)));
    return opened;
  }

  async function noteOpened(studyUid: string, files: string[]): Promise<void> {
    await index.read;
    const entry = index.get(studyUid);
    const listed = new Set(entry?.files);
    const places: string[] = [];
    for (const folder of entry ? foldersOf(entry) : []) if (await isFolder(folder)) places.push(folder);
    const outside = files.filter((file) => !places.some((folder) => isInside(file, folder)));
    const fresh = (await isCorrected(entry, outside)) ? outside : outside.filter((file) => !listed.has(file));
    if (fresh.length) await takeOpened(studyUid, fresh);
    index.change(studyUid, { opened: Date.now() });
  }

  /** A corrected study may have been written over the files that were opened before. */
  async function isCorrected(entry: StudyIndexEntry | undefined, files: string[]): Promise<boolean> {
    const [header] = await program.studyFiles.readHeaders(files.slice(0, 1));
    return entry?.folder === null && header !== undefined && !isToldAlike(header, entry);
  }

  async function takeOpened(studyUid: string, files: string[]): Promise<void> {
    const headers = await program.studyFiles.readHeaders(files);
    const opened = oneOfEach(headers.filter((header) => header.studyUid === studyUid));
    if (!opened.length) return;
    const derived = derivedFolder(index.folder, studyUid);
    const entry = index.get(studyUid);
    // A folder with nothing but computed series doesn't stand for the study that they were computed from.
    if (entry?.folder === derived) index.take({ ...entry, folder: null, files: [], source: 'recent' });
    await folders.addOpened(studyUid, opened);
    if (!index.get(studyUid)?.folder && (await isFolder(derived))) await folders.addDerived(studyUid, derived);
  }

  return { open, noteOpened };
}

const isCutShort = ({ files, fileImages }: StudyIndexEntry): boolean =>
  files?.length === MOST_LISTED_EARLIER && !fileImages;

/** The PACS told of images that never came, unless they came another way. */
function missingOf({ count, transfer, awaited = [] }: StudyIndexEntry, found: number): number {
  const expected = transfer && transfer.got < transfer.expected ? transfer.expected : 0;
  return Math.max(0, Math.max(count + awaited.length, expected) - found);
}
