/** The directory by which other programs open the studies on a medium. */
import type { DataSet } from 'dicom-parser';
import { dicomText } from '../../file/dicomText.ts';
import { items, text } from '../../file/fields.ts';
import { IMPLICIT } from '../../file/syntaxes.ts';
import { type Element, encodeItem, encodeSet, header, ownFileStart, uid } from './elements.ts';

const MEDIA_DIRECTORY = '1.2.840.10008.1.3.10';
const IN_USE = 0xffff;

/**
 * A node of the tree that `dicomdir` writes. The object itself is the key under which its offset
 * is kept, so it must stand in one place of the tree only.
 */
export interface DirectoryRecord {
  type: string;
  keys: Element[];
  below: DirectoryRecord[];
}

/** `otherwise` stands in where a file lacks what a directory must have. */
type Key = [tag: string, vr: string, otherwise?: string];

/**
 * A key without a substitute is still written, but empty, when the file lacks it.
 */
const PATIENT: Key[] = [
  ['x00100010', 'PN'],
  ['x00100020', 'LO', 'UNKNOWN'],
  ['x00100030', 'DA'],
  ['x00100040', 'CS'],
];
const STUDY: Key[] = [
  ['x00080020', 'DA', '19000101'],
  ['x00080030', 'TM', '000000'],
  ['x00080050', 'SH'],
  ['x00081030', 'LO'],
  ['x0020000d', 'UI'],
  ['x00200010', 'SH', '1'],
];
const SERIES: Key[] = [
  ['x00080060', 'CS', 'OT'],
  ['x0008103e', 'LO'],
  ['x0020000e', 'UI'],
  ['x00200011', 'IS', '0'],
];
const INSTANCE_NUMBER: Key = ['x00200013', 'IS', '0'];
const CONTENT_TIME: Key[] = [
  ['x00080023', 'DA', '19000101'],
  ['x00080033', 'TM', '000000'],
];
const REPORT_FLAGS: Key[] = [
  ['x0040a491', 'CS', 'PARTIAL'],
  ['x0040a493', 'CS', 'UNVERIFIED'],
];
const PRESENTATION: Key[] = [
  ['x00700080', 'CS', 'UNNAMED'],
  ['x00700081', 'LO'],
  ['x00700082', 'DA', '19000101'],
  ['x00700083', 'TM', '000000'],
  ['x00700084', 'PN'],
];
const DOCUMENT: Key[] = [
  ['x00420010', 'ST'],
  ['x00420012', 'LO', 'application/pdf'],
];
const CODE: Key[] = [
  ['x00080100', 'SH'],
  ['x00080102', 'SH'],
  ['x00080104', 'LO'],
];
const TITLE = 'x0040a043';

/** Files that are no images, by the end of their storage class. */
const OTHER_TYPES: [storageClass: RegExp, type: string, keys: Key[]][] = [
  [/^88\.59$/, 'KEY OBJECT DOC', CONTENT_TIME],
  [/^88\./, 'SR DOCUMENT', [...CONTENT_TIME, ...REPORT_FLAGS]],
  [/^104\./, 'ENCAP DOC', [...CONTENT_TIME, ...DOCUMENT]],
  [/^11\./, 'PRESENTATION', PRESENTATION],
  [/^9\./, 'WAVEFORM', CONTENT_TIME],
  [/^66$/, 'RAW DATA', CONTENT_TIME],
];

/** In UTF-8, whatever the file's own character set is. */
const keysOf = (set: DataSet, keys: Key[], around?: DataSet): Element[] =>
  keys.map(([tag, vr, otherwise = '']) => [tag, vr, Buffer.from(dicomText(set, tag, around) || otherwise)]);

/**
 * The declared character set must stay UTF-8, because `keysOf` turns every text into UTF-8 bytes.
 * `below` starts empty for the caller to fill.
 */
const record = (type: string, set: DataSet, keys: Key[]): DirectoryRecord => ({
  type,
  keys: [['x00080005', 'CS', 'ISO_IR 192'], ...keysOf(set, keys)],
  below: [],
});

