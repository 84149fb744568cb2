/** One computed slice as a whole DICOM file, which takes the patient, study and place of its source image. */
import type { DataSet } from 'dicom-parser';
import type { DerivedSeriesRecord, RealWorldMapping, SliceTag } from '../../../base/records/derived.ts';
import { text } from '../../file/fields.ts';
import { copiedElements, describesFrames, rawText } from './copiedElements.ts';
import { decimalText, type Element, encodeSet, ownFileStart, uid } from './elements.ts';

const MR_IMAGE = '1.2.840.10008.5.1.4.1.1.4';
const UTF_8 = 'ISO_IR 192';
const POSITION = 'x00200032';
/**
 * The limit of an LO value, in characters and not bytes.
 */
const LONGEST_DESCRIPTION = 64;
/**
 * Starts a switch of character set within a text, so the bytes after it may stand for other
 * letters though all are below 0x80.
 */
const ESCAPE = 0x1b;

/**
 * The study serves the check in `slice`; `reference` writes only class and instance.
 */
export interface SopReference {
  cls: string;
  inst: string;
  study: string;
}

export interface SliceValues extends Omit<DerivedSeriesRecord, 'slices'> {
  /** The study that the source must belong to. */
  studyUid?: string;
  seriesUid: string;
  instance: number;
  rows: number;
  cols: number;
  /**
   * Counts from 1. 0 is treated like a missing frame.
   */
  sourceFrame?: number;
  sliceTags?: SliceTag[];
  /**
   * Its presence also decides which elements are copied from the source, scan options among them.
   */
  subtraction?: { description?: string; mask: SopReference; maskFrame?: number };
}

export function sopOf(set: DataSet): SopReference {
  return { cls: text(set, 'x00080016'), inst: text(set, 'x00080018'), study: text(set, 'x0020000d') };
}

/** `source` is the header of the source image. */
export function slice(source: DataSet, pixels: Int16Array, values: SliceValues): Buffer {
  // Without a `studyUid`, or with an empty one, nothing is compared.
  if (values.studyUid && sopOf(source).study !== values.studyUid)
    throw new Error('Исходная серия принадлежит другому исследованию');
  // Used twice below, since the file meta elements and the data set must name the same instance.
  const sopInstance = uid();
  const copied = copiedElements(source, values.sourceFrame, Boolean(values.subtraction));
  const given = (values.sliceTags ?? []).map(givenElement);
  // A map without its place would be laid over the wrong anatomy.
  if (describesFrames(source) && !values.sourceFrame && !given.some(([tag]) => tag === POSITION))
    throw new Error('Не указан кадр исходного снимка');
  // The order is a ranking, as the last element of a tag wins. A given position replaces the
  // copied one, but a given x00280010 loses to `rows`, so slice tags can't contradict the pixels.
  const elements: Element[] = [
    ...copied,
    ...given,
    ...description(source, copied, values),
    ...imageElements(values),
    ...subtractionElements(source, values),
    ['x00080018', 'UI', sopInstance],
    ['x7fe00010', 'OW', new Uint8Array(pixels.buffer, pixels.byteOffset, pixels.byteLength)],
  ];
  // A tag may stand only once in a data set. The order of the map doesn't matter, because
  // `encodeSet` sorts by tag.
  const lastOfEachTag = new Map(elements.map((element) => [element[0], element]));
  return Buffer.concat([ownFileStart(MR_IMAGE, sopInstance), encodeSet([...lastOfEachTag.values()])]);
}

/**
 * Brings a tag to the reader's spelling: "(0020,0032)" becomes "x00200032".
 */
function givenElement([tag, vr, value]: SliceTag): Element {
  // An empty part stays empty, where `Number` would make it 0. A part that is no number makes
  // `decimalText` throw.
  const fitted = (part: string) => part && decimalText(Number(part));
  // The 16 characters of a DS hold for each part between backslashes, so each is shortened alone:
  // 0.12345678901234567 becomes 0.12345678901235.
  const written = vr === 'DS' ? value.split('\\').map(fitted).join('\\') : value;
  return [`x${tag.replace(/[^0-9a-f]/gi, '').toLowerCase()}`, vr, written];
}

/** In UTF-8, unless declaring that would change the meaning of the copied texts. */
function description(source: DataSet, copied: Element[], { desc, descLatin }: SliceValues): Element[] {
  // Copied texts are the source's raw bytes, so they can be read only under the character set
  // declared there.
  const declared = Buffer.from(rawText(source, 'x00080005') ?? []).toString('latin1');
  // Only PN, LO and SH among the copied elements depend on the character set. Strings are the
  // defaults from the table, and these are ASCII.
  const isPlain = ([, vr, value]: Element) =>
    !['PN', 'LO', 'SH'].includes(vr) ||
    !(value instanceof Uint8Array) ||
    value.every((byte) => byte < 0x80 && byte !== ESCAPE);
  // A source in ISO_IR 100 whose patient name has the byte 0xE9 keeps ISO_IR 100 and gets
  // `descLatin`. With ASCII names alone it becomes UTF-8 and gets `desc`.
  const isUtf8 = declared.includes(UTF_8) || copied.every(isPlain);
  // Spreading splits by code points, so the cut never leaves half a surrogate pair.
  const cut = (whole: string) => [...whole].slice(0, LONGEST_DESCRIPTION).join('');
  // The bytes are made here because `encodeSet` writes a string as Latin-1, with "?" for whatever
  // lies beyond it.
  const name: Element = ['x0008103e', 'LO', isUtf8 ? Buffer.from(cut(desc)) : cut(descLatin)];
  return isUtf8 || declared ? [['x00080005', 'CS', isUtf8 ? UTF_8 : declared], name] : [name];
}

