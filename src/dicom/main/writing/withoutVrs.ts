/**
 * An uncompressed file's data set in Implicit VR Little Endian, which every other program takes. Values stay byte for
 * byte; only what stands before them changes.
 */
import type { FileHandle } from 'node:fs/promises';
import { namesVrs, PIXELS } from '../../file/dataSet.ts';
import { DELIMITED, header, ITEM, LONG_VR } from './elements.ts';

const ITEM_END = 'xfffee00d';
const SEQUENCE_END = 'xfffee0dd';
const TAG_AND_LENGTH = 8;
const READ_AT_ONCE = 64 * 1024;
/** Longer values stay in the file until they are sent. */
const LONGEST_COPIED = READ_AT_ONCE;

/** Bytes to write, or where they stand in the file. */
export type Piece = Buffer | { from: number; length: number };

const lengthOf = (pieces: Piece[]) => pieces.reduce((sum, { length }) => sum + length, 0);

/** Reads a file from some place on. */
class Cursor {
  private read = Buffer.alloc(0);
  private readAt = 0;

  constructor(
    private readonly handle: FileHandle,
    public at: number,
    readonly end: number,
  ) {}

  /** The next bytes, which stay where they are. */
  async peek(length: number): Promise<Buffer> {
    if (this.at + length > this.end) throw new Error('The file ends too early');
    if (this.at + length > this.readAt + this.read.length) {
      const buffer = Buffer.alloc(Math.min(Math.max(length, READ_AT_ONCE), this.end - this.at));
      const { bytesRead } = await this.handle.read(buffer, 0, buffer.length, this.at);
      if (bytesRead < length) throw new Error('The file ends too early');
      this.read = buffer.subarray(0, bytesRead);
      this.readAt = this.at;
    }
    const from = this.at - this.readAt;
    return this.read.subarray(from, from + length);
  }

  async take(length: number): Promise<Buffer> {
    const bytes = await this.peek(length);
    this.at += length;
    return bytes;
  }

  async value(length: number): Promise<Piece> {
    if (length <= LONGEST_COPIED) return this.take(length);
    const piece = { from: this.at, length };
    this.at += length;
    if (this.at > this.end) throw new Error('The file ends too early');
    return piece;
  }
}

const tagOf = (bytes: Buffer): string =>
  `x${bytes.readUInt16LE(0).toString(16).padStart(4, '0')}${bytes.readUInt16LE(2).toString(16).padStart(4, '0')}`;

/** The pieces of one element, or its tag alone for the end of an item. */
async function element(file: Cursor, explicit: boolean): Promise<{ tag: string; pieces: Piece[] }> {
  const start = await file.take(TAG_AND_LENGTH);
  const tag = tagOf(start);
  if (tag === ITEM_END) return { tag, pieces: [] };
  const vr = explicit ? start.toString('latin1', 4, 6) : undefined;
  if (vr && !/^[A-Z]{2}$/.test(vr)) throw new Error('The header is damaged');
  let length = start.readUInt32LE(4);
  if (vr) length = LONG_VR.has(vr) ? (await file.take(4)).readUInt32LE() : start.readUInt16LE(6);
  const isSequence = vr === 'SQ' || length === DELIMITED;
  if (isSequence && vr && vr !== 'SQ' && vr !== 'UN') throw new Error('Compressed pixels in an uncompressed file');
  const value = isSequence ? await items(file, length, vr) : [await file.value(length)];
  return { tag, pieces: [header(tag, undefined, length === DELIMITED ? length : lengthOf(value)), ...value] };
}

async function items(file: Cursor, length: number, vr: string | undefined): Promise<Piece[]> {
  const end = length === DELIMITED ? file.end : file.at + length;
  const pieces: Piece[] = [];
  while (file.at < end) {
    const mark = await file.take(TAG_AND_LENGTH);
    const tag = tagOf(mark);
    if (tag === SEQUENCE_END) return [...pieces, mark];
    if (tag !== ITEM) throw new Error('A sequence holds something other than items');
    const itemLength = mark.readUInt32LE(4);
    const content = await item(file, itemLength, vr);
    const isDelimited = itemLength === DELIMITED;
    pieces.push(header(ITEM, undefined, isDelimited ? DELIMITED : lengthOf(content)), ...content);
    if (isDelimited) pieces.push(header(ITEM_END, undefined, 0));
  }
  return pieces;
}

/** Items of a sequence of unknown type have no VRs, but some archives write them. */
async function item(file: Cursor, length: number, vr: string | undefined): Promise<Piece[]> {
  const end = length === DELIMITED ? file.end : file.at + length;
  if (file.at >= end) return [];
  const explicit = vr === 'SQ' || (vr === 'UN' && namesVrs(await file.peek(TAG_AND_LENGTH), 0));
  const pieces: Piece[] = [];
  while (file.at < end) {
    const next = await element(file, explicit);
    if (next.tag === ITEM_END) break;
    for (const piece of next.pieces) pieces.push(piece);
  }
  return pieces;
}

/** Fails for a file that is damaged before its pixels end; what can't be read after them is left out. */
export async function withoutVrs(handle: FileHandle, start: number): Promise<Piece[]> {
  const { size } = await handle.stat();
  const file = new Cursor(handle, start, size);
  if (!namesVrs(await file.peek(TAG_AND_LENGTH), 0)) return [{ from: start, length: size - start }];
  const pieces: Piece[] = [];
  for (let hasPixels = false; file.at < size; ) {
    const next = await element(file, true).catch((error) => {
      if (!hasPixels) throw error;
    });
    if (!next) break;
    hasPixels ||= next.tag === PIXELS;
    // The length of a group changes with its headers, and nobody needs it.
    if (!next.tag.endsWith('0000')) for (const piece of next.pieces) pieces.push(piece);
  }
  return pieces;
}
