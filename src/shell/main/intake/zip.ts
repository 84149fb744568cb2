import { createWriteStream, writeFileSync } from 'node:fs';
import { type FileHandle, mkdir, open, statfs } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import zlib from 'node:zlib';
import * as yauzl from 'yauzl';
import { fileSafe } from '../files/safeNames.ts';
import { ArchiveError } from './archiveError.ts';
import { openZip } from './openZip.ts';

/** The text that callers of the unpacking get; the doctor reads its translation. */
export const ZIP_PASSWORD_TEXT = 'архив защищён паролем — распакуйте его сами и откройте папку';

/** A study has thousands of small files: some are written while others are inflated. */
const FILES_AT_ONCE = 8;
/** Opening a stream takes longer than a slice does as a whole. */
const LARGEST_AT_ONCE = 16 * 2 ** 20;
/** Of an entry's own head. */
const HEAD_SIGNATURE = 'PK\x03\x04';
const HEAD_LENGTH = 30;
const NAME_LENGTH_AT = 26;
const FIELDS_LENGTH_AT = 28;
const USUAL_FIELDS = 64;
const LEAST_CHUNK = 64;
const STORED = 0;
const DEFLATED = 8;
const inflate = promisify(zlib.inflateRaw);
const FILES_PER_NOTICE = 50;
const LONGEST_PATH = 4096;

/** Unpacks a ZIP into an existing folder, file by file. */
export async function unzip(
  archive: string,
  folder: string,
  progress: (done: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  const source = await open(archive);
  try {
    const zip = await openZip(source);
    const entries: yauzl.Entry[] = [];
    for await (const entry of zip.eachEntry()) entries.push(entry);
    const names = entries.map((entry) =>
      yauzl.getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false),
    );
    if (entries.some((entry, i) => entry.isEncrypted() && !names[i]!.endsWith('/')))
      throw new ArchiveError('zip password', ZIP_PASSWORD_TEXT);

    // No system has such paths, and telling them apart would take for ever.
    if (names.some((name) => name.length > LONGEST_PATH)) throw new ArchiveError('unsafe entry');
    const places = placeEntries(names);
    const files = entries.flatMap((entry, i) => (places[i] ? [{ entry, path: join(folder, places[i]) }] : []));
    const size = files.reduce((sum, { entry }) => sum + entry.uncompressedSize, 0);
    // Not every network folder tells its room.
    const disk = await statfs(folder).catch(() => null);
    if (disk && size > disk.bavail * disk.bsize) throw new ArchiveError('no room');

    for (const place of new Set(files.map(({ path }) => dirname(path)))) await mkdir(place, { recursive: true });
    let next = 0;
    let done = 0;
    const writeFiles = async () => {
      for (let file = files[next++]; file; file = files[next++]) {
        if (signal?.aborted) throw new ArchiveError('stopped');
        await writeEntry(source, zip, file.entry, file.path);
        done += 1;
        if (done % FILES_PER_NOTICE === 0) progress(done);
      }
    };
    const stopAll = (error: unknown) => {
      next = files.length;
      throw error;
    };
    // Waits for every lane, so that nothing is written any more when a failed archive's folder is removed.
    const lanes = await Promise.allSettled(Array.from({ length: FILES_AT_ONCE }, () => writeFiles().catch(stopAll)));
    for (const lane of lanes) if (lane.status === 'rejected') throw lane.reason;
  } finally {
    await source.close();
  }
}

async function writeEntry(archive: FileHandle, zip: yauzl.ZipFile, entry: yauzl.Entry, path: string): Promise<void> {
  const isSmall = Math.max(entry.compressedSize, entry.uncompressedSize) <= LARGEST_AT_ONCE;
  if (!isSmall || ![STORED, DEFLATED].includes(entry.compressionMethod)) return writeLarge(zip, entry, path);
  const packed = await readPacked(archive, entry);
  // More than it claims to hold would go over the disk's room.
  const room = {
    maxOutputLength: entry.uncompressedSize || 1,
    chunkSize: Math.max(LEAST_CHUNK, entry.uncompressedSize),
  };
  const content = entry.compressionMethod === DEFLATED ? await inflate(packed, room) : packed;
  if (zlib.crc32(content) !== entry.crc32) throw damaged();
  // Takes a fraction of a millisecond: less than handing it to another thread and back, three times.
  writeFileSync(path, content, { flag: 'wx' });
}

