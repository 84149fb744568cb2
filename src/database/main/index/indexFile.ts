import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import type { StudyIndexEntry } from '../../../base/records/studies.ts';
import { readRecord, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { readEntry } from './readEntry.ts';
import { openRemovals } from './removals.ts';

export interface IndexFile {
  load(): Promise<StudyIndexEntry[]>;
  /** Settles when a write that holds the present state has ended. */
  save(): Promise<void>;
  /** Settles when a study that has left the index won't come back. A long index takes far longer to write. */
  noteRemoved(studyUid: string): Promise<void>;
}

/** The index on disk. Its entries are never changed in place, so a write takes them as they are when it begins. */
export function openIndexFile(file: string, entries: () => Iterable<StudyIndexEntry>): IndexFile {
  const textOf = createText();
  const removals = openRemovals(`${file}.removed`);
  let unreadable = false;
  let running: Promise<void> = Promise.resolve();
  /** Starts after the running one. Whoever saves until then shares it. */
  let next: Promise<void> | null = null;

  async function write(): Promise<void> {
    next = null;
    const studies = [...entries()];
    if (unreadable) await setAside(file);
    unreadable = false;
    // One that has come back since must not go with the next start.
    await removals.forget(studies.map(({ studyUid }) => studyUid));
    const removed = removals.all();
    await writeWhole(file, textOf(studies));
    await removals.forget(removed);
  }

  async function loadAll(): Promise<StudyIndexEntry[]> {
    const inParts = await readInParts(file).catch(() => null);
    if (inParts) return inParts;
    const record = await readRecord(file).catch(() => null);
    unreadable = record === null;
    return Array.isArray(record?.studies) ? readEntries(record.studies) : [];
  }

  return {
    async load() {
      const removed = new Set(await removals.load());
      return (await loadAll()).filter(({ studyUid }) => !removed.has(studyUid));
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
    async noteRemoved(studyUid) {
      // Where the index itself can't be written, nothing that is said beside it would last.
      await open(file, 'r+').then(
        (handle) => handle.close(),
        (error) => {
          if (error.code !== 'ENOENT') throw error;
        },
      );
      await removals.add(studyUid);
    },
  };
}

const BEGINNING = '{"version":1,"studies":[';
const END = ']}';
/** Where one entry ends and the next begins. No text holds it: quotes have a backslash there. */
const BORDER = '},{"studyUid":';

const ABOUT_AT_ONCE = 200;

/**
 * Whether a piece ends with this study. By its UID and not by counting, so that a study that comes or goes changes one
 * piece, and not all that follow.
 */
function endsPiece({ studyUid }: StudyIndexEntry): boolean {
  let sum = 0;
  for (let i = 0; i < studyUid.length; i++) sum = (Math.imul(sum, 31) + studyUid.charCodeAt(i)) >>> 0;
  return sum % ABOUT_AT_ONCE === 0;
}

interface Piece {
  studies: StudyIndexEntry[];
  bytes: Uint8Array;
}

/**
 * The text of the index in pieces, because a large one as a whole would hold up everything else. The index is written
 * with every opened study and saved note, and nearly all of it is as it was the last time.
 */
function createText(): (studies: StudyIndexEntry[]) => Iterable<string | Uint8Array> {
  let pieces = new Map<StudyIndexEntry, Piece>();
  return function* (all) {
    const before = pieces;
    pieces = new Map();
    yield BEGINNING;
    let studies: StudyIndexEntry[] = [];
    for (const [i, study] of all.entries()) {
      studies.push(study);
      if (i < all.length - 1 && !endsPiece(study)) continue;
      const known = before.get(studies[0]!);
      const isSame = known?.studies.length === studies.length && studies.every((one, k) => one === known.studies[k]);
      const piece = isSame ? known : { studies, bytes: Buffer.from(JSON.stringify(studies).slice(1, -1)) };
      if (pieces.size) yield ',';
      pieces.set(studies[0]!, piece);
      yield piece.bytes;
      studies = [];
    }
    yield END;
  };
}

/** Reads the index in pieces, too. Fails when the file wasn't written in that form, or isn't there. */
async function readInParts(file: string): Promise<StudyIndexEntry[]> {
  const studies: StudyIndexEntry[] = [];
  let text = '';
  let begun = false;
  const take = (entries: string) => studies.push(...readEntries(JSON.parse(`[${entries}]`)));
  for await (const part of createReadStream(file, { encoding: 'utf8', highWaterMark: 256 * 1024 })) {
    text += part;
    if (!begun) {
      if (!text.startsWith(BEGINNING)) throw new Error('Another form');
      text = text.slice(BEGINNING.length);
      begun = true;
    }
    const border = text.lastIndexOf(BORDER);
    if (border < 0) continue;
    take(text.slice(0, border + 1));
    text = text.slice(border + 2);
  }
  if (!text.endsWith(END)) throw new Error('Cut off');
  take(text.slice(0, -END.length));
  return studies;
}

const readEntries = (records: unknown[]) => records.flatMap((record) => readEntry(record) ?? []);
