import { type FileHandle, mkdtemp, open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import zlib from 'node:zlib';
import { putInPlace } from '../files/lastingFiles.ts';

/** From these on a value no longer fits its field and stands in the 64-bit records instead. */
const FULL_16 = 0xffff;
const FULL_32 = 0xffffffff;
const VERSION_PLAIN = 20;
const VERSION_64 = 45;
const UTF8_NAMES = 0x0800;

type WriteEntry = (name: string, bytes: Uint8Array) => Promise<void>;

/**
 * Writes a ZIP of uncompressed entries. The archive grows in a hidden folder beside its destination and takes
 * its place only when it is complete and nothing failed.
 *
 * Not with yazl: given buffers, it keeps all of them in memory until the archive ends; given streams, it leaves
 * the sizes out of the entries' headers, and a reader that streams cannot find the end of a stored entry.
 */
export async function saveStudyZip<R extends { failed: number; reasons: string[] }>(
  destination: string,
  exportFiles: (write: WriteEntry) => Promise<R>,
): Promise<R> {
  const folder = await mkdtemp(join(dirname(destination), '.quillora-'));
  try {
    const path = join(folder, 'study.zip');
    const file = await open(path, 'wx', 0o600);
    let result: R;
    try {
      result = await writeArchive(file, exportFiles);
    } finally {
      await file.close();
    }
    await putInPlace([{ temporary: path, file: destination }]);
    return result;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function writeArchive<R extends { failed: number; reasons: string[] }>(
  file: FileHandle,
  exportFiles: (write: WriteEntry) => Promise<R>,
): Promise<R> {
  const directory: Buffer[] = [];
  const date = dosDate(new Date());
  let position = 0;
  const append = async (bytes: Uint8Array) => {
    await file.appendFile(bytes);
    position += bytes.length;
  };
  /** The exporter may count a failed write as one bad file; a full disk spoils the whole archive. */
  const diskErrors: unknown[] = [];

  const result = await exportFiles(async (name, bytes) => {
    const entry = { name: Buffer.from(name), crc: zlib.crc32(bytes), size: bytes.length, date, position };
    try {
      await append(localHeader(entry));
      await append(bytes);
    } catch (error) {
      diskErrors.push(error);
      throw error;
    }
    directory.push(directoryRecord(entry));
  });
  if (diskErrors.length > 0) throw diskErrors[0];
  if (result.failed) throw new Error(result.reasons.join(', '));

  const start = position;
  await append(Buffer.concat(directory));
  await append(directoryEnd(directory.length, start, position));
  return result;
}

interface Entry {
  name: Buffer;
  crc: number;
  size: number;
  /** Date and time in the form of old DOS. */
  date: number;
  /** Of the entry's header, from the start of the archive. */
  position: number;
}

function dosDate(time: Date): number {
  const day = ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate();
  return day * 0x10000 + ((time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1));
}

/** The fields that an entry's own header and its record in the directory share. */
function commonFields({ name, crc, size, date }: Entry, version: number, extraLength: number): Buffer {
  const fields = Buffer.alloc(26);
  fields.writeUInt16LE(version, 0);
  fields.writeUInt16LE(UTF8_NAMES, 2);
  fields.writeUInt32LE(date, 6);
  fields.writeUInt32LE(crc, 10);
  fields.writeUInt32LE(size, 14);
  fields.writeUInt32LE(size, 18);
  fields.writeUInt16LE(name.length, 22);
  fields.writeUInt16LE(extraLength, 24);
  return fields;
}

function localHeader(entry: Entry): Buffer {
  return Buffer.concat([Buffer.from('PK\x03\x04'), commonFields(entry, VERSION_PLAIN, 0), entry.name]);
}

function directoryRecord(entry: Entry): Buffer {
  const far = entry.position >= FULL_32;
  const extra = Buffer.alloc(far ? 12 : 0);
  if (far) {
    extra.writeUInt16LE(1, 0);
    extra.writeUInt16LE(8, 2);
    extra.writeBigUInt64LE(BigInt(entry.position), 4);
  }
  const version = far ? VERSION_64 : VERSION_PLAIN;
  const rest = Buffer.alloc(14);
  rest.writeUInt32LE(far ? FULL_32 : entry.position, 10);
  return Buffer.concat([
    Buffer.from('PK\x01\x02'),
    Buffer.from([version, 0]),
    commonFields(entry, version, extra.length),
    rest,
    entry.name,
    extra,
  ]);
}

function directoryEnd(count: number, start: number, end: number): Buffer {
  const size = end - start;
  const short = Buffer.alloc(22);
  short.write('PK\x05\x06', 'latin1');
  short.writeUInt16LE(Math.min(count, FULL_16), 8);
  short.writeUInt16LE(Math.min(count, FULL_16), 10);
  short.writeUInt32LE(Math.min(size, FULL_32), 12);
  short.writeUInt32LE(Math.min(start, FULL_32), 16);
  if (count < FULL_16 && size < FULL_32 && start < FULL_32) return short;

  const long = Buffer.alloc(56);
  long.write('PK\x06\x06', 'latin1');
  long.writeBigUInt64LE(44n, 4);
  long.writeUInt16LE(VERSION_64, 12);
  long.writeUInt16LE(VERSION_64, 14);
  long.writeBigUInt64LE(BigInt(count), 24);
  long.writeBigUInt64LE(BigInt(count), 32);
  long.writeBigUInt64LE(BigInt(size), 40);
  long.writeBigUInt64LE(BigInt(start), 48);
  const locator = Buffer.alloc(20);
  locator.write('PK\x06\x07', 'latin1');
  locator.writeBigUInt64LE(BigInt(end), 8);
  locator.writeUInt32LE(1, 16);
  return Buffer.concat([long, locator, short]);
}
