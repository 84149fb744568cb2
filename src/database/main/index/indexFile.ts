import type { StudyIndexEntry } from '../../../records/studies.ts';
import { readRecord, setAside, writeWhole } from '../../../shell/main/wholeFile.ts';

export interface IndexFile {
  load(): Promise<StudyIndexEntry[]>;
  /** Settles when a write that holds the present state has ended. */
  save(): Promise<void>;
}

/** The index on disk. Its entries are never changed in place, so a write takes them as they are when it begins. */
export function openIndexFile(file: string, entries: () => Iterable<StudyIndexEntry>): IndexFile {
  let unreadable = false;
  let running: Promise<void> = Promise.resolve();
  /** Starts after the running one. Whoever saves until then shares it. */
  let next: Promise<void> | null = null;

  async function write(): Promise<void> {
    next = null;
    const studies = [...entries()];
    if (unreadable) await setAside(file);
    unreadable = false;
    await writeWhole(file, textOf(studies));
  }

  return {
    async load() {
      const record = await readRecord(file).catch(() => null);
      unreadable = record === null;
      const studies = Array.isArray(record?.studies) ? record.studies : [];
      return studies.flatMap((study) => readEntry(study) ?? []);
    },
    save() {
      next ??= running
        .catch(() => {})
        .then(() => {
          running = write();
          return running;
        });
      return next;
    },
  };
}

/** In pieces, because a large index as one text would hold up everything else. */
function* textOf(studies: StudyIndexEntry[]): Iterable<string> {
  const AT_ONCE = 200;
  yield '{"version":1,"studies":[';
  for (let at = 0; at < studies.length; at += AT_ONCE) {
    const part = JSON.stringify(studies.slice(at, at + AT_ONCE)).slice(1, -1);
    yield at ? `,${part}` : part;
  }
  yield ']}';
}

/** Entries of any earlier version. */
function readEntry(record: Partial<StudyIndexEntry> | null): StudyIndexEntry | null {
  if (typeof record?.studyUid !== 'string') return null;
  const texts = { patientName: '', patientId: '', issuer: '', birth: '', sex: '', date: '', time: '', desc: '' };
  const rest = { accession: '', added: 0, opened: 0, series: {}, count: 0, bytes: 0, folder: null, files: null };
  return { studyUid: record.studyUid, ...texts, source: record.folder ? 'import' : 'recent', ...rest, ...record };
}
