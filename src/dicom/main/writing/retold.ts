/** A computed image bears what its source told of patient and study on the day that it was saved. */
import type { DataSet } from 'dicom-parser';
import { text } from '../../file/fields.ts';
import { ElementReader, findValue, plainText } from '../anonymize/elementTree.ts';
import { copiedElements } from './copiedElements.ts';
import { encodeSet, PREAMBLE_LENGTH } from './elements.ts';

const CHARACTER_SET = 'x00080005';
const PATIENT_AND_STUDY = new Set([
  'x00080020',
  'x00080030',
  'x00080050',
  'x00080080',
  'x00080090',
  'x00081030',
  'x00100010',
  'x00100020',
  'x00100021',
  'x00100030',
  'x00100040',
  'x00101010',
  'x00200010',
]);

const isPlain = (value: unknown) =>
  !(value instanceof Uint8Array) || value.every((byte) => byte < 0x80 && byte !== 0x1b);

/**
 * The file with the patient and study of a corrected source. Nothing when its own texts could not be read any more in the
 * source's character set.
 */
export function retold(file: Buffer, source: DataSet): Buffer | undefined {
  const reader = new ElementReader(file, PREAMBLE_LENGTH + 4);
  reader.meta();
  const { nodes } = reader.dataSet();
  const taken = copiedElements(source, undefined, false).filter(([tag]) => PATIENT_AND_STUDY.has(tag));
  const own = nodes.filter(({ tag }) => !PATIENT_AND_STUDY.has(tag) && tag !== CHARACTER_SET);
  const [before, now] = [plainText(findValue(nodes, CHARACTER_SET)), text(source, CHARACTER_SET)];
  const fitsBefore = before === now || taken.every(([, , value]) => isPlain(value));
  const texts = own.filter(({ vr }) => ['LO', 'LT', 'PN', 'SH', 'ST'].includes(vr));
  if (!fitsBefore && !texts.every(({ value }) => isPlain(value))) return undefined;
  const set = fitsBefore ? before : now;
  const written = new Map<string, Uint8Array>(own.map(({ tag, raw }) => [tag, raw]));
  for (const element of taken) written.set(element[0], encodeSet([element]));
  if (set) written.set(CHARACTER_SET, encodeSet([[CHARACTER_SET, 'CS', set]]));
  const head = file.subarray(0, nodes[0]!.raw.byteOffset - file.byteOffset);
  return Buffer.concat([head, ...[...written.keys()].sort().map((tag) => written.get(tag)!)]);
}
