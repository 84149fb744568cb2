/**
 * Where the elements of a file lie, at every depth. The library's reader leaves private sequences closed, and names
 * could hide there.
 */
import { elements as dictionary } from '@iwharris/dicom-data-dictionary';
import { namesVrs } from '../../file/dataSet.ts';
import { DELIMITED, LONG_VR } from '../writing/elements.ts';

const ITEM = 0xe000fffe;
const ITEM_END = 0xe00dfffe;
const SEQUENCE_END = 0xe0ddfffe;
const TAG_AND_LENGTH = 8;
const META_GROUP = 0x0002;
const PIXEL_DATA = /^x7fe000(08|09|10)$/;

export interface Node {
  tag: string;
  group: number;
  /** As the file gives it; nothing in a data set without VRs. */
  writtenVr: string | undefined;
  /** By the dictionary where the file doesn't know; "UN" when neither does. */
  vr: string;
  /** Header and value. */
  raw: Buffer;
  value: Buffer;
  delimited: boolean;
  items?: Node[][];
}

const usualVrs = new Map<string, string>();

function usualVr(tag: string): string {
  if (!usualVrs.has(tag)) {
    const entry = dictionary[`(${tag.slice(1, 5)},${tag.slice(5)})`.toUpperCase()];
    usualVrs.set(tag, entry?.vr.match(/^[A-Z]{2}\b/)?.[0] ?? 'UN');
  }
  return usualVrs.get(tag)!;
}

export class ElementReader {
  constructor(
    private readonly bytes: Buffer,
    private at: number,
  ) {}

  meta(): Node[] {
    const nodes: Node[] = [];
    while (this.at < this.bytes.length && this.bytes.readUInt16LE(this.at) === META_GROUP)
      nodes.push(this.element(true, this.bytes.length));
    return nodes;
  }

  /** Ends with the pixel data: only padding, signatures and private data can follow. */
  dataSet(): { nodes: Node[]; explicit: boolean } {
    const explicit = namesVrs(this.bytes, this.at);
    const nodes: Node[] = [];
    while (this.at < this.bytes.length && !PIXEL_DATA.test(nodes.at(-1)?.tag ?? '')) {
      nodes.push(this.element(explicit, this.bytes.length));
      if (nodes.at(-1)!.group === 0) throw new Error('The header is damaged');
    }
    return { nodes, explicit };
  }

  private skip(length: number, limit: number): void {
    this.at += length;
    if (this.at > limit) throw new Error('The file ends too early');
  }

  private element(explicit: boolean, limit: number): Node {
    const { bytes, at: start } = this;
    this.skip(TAG_AND_LENGTH, limit);
    const group = bytes.readUInt16LE(start);
    const tag = `x${(group * 0x10000 + bytes.readUInt16LE(start + 2)).toString(16).padStart(8, '0')}`;
    const writtenVr = explicit && group !== 0xfffe ? bytes.toString('latin1', start + 4, start + 6) : undefined;
    if (writtenVr && LONG_VR.has(writtenVr)) this.skip(4, limit);
    const isShort = writtenVr && !LONG_VR.has(writtenVr);
    const length = isShort ? bytes.readUInt16LE(this.at - 2) : bytes.readUInt32LE(this.at - 4);
    const vr = writtenVr && writtenVr !== 'UN' ? writtenVr : usualVr(tag);
    const valueStart = this.at;
    const delimited = length === DELIMITED;
    let items: Node[][] | undefined;
    if (vr === 'SQ' || (vr === 'UN' && delimited)) items = this.items(length, writtenVr, limit);
    else if (delimited) this.skipFragments(limit);
    else {
      this.skip(length, limit);
      if (vr === 'UN') items = this.hiddenItems(valueStart, length, writtenVr);
    }
    const value = bytes.subarray(valueStart, this.at);
    return { tag, group, writtenVr, vr, raw: bytes.subarray(start, this.at), value, delimited, items };
  }

  /** Reads the header of an item or a delimiter. */
  private mark(limit: number): [mark: number, length: number] {
    this.skip(TAG_AND_LENGTH, limit);
    return [this.bytes.readUInt32LE(this.at - 8), this.bytes.readUInt32LE(this.at - 4)];
  }

  private endOf(length: number, limit: number): number {
    if (length === DELIMITED) return limit;
    if (this.at + length > limit) throw new Error('The file ends too early');
    return this.at + length;
  }

  private items(length: number, writtenVr: string | undefined, limit: number): Node[][] {
    const end = this.endOf(length, limit);
    const items: Node[][] = [];
    while (length === DELIMITED || this.at < end) {
      const [mark, itemLength] = this.mark(end);
      if (mark === SEQUENCE_END) break;
      if (mark !== ITEM) throw new Error('A sequence holds something other than items');
      // Below an element of unknown type there should be no VRs, but some archives write them.
      items.push(this.item(itemLength, writtenVr === 'SQ' || (!!writtenVr && namesVrs(this.bytes, this.at)), end));
    }
    if (length !== DELIMITED) this.at = end;
    return items;
  }

  private item(length: number, explicit: boolean, limit: number): Node[] {
    const end = this.endOf(length, limit);
    const nodes: Node[] = [];
    while (length === DELIMITED || this.at < end) {
      const node = this.element(explicit, end);
      if (node.raw.readUInt32LE(0) === ITEM_END && length === DELIMITED) break;
      nodes.push(node);
    }
    return nodes;
  }

  /** A value of unknown type is a sequence when it reads as one. */
  private hiddenItems(start: number, length: number, writtenVr: string | undefined): Node[][] | undefined {
    if (length < TAG_AND_LENGTH || this.bytes.readUInt32LE(start) !== ITEM) return undefined;
    try {
      return new ElementReader(this.bytes, start).items(length, writtenVr, start + length);
    } catch {
      return undefined;
    }
  }

  private skipFragments(limit: number): void {
    for (;;) {
      const [mark, length] = this.mark(limit);
      if (mark === SEQUENCE_END) return;
      if (mark !== ITEM) throw new Error('Compressed pixels hold something other than fragments');
      this.skip(length, limit);
    }
  }
}

export const findValue = (nodes: Node[], tag: string): Buffer | undefined =>
  nodes.find((node) => node.tag === tag)?.value;

/** For values that are written in Latin letters and digits. */
export const plainText = (value: Buffer | undefined): string =>
  value?.toString('latin1').replaceAll('\0', '').trim() ?? '';
