/** Opens the data set of a DICOM file. */
import dicomParser, { type ByteArrayParser, type ByteStream, type DataSet, type Element } from 'dicom-parser';
import { text } from './fields.ts';
import { BIG_ENDIAN, DEFLATED, IMPLICIT } from './syntaxes.ts';

/** The file's own head is a few hundred bytes long. */
const LONGEST_HEAD = 65536;
/**
 * Above any real header: one that describes 10,000 frames at length takes 8 million reads. Each may cost more than
 * 100 bytes of memory.
 */
const MOST_READS = 12_000_000;
const LARGEST_INFLATED = 256 * 2 ** 20;
/** 64-bit integers, which the library doesn't know. */
const UNKNOWN_VRS = ['OV', 'SV', 'UV'];
const ITEM = 'xfffee000';
const ITEM_HEAD = 8;
/** Closes the parts of compressed pixels. */
const DELIMITER = 8;
const PIXEL_GROUP = 0x7fe0;
/** Of compressed pixels. */
const OPEN_LENGTH = 0xffffffff;
export const FLOAT_PIXELS = 'x7fe00008';
export const DOUBLE_PIXELS = 'x7fe00009';
export const PIXELS = 'x7fe00010';

/**
 * An image ends with its pixel data, and its header before them. The beginning is a header that may be cut or damaged:
 * it holds what comes before.
 */
type Part = 'beginning' | 'header' | 'image' | 'whole';

/**
 * Fails when the bytes are no DICOM file or end too early. So many bytes of the file may come after them (`rest`): then
 * the pixels are there when the file holds them whole, and missing when the bytes don't reach that far.
 */
export async function openDataSet(bytes: Uint8Array, part: Part = 'image', rest = 0): Promise<Head> {
  const set = dicomParser.readPart10Header(bytes.subarray(0, LONGEST_HEAD)) as Head;
  try {
    await readElements(set, bytes, part, rest);
  } catch (error) {
    // Some files are filled up after their pixels.
    const isComplete = part === 'whole' && PIXELS in set.elements;
    if (part !== 'beginning' && !isComplete) throw error;
  }
  return set;
}

/** The library doesn't say that it tells where the file's own head ends. */
type Head = DataSet & {
  position: number;
  /** A header was opened, and says where its pixels end; compressed ones end with a delimiter, wherever that is. */
  pixelsEnd?: number | 'delimited';
};

async function readElements(set: Head, bytes: Uint8Array, part: Part, rest: number): Promise<void> {
  const syntax = text(set, 'x00020010') || IMPLICIT;
  const content = syntax === DEFLATED ? await inflateAfter(bytes, set.position) : bytes;
  const parser = syntax === BIG_ENDIAN ? dicomParser.bigEndianByteArrayParser : dicomParser.littleEndianByteArrayParser;
  const stream = openStream(parser, content, set.position);
  const explicit = namesVrs(content, set.position);
  // The head's elements keep their own byte order.
  set.byteArray = content;
  set.byteArrayParser = parser;
  const end = content.length + rest;
  while (stream.position < content.length) {
    const isHeader = part === 'header' || part === 'beginning';
    if (isHeader && parser.readUint16(content, stream.position) === PIXEL_GROUP) {
      if (syntax !== DEFLATED) set.pixelsEnd = endOfPixels(parser, content, stream.position, explicit);
      break;
    }
    const element = explicit
      ? dicomParser.readDicomElementExplicit(stream, stream.warnings)
      : dicomParser.readDicomElementImplicit(stream);
    if (stream.position > end) throw new Error('The file ends too early');
    // Further parts may follow unseen, and the last of them may be cut.
    if (rest && element.fragments && stream.position !== end - DELIMITER) throw new Error('Not all parts are known');
    // What an interrupted copy leaves behind: nothing but zeros.
    if (element.tag < 'x0003') throw new Error('The header is damaged');
    if (element.vr === 'UN' && !element.items) openUnknown(stream, element);
    set.elements[element.tag] = element;
    if (part === 'image' && [PIXELS, FLOAT_PIXELS, DOUBLE_PIXELS].includes(element.tag)) break;
  }
}

function endOfPixels(parser: ByteArrayParser, bytes: Uint8Array, at: number, explicit: boolean): Head['pixelsEnd'] {
  // An explicit one has its type and two empty bytes before the length.
  const lengthAt = at + (explicit ? 8 : 4);
  if (lengthAt + 4 > bytes.length) return undefined;
  const length = parser.readUint32(bytes, lengthAt);
  return length === OPEN_LENGTH ? 'delimited' : lengthAt + 4 + length;
}

/** By the first element itself: the file's head may be silent or wrong about it. */
export function namesVrs(bytes: Uint8Array, position: number): boolean {
  return /^[A-Z]{2}$/.test(String.fromCharCode(...bytes.subarray(position + 4, position + 6)));
}

/** An archive that didn't know a sequence has stored it without its type, and its items without theirs. */
function openUnknown(stream: ByteStream, element: Element): void {
  const end = stream.position;
  if (element.length < ITEM_HEAD || end > stream.byteArray.length || dicomParser.isPrivateTag(element.tag)) return;
  stream.position = element.dataOffset;
  try {
    if (dicomParser.readTag(stream) !== ITEM) return;
    stream.position = element.dataOffset;
    dicomParser.readSequenceItemsImplicit(stream, element);
  } catch {
    // Bytes that only begin like one.
    element.items = undefined;
  } finally {
    stream.position = end;
  }
}

/** A stream that gives up on files made to fill the memory. */
function openStream(parser: ByteArrayParser, bytes: Uint8Array, position: number): ByteStream {
  const stream = new dicomParser.ByteStream(parser, bytes, position);
  let reads = 0;
  stream.readUint16 = () => {
    if (++reads > MOST_READS) throw new Error('The header is too large');
    stream.position += 2;
    return parser.readUint16(bytes, stream.position - 2);
  };
  const readText = stream.readFixedString;
  stream.readFixedString = (length) => {
    const vr = readText.call(stream, length);
    // Laid out in the same way.
    return UNKNOWN_VRS.includes(vr) ? 'UN' : vr;
  };
  return stream;
}

/** The same bytes with everything after `position` inflated. */
async function inflateAfter(bytes: Uint8Array, position: number): Promise<Uint8Array> {
  const body = new Blob([bytes.subarray(position) as Uint8Array<ArrayBuffer>]).stream();
  const parts: Uint8Array[] = [bytes.subarray(0, position)];
  let length = position;
  for await (const part of body.pipeThrough(
    new DecompressionStream('deflate-raw'),
  ) as unknown as AsyncIterable<Uint8Array>) {
    parts.push(part);
    length += part.length;
    if (length > LARGEST_INFLATED) throw new Error('The file is too large once inflated');
  }
  const whole = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
