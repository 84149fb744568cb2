import type { DataSet, Element } from 'dicom-parser';
import { PIXELS } from '../../file/dataSet.ts';
import { dicomText } from '../../file/dicomText.ts';
import type { BinaryVr } from '../../file/fields.ts';
import { BINARY, isBinary } from '../../file/fields.ts';
import { vrOf } from './dictionary.ts';

export interface Readable {
  value: string;
  /** The value is the program's own text, not one from the file. */
  described?: true;
}

const TEXTS = new Set('AE AS CS DA DS DT IS LO LT PN SH ST TM UC UI UR UT'.split(' '));
const LONGEST_TEXT = 2000;
const MOST_NUMBERS = 32;
/** Digits that a float of either size is sure of. */
const DIGITS = 8;
/** A value without a type is a text when it is short and looks like one. */
const LONGEST_GUESS = 1024;
const LOOKED_AT = 256;

/** `around` is the data set that names the character set when `ds` doesn't. */
export function readableValue(ds: DataSet, element: Element, around = ds): Readable {
  if (element.tag === PIXELS) return pixels(element);
  if (!element.length) return { value: '' };
  const vr = vrOf(ds, element);
  try {
    if (TEXTS.has(vr)) return { value: withReadableForm(vr, dicomText(ds, element.tag, around)) };
    if (isBinary(vr)) return { value: numbers(ds, element, vr) };
    if (vr === 'AT' && element.length >= 4) return { value: reference(ds, element) };
  } catch {
    // The value is not what its type says.
  }
  return guess(ds, element, around);
}

function pixels({ encapsulatedPixelData, length }: Element): Readable {
  const kind = encapsulatedPixelData ? 'сжатые данные' : 'данные';
  return { value: `${kind}, ${length > 0 ? length : '?'} байт`, described: true };
}

/** Dates and times first as people write them. */
function withReadableForm(vr: string, text: string): string {
  const [, year, month, day] = (vr === 'DA' && /^(\d{4})(\d\d)(\d\d)$/.exec(text)) || [];
  if (year) return `${day}.${month}.${year}  (${text})`;
  const [time, ...parts] = (vr === 'TM' && /^(\d\d)(\d\d)(\d\d)?/.exec(text)) || [];
  if (time) return `${parts.filter(Boolean).join(':')}  (${text})`;
  return text.slice(0, LONGEST_TEXT);
}

function numbers(ds: DataSet, { tag, length }: Element, vr: BinaryVr): string {
  const [read, size] = BINARY[vr];
  const count = Math.floor(length / size);
  const values = Array.from({ length: Math.min(count, MOST_NUMBERS) }, (_, i) => ds[read](tag, i)!);
  const texts = values.map((value) => String(Number.isInteger(value) ? value : Number(value.toPrecision(DIGITS))));
  return texts.join(' \\ ') + (count > MOST_NUMBERS ? ' …' : '');
}

function reference(ds: DataSet, { tag }: Element): string {
  const [group, element] = [0, 1].map((i) => ds.uint16(tag, i)!.toString(16).padStart(4, '0'));
  return `(${group},${element})`;
}

function guess(ds: DataSet, { tag, dataOffset, length }: Element, around: DataSet): Readable {
  const begin: Uint8Array = ds.byteArray.subarray(dataOffset, dataOffset + Math.min(length, LOOKED_AT));
  const isText = length < LONGEST_GUESS && begin.every((byte) => byte === 0 || (byte >= 0x20 && byte !== 0x7f));
  if (isText) return { value: dicomText(ds, tag, around) };
  return { value: `двоичные данные, ${length} байт`, described: true };
}