/** The entry's own head has a name and further fields that the table of contents may give in another length. */
async function readPacked(archive: FileHandle, entry: yauzl.Entry): Promise<Buffer> {
  const { relativeOffsetOfLocalHeader: start, compressedSize, fileNameLength } = entry;
  const bytes = Buffer.allocUnsafe(HEAD_LENGTH + fileNameLength + USUAL_FIELDS + compressedSize);
  const { bytesRead } = await archive.read(bytes, 0, bytes.length, start);
  if (bytesRead < HEAD_LENGTH || bytes.toString('latin1', 0, 4) !== HEAD_SIGNATURE) throw damaged();
  const from = HEAD_LENGTH + bytes.readUInt16LE(NAME_LENGTH_AT) + bytes.readUInt16LE(FIELDS_LENGTH_AT);
  if (from + compressedSize <= bytesRead) return bytes.subarray(from, from + compressedSize);
  const packed = Buffer.allocUnsafe(compressedSize);
  const again = await archive.read(packed, 0, compressedSize, start + from);
  if (again.bytesRead < compressedSize) throw damaged();
  return packed;
}

async function writeLarge(zip: yauzl.ZipFile, entry: yauzl.Entry, path: string): Promise<void> {
  const content = await zip.openReadStreamPromise(entry);
  let crc = 0;
  await pipeline(
    content,
    async function* (chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        crc = zlib.crc32(chunk, crc);
        yield chunk;
      }
    },
    createWriteStream(path, { flags: 'wx' }),
  );
  if (crc !== entry.crc32) throw damaged();
}

const damaged = () => new ArchiveError('failed', 'a file in the archive is damaged');

/**
 * Where each entry of a ZIP goes, relative to the unpacking folder; null for folders and for what must not be
 * written. Entries whose names become equal (also only by case, which macOS and Windows don't tell apart) get
 * places of their own.
 */
export function placeEntries(names: string[]): (string | null)[] {
  const paths = names.map((name) => {
    const slashed = name.replaceAll('\\', '/');
    const parts = slashed.split('/');
    const refused =
      slashed.endsWith('/') || /^(\/|[a-z]:\/)/i.test(slashed) || parts[0] === '__MACOSX' || parts.includes('..');
    const kept = refused ? [] : parts.filter((part) => part !== '' && part !== '.');
    return kept.map((part) => fileSafe(part, 120));
  });

  /** The places that are gone, each with the last copy's number. */
  const taken = new Map<string, number>();
  const key = (parts: string[]) => parts.join('/').normalize().toLowerCase();
  for (const path of paths)
    for (let depth = path.length - 1; depth > 0; depth -= 1) {
      const folder = key(path.slice(0, depth));
      // Then those above it are known as well.
      if (taken.has(folder)) break;
      taken.set(folder, 1);
    }
  return paths.map((path) => {
    if (path.length === 0) return null;
    const folder = path.slice(0, -1);
    const [, stem, extension] = /^(.+?)(\.[^.]*)?$/.exec(path.at(-1)!)!;
    const wanted = key(path);
    let place = path;
    // Counts on from the last copy: an archive may hold the same name a hundred thousand times.
    for (let copy = taken.get(wanted) ?? 1; taken.has(key(place)); ) {
      copy += 1;
      place = [...folder, `${stem} (${copy})${extension ?? ''}`];
      taken.set(wanted, copy);
    }
    taken.set(key(place), 1);
    return place.join('/');
  });
}
