/** Finds the patient's words and UIDs in values, in whatever character set they are written. */
import { decode, decoderOf, ESCAPES } from '../../file/decode.ts';
import { decodingsOf } from '../../file/dicomText.ts';
import { likelyDecoding } from '../../file/likelyDecoding.ts';
import { birthDates, maskCharacters, type PatientFinder, patientFinder } from '../../patient/patientWords.ts';
import { findValue, type Node, plainText } from './elementTree.ts';

export type UidMapper = (uid: string) => string;

/** Scanners write these whatever they declare, above all in private elements. */
const UNDECLARED = ['utf-8', 'windows-1251', 'windows-1252'];
const NAMES = ['x00100010', 'x00101001'];
/** Patient ID, accession number. */
const NUMBERS = ['x00100020', 'x00080050'];
const BIRTH_DATE = 'x00100030';
const OWN_UIDS = ['x00080018', 'x0020000d', 'x0020000e', 'x00200052'];
const STANDARD_ROOT = '1.2.840.10008.';
const DOTTED_NUMBER = /\d+(?:\.\d+){2,}/g;
/** No software version is as long. */
const SHORTEST_FOREIGN_UID = 20;
const ESCAPE = 0x1b;

export const characterSetOf = (nodes: Node[]): string => plainText(findValue(nodes, 'x00080005'));

const isAscii = (bytes: Buffer) => bytes.every((byte) => byte < 0x80 && byte !== ESCAPE);

export class Scrubber {
  private readonly decodings: Set<string>;
  private readonly find: PatientFinder;
  private readonly ownUids: Set<string>;

  /** `nodes` are the file's own data set. */
  constructor(
    nodes: Node[],
    private readonly mapper: UidMapper,
  ) {
    this.decodings = new Set([...decodingsOf(characterSetOf(nodes)), ...UNDECLARED]);
    const read = (tags: string[]) =>
      tags.map((tag) => {
        const value = findValue(nodes, tag) ?? Buffer.alloc(0);
        return decode(value, this.decodingOf(value)).replace(ESCAPES, '').replaceAll('\0', '');
      });
    const birth = birthDates(plainText(findValue(nodes, BIRTH_DATE)));
    const find = patientFinder(read(NAMES), [...read(NUMBERS), ...birth]);
    // An escape sequence ends in a letter, which would stick to the word after it.
    this.find = (text) => find(text.replace(ESCAPES, ({ length }) => ' '.repeat(length)));
    this.ownUids = new Set(OWN_UIDS.map((tag) => plainText(findValue(nodes, tag))));
  }

  /** An item of a sequence may declare a character set of its own. */
  enter(item: Node[]): void {
    for (const decoding of decodingsOf(characterSetOf(item))) this.decodings.add(decoding);
  }

  /** The UIDs of the standard itself stay. */
  uid = (uid: string): string => (!uid || uid.startsWith(STANDARD_ROOT) ? uid : this.mapper(uid));

  /** The same buffer when nothing had to change. */
  scrub(value: Buffer): Buffer {
    // UIDs first: an ID may be a part of one.
    const pieces = value.toString('latin1').split(new RegExp(`(${DOTTED_NUMBER.source})`));
    const hasUid = pieces.some((piece, i) => i % 2 && this.isInstanceUid(piece));
    if (!hasUid) return this.withoutWords(value);
    return Buffer.concat(
      pieces.map((piece, i) =>
        i % 2 && this.isInstanceUid(piece)
          ? Buffer.from(this.mapper(piece))
          : this.withoutWords(Buffer.from(piece, 'latin1')),
      ),
    );
  }

  /** Also for binary values, in which programs keep texts with two bytes for each character. */
  identifies(value: Buffer): boolean {
    return [...this.readings(value), ...wideReadings(value)].some(
      (text) => this.hasWord(text) || text.match(DOTTED_NUMBER)?.some((found) => this.isInstanceUid(found)),
    );
  }

  /** Whether a text names the patient in letters of two bytes. */
  identifiesWide(value: Buffer): boolean {
    return wideReadings(value).some((text) => this.hasWord(text));
  }

  private isInstanceUid(dotted: string): boolean {
    return this.ownUids.has(dotted) || (dotted.length >= SHORTEST_FOREIGN_UID && !dotted.startsWith(STANDARD_ROOT));
  }

  private decodingOf(value: Buffer): string {
    return isAscii(value) ? 'utf-8' : likelyDecoding(value, this.decodings);
  }

  /** Of a binary value, whose texts may be in any character set. */
  private readings(value: Buffer): string[] {
    return isAscii(value) ? [value.toString('latin1')] : [...this.decodings].map((one) => decode(value, one));
  }

  private hasWord(text: string): boolean {
    return this.find(text).length > 0;
  }

  /** Replaces the words' own bytes, so that the rest needs no encoder for its character set. */
  private withoutWords(value: Buffer): Buffer {
    const decoding = this.decodingOf(value);
    if (!this.hasWord(decode(value, decoding))) return value;
    const { characters, bytes } = splitCharacters(value, decoding);
    const masked = maskCharacters(characters, this.find);
    return Buffer.concat(masked.map((text, i) => (text === characters[i] ? bytes[i]! : Buffer.from(text))));
  }
}

/** As letters of two bytes. Cyrillic ones look like plain characters there, so no value can be left out. */
const wideReadings = (value: Buffer): string[] => [value.toString('utf16le'), value.toString('utf16le', 1)];

/** The characters of a text, and the bytes of each. */
function splitCharacters(value: Buffer, decoding: string): { characters: string[]; bytes: Buffer[] } {
  const decoder = decoderOf(decoding);
  const characters: string[] = [];
  const bytes: Buffer[] = [];
  let from = 0;
  for (let at = 1; at <= value.length; at++) {
    const character = decoder.decode(value.subarray(at - 1, at), { stream: at < value.length });
    if (!character && at < value.length) continue;
    characters.push(character);
    bytes.push(value.subarray(from, at));
    from = at;
  }
  return { characters, bytes };
}
