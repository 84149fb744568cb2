/** Elements as bytes, little endian. Tags are spelt as the reader spells them: "x00100010". */
import { randomBytes } from 'node:crypto';

/** With explicit VRs, these have a 32-bit length. */
export const LONG_VR: ReadonlySet<string> = new Set('OB OD OF OL OV OW SQ SV UC UN UR UT UV'.split(' '));
/** In place of a length: the value ends with a delimiter. */
export const DELIMITED = 0xffffffff;
export const ITEM = 'xfffee000';
export const PREAMBLE_LENGTH = 128;
const EXPLICIT = '1.2.840.10008.1.2.1';
const LONGEST_DECIMAL = 16;

/** Text is written one byte per character, a number as its VR asks, a list as the items of a sequence. */
type Value = string | number | Uint8Array | Element[][];
export type Element = [tag: string, vr: string, value: Value];

/** `vr` is left out in data sets without VRs, and for items and delimiters. */
export function header(tag: string, vr: string | undefined, length: number): Buffer {
  const isLong = vr !== undefined && LONG_VR.has(vr);
  const bytes = Buffer.alloc(isLong ? 12 : 8);
  bytes.writeUInt16LE(Number.parseInt(tag.slice(1, 5), 16), 0);
  bytes.writeUInt16LE(Number.parseInt(tag.slice(5), 16), 2);
  if (vr !== undefined) bytes.write(vr, 4, 'latin1');
  if (vr === undefined || isLong) bytes.writeUInt32LE(length, bytes.length - 4);
  else bytes.writeUInt16LE(length, 6);
  return bytes;
}

/** Every value has an even length. */
export function padded(value: Uint8Array, vr: string | undefined): Uint8Array {
  return value.length % 2 ? Buffer.concat([value, Uint8Array.of(vr === 'UI' || vr === 'OB' ? 0 : 0x20)]) : value;
}

/** The shortest text of a number, with fewer digits where a DS has no room for all. */
export function decimalText(number: number): string {
  if (!Number.isFinite(number)) throw new RangeError(`${number} is no decimal`);
  let text = String(number);
  for (let digits = 15; text.length > LONGEST_DECIMAL; digits--) text = String(Number(number.toPrecision(digits)));
  return text;
}

const BINARY: Record<string, [size: number, write: (bytes: Buffer, number: number) => void]> = {
  US: [2, (bytes, number) => bytes.writeUInt16LE(number)],
  SS: [2, (bytes, number) => bytes.writeInt16LE(number)],
  UL: [4, (bytes, number) => bytes.writeUInt32LE(number)],
  FD: [8, (bytes, number) => bytes.writeDoubleLE(number)],
};

function valueBytes(vr: string, value: Value): Uint8Array {
  if (value instanceof Uint8Array) return value;
  if (Array.isArray(value)) return Buffer.concat(value.map(encodeItem));
  if (typeof value === 'string') return Buffer.from(value.replace(/[\u0100-\uffff]/g, '?'), 'latin1');
  const binary = BINARY[vr];
  if (!binary) return Buffer.from(decimalText(value));
  const bytes = Buffer.alloc(binary[0]);
  binary[1](bytes, value);
  return bytes;
}

/** With explicit VRs and lengths, in the order of their tags. Fails when a value doesn't fit its field. */
export function encodeSet(elements: Element[]): Buffer {
  const parts = elements
    .toSorted(([a], [b]) => (a < b ? -1 : 1))
    .flatMap(([tag, vr, value]) => {
      const bytes = padded(valueBytes(vr, value), vr);
      return [header(tag, vr, bytes.length), bytes];
    });
  return Buffer.concat(parts);
}

export function encodeItem(elements: Element[]): Buffer {
  const content = encodeSet(elements);
  return Buffer.concat([header(ITEM, undefined, content.length), content]);
}

/** An empty preamble, "DICM" and the length of the file meta elements, then these. */
export function fileStart(meta: Uint8Array): Buffer {
  const length = encodeSet([['x00020000', 'UL', meta.length]]);
  return Buffer.concat([Buffer.alloc(PREAMBLE_LENGTH), Buffer.from('DICM'), length, meta]);
}

/** All that comes before the data set in a file of the program's own. */
export function ownFileStart(sopClass: string, sopInstance: string): Buffer {
  return fileStart(
    encodeSet([
      ['x00020001', 'OB', Uint8Array.of(0, 1)],
      ['x00020002', 'UI', sopClass],
      ['x00020003', 'UI', sopInstance],
      ['x00020010', 'UI', EXPLICIT],
      ['x00020012', 'UI', '2.25.1'],
      ['x00020013', 'SH', 'QUILLORA'],
    ]),
  );
}

/** The first 128 bits as a UID below the root that needs no registration. */
export function uidOf(bits: Buffer): string {
  return `2.25.${BigInt(`0x${bits.toString('hex', 0, 16)}`)}`;
}

export const uid = (): string => uidOf(randomBytes(16));