/**
 * Describes the pixels as the `Int16Array` that `slice` writes: 16 bits, signed, one sample. A
 * stored value times the slope is the real one, so 1200 with a slope of 0.001 means 1.2.
 */
function imageElements(values: SliceValues): Element[] {
  const { kind, ww, padding, rwvm } = values;
  // A slope of 0 would turn every pixel into 0, so it counts as missing.
  const slope = values.slope || 1;
  const elements: Element[] = [
    ['x00080008', 'CS', `DERIVED\\SECONDARY\\${kind}`],
    ['x00080016', 'UI', MR_IMAGE],
    ['x0020000e', 'UI', values.seriesUid],
    ['x00200011', 'IS', values.number],
    ['x00200013', 'IS', values.instance],
    ['x00280002', 'US', 1],
    ['x00280004', 'CS', 'MONOCHROME2'],
    ['x00280010', 'US', values.rows],
    ['x00280011', 'US', values.cols],
    ['x00280100', 'US', 16],
    ['x00280101', 'US', 16],
    ['x00280102', 'US', 15],
    ['x00280103', 'US', 1],
    ['x00281050', 'DS', values.wc],
    ['x00281051', 'DS', ww],
    ['x00281052', 'DS', 0],
    ['x00281053', 'DS', slope],
    ['x00281054', 'LO', values.units ?? ''],
  ];
  if (rwvm) elements.push(['x00409096', 'SQ', [mappingItem(rwvm, slope)]]);
  // The usual function takes a width of 1 for a threshold, and allows none below.
  if (ww < 1 || (kind === 'EADC' && ww === 1)) elements.push(['x00281056', 'CS', 'LINEAR_EXACT']);
  // The field is a signed 16-bit number. Any other padding is left out, since writing 40000 would
  // throw and lose the whole slice; 0 is written.
  if (padding !== undefined && Number.isInteger(padding) && padding >= -32768 && padding <= 32767)
    elements.push(['x00280120', 'SS', padding]);
  return elements;
}

/**
 * Repeats the rescaling with its unit as a code. The slope is a double here, so it keeps digits
 * that the DS of x00281053 may have to drop. `first` and `last` are stored values and must fit 16
 * signed bits.
 */
function mappingItem({ code, meaning, label, first, last }: RealWorldMapping, slope: number): Element[] {
  return [
    ['x00283003', 'LO', label],
    ['x004008ea', 'SQ', [[...codeItem(code, meaning, 'UCUM'), ['x00080103', 'SH', '1.4']]]],
    ['x00409210', 'SH', label],
    ['x00409211', 'SS', last],
    ['x00409216', 'SS', first],
    ['x00409224', 'FD', 0],
    ['x00409225', 'FD', slope],
  ];
}

function codeItem(code: string, meaning: string, scheme = 'DCM'): Element[] {
  return [
    ['x00080100', 'SH', code],
    ['x00080102', 'SH', scheme],
    ['x00080104', 'LO', meaning],
  ];
}

/**
 * Names both images that went into the subtraction. The purpose code, not the position in the
 * list, tells source from mask.
 */
function subtractionElements(source: DataSet, { subtraction, sourceFrame, phase, phases }: SliceValues): Element[] {
  if (!subtraction) return [];
  const references = [
    reference(sopOf(source), sourceFrame, codeItem('121322', 'Source image for image processing operation')),
    reference(subtraction.mask, subtraction.maskFrame, codeItem('121321', 'Mask image for image processing operation')),
  ];
  const elements: Element[] = [
    ['x00082111', 'ST', subtraction.description ?? ''],
    ['x00082112', 'SQ', references],
    ['x00089215', 'SQ', [codeItem('113062', 'Pixel by pixel subtraction')]],
  ];
  // The phase goes with the number of phases: without `phases` neither is written, and an unknown
  // `phase` is left empty.
  if (phases !== undefined) elements.push(['x00200100', 'IS', phase ?? ''], ['x00200105', 'IS', phases]);
  return elements;
}

/**
 * The frame is added only when it is a whole number from 1 up; otherwise the reference means the
 * whole instance.
 */
function reference({ cls, inst }: SopReference, frame: number | undefined, purpose: Element[]): Element[] {
  const item: Element[] = [
    ['x00081150', 'UI', cls],
    ['x00081155', 'UI', inst],
    ['x0028135a', 'CS', 'YES'],
    ['x0040a170', 'SQ', [purpose]],
  ];
  if (frame !== undefined && Number.isInteger(frame) && frame > 0) item.push(['x00081160', 'IS', frame]);
  return item;
}
