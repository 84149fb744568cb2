/** The little that the network writes of data sets itself: query identifiers and the head of a file. */
import type { DataSet } from 'dicom-parser';
import { openDataSet } from '../../../dicom/file/dataSet.ts';
import { IMPLICIT } from '../../../dicom/file/syntaxes.ts';
import { DimseError } from './errors.ts';
import { IMPLEMENTATION_NAME, IMPLEMENTATION_UID } from './pdu.ts';

/** Values have an even length: UIDs are filled up with a zero, other texts with a space. */
export function padded(text: string, isUid = false): Buffer {
  return Buffer.from(Buffer.byteLength(text) % 2 ? text + (isUid ? '\0' : ' ') : text);
}

export function littleEndian(value: number, size: 2 | 4): Buffer {
  const bytes = Buffer.alloc(size);
  bytes.writeUIntLE(value, 0, size);
  return bytes;
}

export function implicitElement(group: number, element: number, value: Buffer): Buffer {
  return Buffer.concat([littleEndian(group, 2), littleEndian(element, 2), littleEndian(value.length, 4), value]);
}

/** The keys of a query that hold UIDs. */
const UID_KEYS = ['x00080018', 'x00080062', 'x0020000d', 'x0020000e'];

/** Texts by their tags, such as "x00100010", in Implicit VR Little Endian and UTF-8. */
export function encodeIdentifier(keys: Record<string, string>): Buffer {
  const element = (tag: string) => {
    const number = Number.parseInt(tag.slice(1), 16);
    return implicitElement(number >>> 16, number & 0xffff, padded(keys[tag]!, UID_KEYS.includes(tag)));
  };
  return Buffer.concat(Object.keys(keys).sort().map(element));
}

export interface FileMeta {
  sopClass: string;
  sopInstance: string;
  transferSyntax: string;
}

const PREAMBLE = Buffer.concat([Buffer.alloc(128), Buffer.from('DICM')]);
const META_VERSION = Buffer.from('020001004f420000020000000001', 'hex');

const metaElement = (element: number, vr: string, value: Buffer) =>
  Buffer.concat([littleEndian(2, 2), littleEndian(element, 2), Buffer.from(vr), littleEndian(value.length, 2), value]);

const WRITER = Buffer.concat([
  metaElement(0x12, 'UI', padded(IMPLEMENTATION_UID, true)),
  metaElement(0x13, 'SH', padded(IMPLEMENTATION_NAME)),
]);

/** What stands in front of a data set to make it a DICOM file. */
export function fileHead({ sopClass, sopInstance, transferSyntax }: FileMeta): Buffer {
  const meta = Buffer.concat([
    META_VERSION,
    metaElement(0x02, 'UI', padded(sopClass, true)),
    metaElement(0x03, 'UI', padded(sopInstance, true)),
    metaElement(0x10, 'UI', padded(transferSyntax, true)),
    WRITER,
  ]);
  return Buffer.concat([PREAMBLE, metaElement(0, 'UL', littleEndian(meta.length, 4)), meta]);
}

/** The reader tells explicit from implicit VR by the first element, so one head serves all little-endian data sets. */
const ANY_HEAD = fileHead({ sopClass: '', sopInstance: '', transferSyntax: IMPLICIT });

/** The elements of a data set up to its pixels, as far as these bytes hold them whole. */
export async function readElements(parts: readonly Buffer[]): Promise<DataSet> {
  try {
    return await openDataSet(Buffer.concat([ANY_HEAD, ...parts]), 'beginning');
  } catch {
    throw new DimseError('protocol', 'Malformed data set');
  }
}
