import { join } from 'node:path';
import type { FolderSource, PacsTransfer, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { Program } from '../../../shell/main/program.ts';
import { isDerivedRoot, isInside } from '../files/places.ts';
import { type IndexFile, openIndexFile } from './indexFile.ts';

/** A long list takes a while to write, so a thousand new studies must not write it a thousand times. */
const SAVE_EVERY_MS = 5000;

/** Every study that the program knows, by its UID. Entries are replaced, never changed in place. */
export interface StudyIndex {
  /** The folder that copied studies lie in. */
  readonly folder: string;
  /** How a study came into a folder of the program's own, as far as the folder tells. */
  sourceOf(folder: string): FolderSource;
  open(userData: string, folder: string): Promise<void>;
  /** Settles when the index was read: a study may be opened earlier, and writing then would lose all others. */
  readonly read: Promise<void>;
  get(studyUid: string): StudyIndexEntry | undefined;
  all(): StudyIndexEntry[];
  take(entry: StudyIndexEntry): void;
  /** Changes and saves a study that is still there. */
  change(studyUid: string, changes: Partial<StudyIndexEntry>): void;
  delete(studyUid: string): void;
  /** What a PACS transfer came to; it may be known before the study is. */
  setTransfer(studyUid: string, transfer: PacsTransfer): void;
  transferOf(studyUid: string): PacsTransfer | undefined;
  /** Never fails: the next save writes everything again. */
  save(): Promise<void>;
  /** For many changes after one another, of which the last is followed by `save`. */
  saveSometimes(): void;
  /** Settles when a study that was deleted here stays deleted; fails when that could not be written. */
  saveRemoval(studyUid: string): Promise<void>;
}

export function createStudyIndex(program: Program): StudyIndex {
  const entries = new Map<string, StudyIndexEntry>();
  const transfers = new Map<string, PacsTransfer>();
  let folder = '';
  let file: IndexFile;
  let savedAt = Number.NEGATIVE_INFINITY;
  let markRead = () => {};
  const read = new Promise<void>((resolve) => {
    markRead = resolve;
  });

  const index: StudyIndex = {
    get folder() {
      return folder;
    },
    read,
    async open(userData, database) {
      folder = database;
      file = openIndexFile(join(userData, 'database.json'), () => entries.values());
      for (const entry of await file.load())
        if (!isDerivedRoot(folder, entry.folder)) entries.set(entry.studyUid, entry);
      markRead();
    },
    get: (studyUid) => entries.get(studyUid),
    all: () => [...entries.values()],
    sourceOf: (path) => (isInside(path, folder) ? 'import' : 'received'),
    take(entry) {
      if (entry.folder !== null) transfers.delete(entry.studyUid);
      const isNew = !entries.has(entry.studyUid);
      entries.set(entry.studyUid, entry);
      if (isNew) void program.notes.bringBack(entry.studyUid);
    },
    change(studyUid, changes) {
      const entry = entries.get(studyUid);
      if (!entry) return;
      entries.set(studyUid, { ...entry, ...changes });
      void index.save();
    },
    delete: (studyUid) => void entries.delete(studyUid),
    setTransfer(studyUid, transfer) {
      if (entries.has(studyUid)) index.change(studyUid, { transfer });
      else transfers.set(studyUid, transfer);
    },
    transferOf: (studyUid) => transfers.get(studyUid) ?? entries.get(studyUid)?.transfer,
    // Quitting waits for it.
    save: () =>
      program.work
        .track(file.save())
        .catch((error) => program.log.record('main', `database.json: ${error.code ?? error}`)),
    saveSometimes() {
      if (performance.now() - savedAt < SAVE_EVERY_MS) return;
      savedAt = performance.now();
      void index.save();
    },
    async saveRemoval(studyUid) {
      await file.noteRemoved(studyUid);
      index.saveSometimes();
    },
  };
  return index;
}
