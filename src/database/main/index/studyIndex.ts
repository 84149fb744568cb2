import { join } from 'node:path';
import type { PacsTransfer, StudyIndexEntry } from '../../../base/records/studies.ts';
import type { FileHeader } from '../../../base/records/studyFiles.ts';
import type { Program } from '../../../shell/main/program.ts';
import { isDerivedRoot } from '../files/places.ts';
import { entriesOf, type Place } from './entries.ts';
import { type IndexFile, openIndexFile } from './indexFile.ts';

/** Every study that the program knows, by its UID. Entries are replaced, never changed in place. */
export interface StudyIndex {
  /** The folder that copied studies lie in. */
  readonly folder: string;
  open(userData: string, folder: string): Promise<void>;
  /** Settles when the index was read: a study may be opened earlier, and writing then would lose all others. */
  readonly read: Promise<void>;
  get(studyUid: string): StudyIndexEntry | undefined;
  all(): StudyIndexEntry[];
  put(entry: StudyIndexEntry): void;
  /** Puts the studies of these files into the index, each with these files alone. */
  take(headers: FileHeader[], place: Place): StudyIndexEntry[];
  /** Changes and saves a study that is still there. */
  change(studyUid: string, changes: Partial<StudyIndexEntry>): void;
  delete(studyUid: string): void;
  /** What a PACS transfer came to; it may be known before the study is. */
  setTransfer(studyUid: string, transfer: PacsTransfer): void;
  /** Never fails: the next save writes everything again. */
  save(): Promise<void>;
  /** Fails when the index could not be written. */
  saveForCertain(): Promise<void>;
}

export function createStudyIndex(program: Program): StudyIndex {
  const entries = new Map<string, StudyIndexEntry>();
  const transfers = new Map<string, PacsTransfer>();
  let folder = '';
  let file: IndexFile;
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
    put: (entry) => void entries.set(entry.studyUid, entry),
    take(headers, place) {
      return entriesOf(headers, place, index.get).map((entry) => {
        const transfer = place.folder === null ? undefined : transfers.get(entry.studyUid);
        const taken = transfer ? { ...entry, transfer } : entry;
        if (transfer) transfers.delete(entry.studyUid);
        entries.set(entry.studyUid, taken);
        return taken;
      });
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
    // Quitting waits for it.
    save: () =>
      program.work
        .track(file.save())
        .catch((error) => program.log.record('main', `database.json: ${error.code ?? error}`)),
    saveForCertain: () => file.save(),
  };
  return index;
}
