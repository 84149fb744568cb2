/** Texts in the character set that their file declares. The main process reads its texts with this too. */
import type { DataSet } from 'dicom-parser';
import { decode, ESCAPES } from './decode.ts';
import { likelyDecoding } from './likelyDecoding.ts';

/** The names are those of the text decoders of browsers and Node.js. */
const DECODINGS: Record<string, string> = {
  'ISO_IR 192': 'utf-8',
  'ISO 2022 IR 192': 'utf-8',
  'ISO_IR 144': 'iso-8859-5',
  'ISO 2022 IR 144': 'iso-8859-5',
  'ISO_IR 100': 'windows-1252',
  'ISO 2022 IR 100': 'windows-1252',
  'ISO_IR 101': 'iso-8859-2',
  'ISO_IR 126': 'iso-8859-7',
  'ISO_IR 148': 'windows-1254',
  GB18030: 'gb18030',
  GBK: 'gbk',
};
/**
 * These are declared by default, or nothing is, whatever the scanner writes. The declared one is tried first, and a text
 * that reads badly is taken for what reads best.
 */
const OFTEN_WRONG = ['utf-8', 'windows-1251', 'iso-8859-5', 'windows-1252'];
/** Sets by their registered number, under which scanners write UTF-8 as well. */
const AFTER_UTF_8: Record<string, string> = {
  '13': 'shift_jis',
  '58': 'gbk',
  '87': 'iso-2022-jp',
  '101': 'iso-8859-2',
  '109': 'iso-8859-3',
  '110': 'iso-8859-4',
  '126': 'iso-8859-7',
  '127': 'iso-8859-6',
  '138': 'iso-8859-8',
  '148': 'windows-1254',
  '149': 'euc-kr',
  '159': 'iso-2022-jp',
  '166': 'windows-874',
};
const ESCAPE = 0x1b;
const CHARACTER_SET = 'x00080005';
/** Arguments that one call takes safely. */
const CHUNK = 8192;

/**
 * The value of a text element, empty when there is none. A data set inside a sequence may leave the character set
 * to the one `around` it.
 */
export function dicomText(ds: DataSet, tag: string, around?: DataSet): string {
  const element = ds.elements[tag];
  if (!element?.length) return '';
  const bytes: Uint8Array = ds.byteArray.subarray(element.dataOffset, element.dataOffset + element.length);
  const isPlain = bytes.every((byte) => byte < 0x80 && byte !== ESCAPE);
  const value = isPlain ? asciiText(bytes) : nationalText(bytes, declaration(ds) ?? (around && declaration(around)));
  return value.replaceAll('\0', '').trim();
}

/** With several sets, the text may change from one to another at each escape sequence. */
function nationalText(bytes: Uint8Array, terms: string[] = ['']): string {
  const decodings = terms.flatMap(decodingsOfTerm);
  if (decodings.length === 1 && OFTEN_WRONG.includes(decodings[0]!)) decodings.push(...OFTEN_WRONG);
  const starts = terms.length > 1 ? [...bytes.keys()].filter((at) => at > 0 && bytes[at] === ESCAPE) : [];
  return [0, ...starts]
    .map((start, i) => bytes.subarray(start, starts[i]))
    .map((part) => decode(part, likelyDecoding(part, decodings)).replace(ESCAPES, ''))
    .join('');
}

function decodingsOfTerm(term: string): string[] {
  const declared = DECODINGS[term];
  if (declared) return [declared];
  const number = /^ISO(?:_IR| 2022 IR) (\d+)$/.exec(term)?.[1] ?? '';
  return ['utf-8', AFTER_UTF_8[number] ?? []].flat();
}

/** Every decoding that a text may be in under this Specific Character Set. */
export const decodingsOf = (characterSet: string): string[] =>
  characterSet.split('\\').flatMap((term) => decodingsOfTerm(term.trim()));

/** The character sets that a data set names itself. */
function declaration(ds: DataSet): string[] | undefined {
  const element = ds.elements[CHARACTER_SET];
  if (!element?.length) return undefined;
  const terms = asciiText(ds.byteArray.subarray(element.dataOffset, element.dataOffset + element.length)).split('\\');
  const named = terms.map((term) => term.replaceAll('\0', '').trim()).filter(Boolean);
  return named.length ? named : undefined;
}

function asciiText(bytes: Uint8Array): string {
  if (bytes.length <= CHUNK) return String.fromCharCode(...bytes);
  const parts: string[] = [];
  for (let at = 0; at < bytes.length; at += CHUNK) parts.push(String.fromCharCode(...bytes.subarray(at, at + CHUNK)));
  return parts.join('');
}

/** As people write it: a file parts family, given and other names by carets. */
export const patientNameOf = (ds: DataSet): string => dicomText(ds, 'x00100010').replace(/\^+/g, ' ').trim();

/** Four times what the standard allows. Breaking thousands of letters into lines would hold a window for seconds. */
const LONGEST_DESCRIPTION = 256;

export const descriptionOf = (ds: DataSet, tag: string): string => dicomText(ds, tag).slice(0, LONGEST_DESCRIPTION);