export const patientRecord = (set: DataSet) => record('PATIENT', set, PATIENT);
export const studyRecord = (set: DataSet) => record('STUDY', set, STUDY);
export const seriesRecord = (set: DataSet) => record('SERIES', set, SERIES);

/** `path` leads from the directory to the file, in names of at most eight capitals and digits. */
export function fileRecord(set: DataSet, path: string[]): DirectoryRecord {
  // Falls back to the file meta elements when the data set doesn't name its class.
  const sopClass = text(set, 'x00080016') || text(set, 'x00020002');
  // Leaves the end that the table knows: "1.2.840.10008.5.1.4.1.1.88.59" becomes "88.59". A class
  // from elsewhere stays whole and matches no row.
  const storageClass = sopClass.replace('1.2.840.10008.5.1.4.1.1.', '');
  // The first match wins, so the row for 88.59 must stand before the one for all of 88. Whatever
  // matches none is an IMAGE, with the instance number as its only key from the tables.
  const [, type = 'IMAGE', keys = []] = OTHER_TYPES.find(([known]) => known.test(storageClass)) ?? [];
  const file = record(type, set, [INSTANCE_NUMBER, ...keys]);
  // The path is one value per name, parted by backslashes: ["A", "B1"] becomes "A\B1".
  file.keys.push(
    ['x00041500', 'CS', path.join('\\')],
    ['x00041510', 'UI', sopClass],
    ['x00041511', 'UI', text(set, 'x00080018') || text(set, 'x00020003')],
    ['x00041512', 'UI', text(set, 'x00020010') || IMPLICIT],
  );
  // The codes are items within the file, so `set` goes along as their surroundings for reading the
  // texts.
  if (type !== 'IMAGE' && TITLE in set.elements)
    file.keys.push([TITLE, 'SQ', items(set, TITLE).map((code) => keysOf(code, CODE, set))]);
  return file;
}

/**
 * Works in two rounds: the first encodes each record only to learn its length and so its offset,
 * the second encodes all again with the offsets known.
 */
export function dicomdir(patients: DirectoryRecord[]): Buffer {
  const start = ownFileStart(MEDIA_DIRECTORY, uid());
  /** Every record, and the one that follows it on its level. */
  const next = new Map<DirectoryRecord, DirectoryRecord | undefined>();
  // Goes depth first, each record before those below it. The map keeps this order, and both rounds
  // follow it, so offsets and bytes agree.
  const list = (level: DirectoryRecord[]) => {
    for (const [i, one] of level.entries()) {
      next.set(one, level[i + 1]);
      list(one.below);
    }
  };
  list(patients);

  const offsets = new Map<DirectoryRecord | undefined, number>();
  // 0 means that there is no such record: no next one, none below or an empty directory. In the
  // first round it also stands for offsets not yet known.
  const offsetOf = (one: DirectoryRecord | undefined) => offsets.get(one) ?? 0;
  // A function, like `item`, because its bytes must be made anew once the offsets are filled in.
  const head = () =>
    encodeSet([
      ['x00041130', 'CS', 'QUILLORA'],
      ['x00041200', 'UL', offsetOf(patients[0])],
      ['x00041202', 'UL', offsetOf(patients.at(-1))],
      ['x00041212', 'US', 0],
    ]);
  const item = (one: DirectoryRecord) =>
    encodeItem([
      ['x00041400', 'UL', offsetOf(next.get(one))],
      ['x00041410', 'US', IN_USE],
      ['x00041420', 'UL', offsetOf(one.below[0])],
      ['x00041430', 'CS', one.type],
      ...one.keys,
    ]);
  // The header takes 12 bytes for any length, so 0 will do for measuring.
  const sequence = (length: number) => header('x00041220', 'SQ', length);

  // Records point at each other by their place in the file. Offsets take the same room whatever they are.
  const first = start.length + head().length + sequence(0).length;
  // Offsets count from the first byte of the file, preamble included. With `first` at 400 and
  // records of 200 and 150 bytes, they are 400 and 600, and the sequence is 350 long.
  let end = first;
  for (const one of next.keys()) {
    offsets.set(one, end);
    end += item(one).length;
  }
  return Buffer.concat([start, head(), sequence(end - first), ...[...next.keys()].map(item)]);
}
