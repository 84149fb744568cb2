/** Readers of single values. They never fail: a value that is missing, cut short or unreadable isn't there. */
import dicomParser, { type DataSet, type Element } from 'dicom-parser';

/** No text that a reader here is asked for is nearly as long: a longer one is damage. */
const LONGEST_TEXT = 65536;

/** How numbers of each type are read, and their size. */
export const BINARY = {
  US: ['uint16', 2],
  SS: ['int16', 2],
  UL: ['uint32', 4],
  SL: ['int32', 4],
  FL: ['float', 4],
  FD: ['double', 8],
} as const;
export type BinaryVr = keyof typeof BINARY;
export const isBinary = (vr: string): vr is BinaryVr => vr in BINARY;

/** The element when it holds anything and lies within the file. */
export function elementOf(ds: DataSet, tag: string): Element | undefined {
  const element = ds.elements[tag];
  return element && element.length > 0 && element.dataOffset + element.length <= ds.byteArray.length
    ? element
    : undefined;
}

/**
 * Some of an element's bytes. Where a file keeps the high byte of a word first, bytes that are stored as words lie in
 * swapped pairs.
 */
export function bytesOf(ds: DataSet, { vr, dataOffset, length }: Element, from = 0, count = length - from): Uint8Array {
  const swapped = vr === 'OW' && ds.byteArrayParser === dicomParser.bigEndianByteArrayParser;
  if (!swapped) return ds.byteArray.subarray(dataOffset + from, dataOffset + Math.min(from + count, length));
  const available = Math.max(0, Math.min(count, length - from));
  return Uint8Array.from({ length: available }, (_, i) => ds.byteArray[dataOffset + ((from + i) ^ 1)]!);
}

export function text(ds: DataSet, tag: string): string {
  const element = elementOf(ds, tag);
  return element && element.length <= LONGEST_TEXT ? ds.string(tag)! : '';
}

/** The values of a text, which a backslash parts. */
export function texts(ds: DataSet, tag: string): string[] {
  const whole = text(ds, tag);
  return whole ? whole.split('\\').map((value) => value.trim()) : [];
}

/** A decimal written as text. A comma makes it unreadable, not a smaller number. */
export function decimal(value: string | undefined): number | undefined {
  const number = value?.trim() ? Number(value) : Number.NaN;
  return Number.isFinite(number) ? number : undefined;
}

export function num(ds: DataSet, tag: string, index = 0): number | undefined {
  return decimal(texts(ds, tag)[index]);
}

export function integer(ds: DataSet, tag: string): number | undefined {
  const number = Number.parseInt(text(ds, tag), 10);
  return Number.isNaN(number) ? undefined : number;
}

export function binary(ds: DataSet, tag: string, vr: BinaryVr, index = 0): number | undefined {
  const [read, size] = BINARY[vr];
  const element = elementOf(ds, tag);
  return element && (index + 1) * size <= element.length ? ds[read](tag, index) : undefined;
}

/** Reads a number by the VR that the file gives it, or by its usual one in a file without VRs. */
export function numAny(ds: DataSet | undefined, tag: string, usual: BinaryVr | 'DS', index = 0): number | undefined {
  const element = ds && elementOf(ds, tag);
  if (!element) return undefined;
  const vr = element.vr && element.vr !== 'UN' ? element.vr : usual;
  const number = isBinary(vr) ? binary(ds, tag, vr, index) : num(ds, tag, index);
  return Number.isFinite(number) ? number : undefined;
}

/** The data sets of a sequence. */
export function items(ds: DataSet | undefined, tag: string): DataSet[] {
  return (ds?.elements[tag]?.items ?? []).flatMap((item) => item.dataSet ?? []);
}

/** Slope and intercept, also with a decimal comma: left out, they would shift every value without a sign of it. */
export function rescaleNumber(ds: DataSet | undefined, tag: string): number | undefined {
  return numAny(ds, tag, 'DS') ?? (ds && decimal(texts(ds, tag)[0]?.replace(',', '.')));
}
