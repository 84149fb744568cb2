import type { FileHandle } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import * as yauzl from 'yauzl';

/** The last part of an archive: a signature, the table's place, and a comment of at most 64 KB. */
const END_SIGNATURE = 'PK\x05\x06';
const END_LENGTH = 22;
const COMMENT_LENGTH_AT = 20;
const LONGEST_COMMENT = 0xffff;
/** What mail programs and file servers have been seen to add is far less. */
const MOST_ADDED = 0xffff;

const READ_AHEAD = 256 * 1024;

class HandleReader extends yauzl.RandomAccessReader {
  private ahead = Buffer.alloc(0);
  private aheadAt = 0;

  constructor(private readonly file: FileHandle) {
    super();
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return this.file.createReadStream({ start, end: end - 1, autoClose: false });
  }

  /** The table of contents is read entry by entry, each of them twice: what comes next is at hand by then. */
  override read(buffer: Buffer, offset: number, length: number, position: number, done: (error: Error | null) => void) {
    const copy = () => {
      const from = position - this.aheadAt;
      if (from < 0 || from + length > this.ahead.length) return false;
      this.ahead.copy(buffer, offset, from, from + length);
      return true;
    };
    if (copy()) return void queueMicrotask(() => done(null));
    const bytes = Buffer.allocUnsafe(Math.max(length, READ_AHEAD));
    this.file.read(bytes, 0, bytes.length, position).then(({ bytesRead }) => {
      this.ahead = bytes.subarray(0, bytesRead);
      this.aheadAt = position;
      done(copy() ? null : new Error('The archive ends too early'));
    }, done);
  }
}

/** Where the archive ends: something may have been added to the file. Without its last part all of it counts. */
async function lengthOf(file: FileHandle): Promise<number> {
  const { size } = await file.stat();
  const tail = Buffer.alloc(Math.min(size, END_LENGTH + LONGEST_COMMENT + MOST_ADDED));
  const start = size - tail.length;
  await file.read(tail, 0, tail.length, start);
  for (let at = tail.lastIndexOf(END_SIGNATURE, undefined, 'latin1'); at >= 0; ) {
    const end = at + END_LENGTH <= tail.length ? at + END_LENGTH + tail.readUInt16LE(at + COMMENT_LENGTH_AT) : Infinity;
    if (end <= tail.length) return start + end;
    at = at ? tail.lastIndexOf(END_SIGNATURE, at - 1, 'latin1') : -1;
  }
  return size;
}

/** The file stays open until its owner closes it. */
export async function openZip(file: FileHandle): Promise<yauzl.ZipFile> {
  const options = { autoClose: false, decodeStrings: false };
  return yauzl.fromRandomAccessReaderPromise(new HandleReader(file), await lengthOf(file), options);
}
