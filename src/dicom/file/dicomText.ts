/** Texts in the character set that their file declares. The main process reads its texts with this too. */
import type { DataSet } from 'dicom-parser';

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
 * Sets by their registered number, under which scanners write UTF-8 as well. Only a value that is no UTF-8, and would
 * read as question marks, is taken for what was declared.
 */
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
/** Stands in place of bytes that mean nothing. */
export const UNREAD = '\ufffd';
/** Begins characters of two bytes each, which look like plain letters. */
export const TWO_BYTES = '\x1b$';
const ESCAPE = 0x1b;
const CHARACTER_SET = 'x00080005';
/** Arguments that one call takes safely. */
const CHUNK = 8192;
// biome-ignore lint/suspicious/noControlCharactersInRegex: escape sequences begin with one
export const ESCAPES = /\x1b[\x20-\x2f]*[\x30-\x7e]/g;

/** Node.js has the decoder, but no type of its name. */
type Decoder = InstanceType<typeof TextDecoder>;
const decoders = new Map<string, Decoder>();

export function decoderOf(decoding: string): Decoder {
  let decoder = decoders.get(decoding);
  if (!decoder) {
    try {
      decoder = new TextDecoder(decoding);
    } catch {
      // A system without this table still shows the Latin part.
      decoder = new TextDecoder();
    }
    decoders.set(decoding, decoder);
  }
  return decoder;
}

/** In one go, Node.js 20 takes windows-1252 for plain Latin 1, which has no "€". */
export function decode(bytes: Uint8Array, decoding: string): string {
  const decoder = decoderOf(decoding);
  return decoder.decode(bytes, { stream: true }) + decoder.decode();
}

/**
 * The value of a text element, empty when there is none. A data set inside a sequence may leave the character set
 * to the one `around` it. Scanners that write Cyrillic without declaring anything write UTF-8, so that is the
 * default. With code extensions the first set is the Latin one and the last the national one.
 */
export function dicomText(ds: DataSet, tag: string, around?: DataSet): string {
  const element = ds.elements[tag];
  if (!element?.length) return '';
  const bytes: Uint8Array = ds.byteArray.subarray(element.dataOffset, element.dataOffset + element.length);
  const isAscii = bytes.every((byte) => byte < 0x80);
  let value = isAscii ? asciiText(bytes) : '';
  if (!isAscii || value.includes('\x1b')) {
    const terms = declaration(ds) ?? (around && declaration(around)) ?? [];
    const declared = terms.at(-1) ?? '';
    value ||= decode(bytes, DECODINGS[declared] ?? 'utf-8');
    const other = afterUtf8(declared);
    if (other && !isRead(value)) value = decode(bytes, other);
    if (terms.length > 1 && value.includes(UNREAD)) value = decodeParts(bytes, decodingsOf(terms.join('\\')), value);
  }
  if (value.includes('\x1b')) value = value.replace(ESCAPES, '');
  return value.replaceAll('\0', '').trim();
}

const isRead = (value: string) => !value.includes(UNREAD) && !value.includes(TWO_BYTES);

/** Japanese names change their character set within the value, at each escape sequence. */
function decodeParts(bytes: Uint8Array, decodings: string[], otherwise: string): string {
  const starts = [0, ...[...bytes.keys()].filter((at) => at > 0 && bytes[at] === ESCAPE)];
  const parts = starts.map((start, i) => {
    const part = bytes.subarray(start, starts[i + 1]);
    return decodings.map((decoding) => decode(part, decoding)).find(isRead);
  });
  return parts.includes(undefined) ? otherwise : parts.join('');
}

const afterUtf8 = (declared: string) => AFTER_UTF_8[/^ISO(_IR| 2022 IR) (\d+)$/.exec(declared)?.[2] ?? ''];

/** Every decoding that a text may be in under this Specific Character Set. */
export function decodingsOf(characterSet: string): string[] {
  const terms = characterSet.split('\\').map((term) => term.trim());
  return terms.flatMap((term) => [DECODINGS[term] ?? 'utf-8', afterUtf8(term) ?? []].flat());
}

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
