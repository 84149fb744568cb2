/** Data sets as plain records, and their bytes in a DICOM file. */
import dictionary from '@iwharris/dicom-data-dictionary';
import { encodeText } from './text.ts';

type Single = string | number;
/** Bytes are written as they are, in whatever byte order they have. */
type Plain = Single | readonly Single[] | Uint8Array;

/**
 * Elements by keyword (`EchoTime`) or by tag (`"0043102F"`). A list of data sets is a sequence, null an empty
 * element; undefined leaves the element out, so that a default can be taken away. A private element names its VR:
 * `{ vr: 'SS', value: 2 }`; so can any other.
 */
export interface DataSet {
  [element: string]:
    | Plain
    | readonly DataSet[]
    | { vr: string; value: Plain | readonly DataSet[] | null }
    | null
    | undefined;
}

export interface Coding {
  bigEndian?: boolean;
  /** No VRs in the file. */
  implicit?: boolean;
  /** Sequences and items end with a delimiter instead of telling their length. */
  openSequences?: boolean;
}

/** What elements further down depend on. */
interface Surroundings {
  charset: string;
  signed: boolean;
}

/**
 * Text in these VRs follows the character set of the data set; other text is encoded without it.
 */
const TEXTS = ['LO', 'PN', 'SH', 'ST', 'LT', 'UT', 'UC'];
/**
 * In explicit coding these VRs have two zero bytes and a length of four bytes; the others have a
 * length of two.
 */
const LONG = ['OB', 'OD', 'OF', 'OL', 'OW', 'SQ', 'UC', 'UN', 'UR', 'UT'];
/**
 * Bytes for each number and the way to write them. A VR that is missing here, such as DS or IS,
 * goes out as text.
 */
const NUMBERS: Record<
  string,
  [size: number, write: (view: DataView, at: number, value: number, little: boolean) => void]
> = {
  US: [2, (view, at, value, little) => view.setUint16(at, value, little)],
  SS: [2, (view, at, value, little) => view.setInt16(at, value, little)],
  OW: [2, (view, at, value, little) => view.setUint16(at, value, little)],
  UL: [4, (view, at, value, little) => view.setUint32(at, value, little)],
  SL: [4, (view, at, value, little) => view.setInt32(at, value, little)],
  FL: [4, (view, at, value, little) => view.setFloat32(at, value, little)],
  FD: [8, (view, at, value, little) => view.setFloat64(at, value, little)],
  OB: [1, (view, at, value) => view.setUint8(at, value)],
  UN: [1, (view, at, value) => view.setUint8(at, value)],
};

/** The elements of a file's head, which the dictionary leaves out. */
const HEAD: Record<string, [tag: string, vr: string]> = {
  FileMetaInformationGroupLength: ['00020000', 'UL'],
  FileMetaInformationVersion: ['00020001', 'OB'],
  MediaStorageSOPClassUID: ['00020002', 'UI'],
  MediaStorageSOPInstanceUID: ['00020003', 'UI'],
  TransferSyntaxUID: ['00020010', 'UI'],
  ImplementationClassUID: ['00020012', 'UI'],
  ImplementationVersionName: ['00020013', 'SH'],
  SourceApplicationEntityTitle: ['00020016', 'AE'],
};

/** Tag as eight hexadecimal digits. */
function tagOf(element: string): string {
  if (/^[0-9A-Fa-f]{8}$/.test(element)) return element.toUpperCase();
  const tag = HEAD[element]?.[0] ?? dictionary.tags[element];
  if (!tag) throw new Error(`No DICOM element is called "${element}"`);
  return tag.replace(/\W/g, '');
}

function vrOf(tag: string, signed: boolean): string {
  // Odd groups are private: 00430010 holds a creator's name as LO, while 00100010 in an even group
  // goes on to the dictionary.
  if (/^....00(1\d|[2-9A-F].)$/.test(tag) && Number.parseInt(tag.slice(0, 4), 16) % 2) return 'LO';
  const head = Object.values(HEAD).find(([known]) => known === tag);
  if (head) return head[1];
  // Repeating groups stand in the dictionary once, so 60020010 is looked up as (60xx,0010).
  const repeating = tag.replace(/^(50|60)../, '$1xx');
  const vr = dictionary.elements[`(${repeating.slice(0, 4)},${repeating.slice(4)})`]?.vr;
  if (!vr) throw new Error(`The element ${tag} needs a VR: { vr, value }`);
  // Such values share the sign of the pixels: PixelRepresentation 1 makes them SS.
  if (vr.startsWith('US or SS')) return signed ? 'SS' : 'US';
  return vr === 'OB or OW' ? 'OW' : vr.slice(0, 2);
}

