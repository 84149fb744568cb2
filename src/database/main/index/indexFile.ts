import { createReadStream } from 'node:fs';
import type { StudyIndexEntry } from '../../../base/records/studies.ts';
import { readRecord, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { readEntry } from './readEntry.ts';

export interface IndexFile {
  load(): Promise<StudyIndexEntry[]>;
  /** Settles when a write that holds the present state has ended. */
  save(): Promise<void>;
}

/** The index on disk. Its entries are never changed in place, so a write takes them as they are when it begins. */
export function openIndexFile(file: string, entries: () => Iterable<StudyIndexEntry>): IndexFile {
  const textOf = createText();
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
      const inParts = await readInParts(file).catch(() => null);
      if (inParts) return inParts;
      const record = await readRecord(file).catch(() => null);
      unreadable = record === null;
      return Array.isArray(record?.studies) ? readEntries(record.studies) : [];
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

const BEGINNING = '{"version":1,"studies":[';
const END = ']}';
/** Where one entry ends and the next begins. No text holds it: quotes have a backslash there. */
const BORDER = '},{"studyUid":';

const AT_ONCE = 200;

/**
 * The text of the index in pieces, because a large one as a whole would hold up everything else. The index is written
 * with every opened study and saved note, and nearly all of it is as it was the last time.
 */
function createText(): (studies: StudyIndexEntry[]) => Iterable<string | Uint8Array> {
  let pieces: { studies: StudyIndexEntry[]; bytes: Uint8Array }[] = [];
  return function* (all) {
    const before = pieces;
    pieces = [];
    yield BEGINNING;
    for (let at = 0; at < all.length; at += AT_ONCE) {
      const studies = all.slice(at, at + AT_ONCE);
      const known = before[pieces.length];
      const isSame =
        known?.studies.length === studies.length && studies.every((study, i) => study === known.studies[i]);
      const piece = isSame ? known : { studies, bytes: Buffer.from(JSON.stringify(studies).slice(1, -1)) };
      pieces.push(piece);
      if (at) yield ',';
      yield piece.bytes;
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