/** At most 16 characters, as a decimal text may have. */
function decimalText(value: number): string {
  let text = String(value);
  // Each try rounds the value itself, not the last text: 1/3 has 18 characters, 17 with 15 digits,
  // and fits with 14.
  for (let digits = 15; text.length > 16; digits--) text = String(Number(value.toPrecision(digits)));
  return text;
}

function join(parts: Uint8Array[]): Uint8Array {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let at = 0;
  for (const part of parts) {
    joined.set(part, at);
    at += part.length;
  }
  return joined;
}

/**
 * Turns data sets into bytes under one coding. `dataSet` sorts the elements, `element` picks each
 * one's VR, and a sequence comes back to `dataSet` for its items; apart from the coding there is
 * no state, so one instance can serve many calls.
 */
class Encoder {
  constructor(private readonly coding: Coding) {}

  dataSet(set: DataSet, outer: Surroundings): Uint8Array {
    // One element may be named in two ways: the later one counts.
    const own = new Map(Object.entries(set).map(([element, value]) => [tagOf(element), value]));
    // Read before any element is written, as both affect how others are coded; what the set
    // doesn't tell comes from the set around it.
    const around = {
      charset: (own.get('00080005') as string | undefined) ?? outer.charset,
      signed: own.has('00280103') ? own.get('00280103') === 1 : outer.signed,
    };
    // Undefined drops out here while null stays as an empty element. Tags must ascend, and eight
    // upper-case hexadecimal digits sort as text just as they do as numbers.
    const elements = [...own].filter(([, value]) => value !== undefined).sort(([a], [b]) => (a < b ? -1 : 1));
    return join(elements.flatMap(([tag, given]) => this.element(tag, given, around)));
  }

  private element(tag: string, given: DataSet[string], around: Surroundings): Uint8Array[] {
    const named = given && typeof given === 'object' && 'vr' in given && typeof given.vr === 'string';
    const vr = named ? (given.vr as string) : vrOf(tag, around.signed);
    const value = (named ? given.value : given) as Plain | readonly DataSet[] | null;
    if (vr === 'SQ') {
      const items = ((value ?? []) as DataSet[]).map((item) => this.item(this.dataSet(item, around)));
      // An open sequence has the length −1 and needs the delimiter FFFEE0DD, or a reader couldn't
      // find its end; empty and null sequences have no items.
      if (this.coding.openSequences) return [this.head(tag, vr, -1), ...items, this.mark('FFFEE0DD', 0)];
      return [
        this.head(
          tag,
          vr,
          items.reduce((sum, item) => sum + item.length, 0),
        ),
        ...items,
      ];
    }
    const bytes = this.value(vr, value as Plain | null, around.charset);
    return [this.head(tag, vr, bytes.length), bytes];
  }

  private item(content: Uint8Array): Uint8Array {
    if (this.coding.openSequences) return join([this.mark('FFFEE000', -1), content, this.mark('FFFEE00D', 0)]);
    return join([this.mark('FFFEE000', content.length), content]);
  }

  /** Tag and length without a VR; −1 is the length that isn't told. */
  mark(tag: string, length: number): Uint8Array {
    const bytes = new Uint8Array(8);
    const view = new DataView(bytes.buffer);
    const little = !this.coding.bigEndian;
    view.setUint16(0, Number.parseInt(tag.slice(0, 4), 16), little);
    view.setUint16(2, Number.parseInt(tag.slice(4), 16), little);
    // As a signed number, −1 gives FFFFFFFF, DICOM's undefined length.
    view.setInt32(4, length, little);
    return bytes;
  }

  /**
   * The header has 8 bytes in implicit coding and for short VRs, 12 for long ones.
   */
  head(tag: string, vr: string, length: number): Uint8Array {
    const mark = this.mark(tag, length);
    if (this.coding.implicit) return mark;
    const letters = [vr.charCodeAt(0), vr.charCodeAt(1)];
    if (LONG.includes(vr)) return Uint8Array.of(...mark.subarray(0, 4), ...letters, 0, 0, ...mark.subarray(4));
    if (length > 0xffff) throw new Error(`The value of ${tag} is too long for ${vr}`);
    // Written anew rather than cut from the mark, where the low half of the length lies elsewhere
    // in big endian.
    const short = new Uint8Array(2);
    new DataView(short.buffer).setUint16(0, length, !this.coding.bigEndian);
    return Uint8Array.of(...mark.subarray(0, 4), ...letters, ...short);
  }

  private value(vr: string, value: Plain | null, charset: string): Uint8Array {
    if (value === null) return new Uint8Array(0);
    if (value instanceof Uint8Array) return value.length % 2 ? join([value, Uint8Array.of(0)]) : value;
    const list = (Array.isArray(value) ? value : [value]) as Single[];
    const number = NUMBERS[vr];
    if (number) {
      const [size, write] = number;
      // Rounded up to an even length: three OB numbers take 4 bytes, the last staying 0.
      const bytes = new Uint8Array(Math.ceil((size * list.length) / 2) * 2);
      const view = new DataView(bytes.buffer);
      list.forEach((single, i) => {
        write(view, i * size, Number(single), !this.coding.bigEndian);
      });
      return bytes;
    }
    // A tag is two 16-bit numbers, each in the coding's byte order.
    if (vr === 'AT')
      return this.value(
        'US',
        list.flatMap((tag) => halves(String(tag))),
        charset,
      );
    const text = list.map((single) => (typeof single === 'number' ? decimalText(single) : single)).join('\\');
    const bytes = encodeText(text, TEXTS.includes(vr) ? charset : '');
    // Values must have an even length: UIDs are filled with a zero byte, other texts with a space.
    return bytes.length % 2 ? join([bytes, Uint8Array.of(vr === 'UI' ? 0 : 0x20)]) : bytes;
  }
}

/**
 * Keywords work as well: `EchoTime` is 00180081 and gives 24 and 129.
 */
function halves(tag: string): number[] {
  const digits = tagOf(tag);
  return [Number.parseInt(digits.slice(0, 4), 16), Number.parseInt(digits.slice(4), 16)];
}

export function encodeDataSet(set: DataSet, coding: Coding = {}): Uint8Array {
  return new Encoder(coding).dataSet(set, { charset: '', signed: false });
}

/** The pixel data element of compressed frames: a table of their offsets, maybe empty, and their fragments. */
export function encapsulate(frames: readonly Uint8Array[][], offsetTable: boolean | 'zeros'): Uint8Array {
  // Compressed syntaxes are explicit little endian, which is the default coding.
  const encoder = new Encoder({});
  const parts: Uint8Array[] = [];
  const offsets: number[] = [];
  let at = 0;
  for (const frame of frames) {
    // Offsets count from the first fragment's item, behind the table. Frames of 10 and 7 bytes,
    // one fragment each, give 0 and 18: 8 bytes of mark and 10 of data.
    offsets.push(offsetTable === 'zeros' ? 0 : at);
    for (const fragment of frame) {
      // The filling byte counts in the item's length and in the offsets of later frames.
      const odd = fragment.length % 2;
      parts.push(encoder.mark('FFFEE000', fragment.length + odd), fragment, new Uint8Array(odd));
      at += 8 + fragment.length + odd;
    }
  }
  // Without offsets the table's item still has to be there, with length 0.
  const table = new Uint8Array(offsetTable ? Uint32Array.from(offsets).buffer : new ArrayBuffer(0));
  const begin = [encoder.head('7FE00010', 'OB', -1), encoder.mark('FFFEE000', table.length), table];
  return join([...begin, ...parts, encoder.mark('FFFEE0DD', 0)]);
}

export { join as joinBytes };

/** Elements of a private block: `privateBlock('0043', 'GEMS_PARM_01', { '2F': { vr: 'SS', value: 0 } })`. */
export function privateBlock(group: string, creator: string, elements: DataSet, block = '10'): DataSet {
  // Block 10 of group 0043 puts `2F` at 0043102F, and its creator at 00430010 claims the block.
  const own = Object.entries(elements).map(([element, value]) => [`${group}${block}${element}`, value]);
  return { [`${group}00${block}`]: { vr: 'LO', value: creator }, ...Object.fromEntries(own) };
}
