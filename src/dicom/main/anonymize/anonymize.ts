/**
 * A de-identified copy of a DICOM file. Pixels and whatever else stays are copied byte for byte, so the copy keeps the
 * transfer syntax; dates, sex, age, size, weight and the acquisition's parameters stay, so it still reads fully.
 */
import { createHash, randomBytes } from 'node:crypto';
import { PIXELS } from '../../file/dataSet.ts';
import { BIG_ENDIAN, DEFLATED } from '../../file/syntaxes.ts';
import { isScreenOrDocument } from '../../header/screens.ts';
import { ANON } from '../../patient/patientWords.ts';
import { DELIMITED, fileStart, header, ITEM, PREAMBLE_LENGTH, padded, uidOf } from '../writing/elements.ts';
import { action, type Profile } from './action.ts';
import { ElementReader, findValue, type Node, plainText } from './elementTree.ts';
import { hidesOverlays, withoutEmbedded } from './embeddedOverlays.ts';
import { characterSetOf, Scrubber, type UidMapper } from './scrubber.ts';
import { META_REMOVE, STRICT_DATES } from './tables.ts';

export interface AnonymizeOptions extends Partial<Profile> {
  name?: string;
  id?: string;
  /** The Study Description under the strict profile. */
  study?: string;
  /** Screen captures and documents are written too. */
  screens?: boolean;
}

/** Not a failure: callers count such files apart. */
export class ScreenRefusal extends Error {
  readonly code = 'SCREEN';
  constructor() {
    super('УЗИ, снимок экрана или документ: на нём может быть напечатано имя');
  }
}

const META_START = PREAMBLE_LENGTH + 4;
const META_INSTANCE = 'x00020003';
const SHARED_GROUPS = 'x52009229';
const STRICT_DATE = '20200101';
const ITEM_START = header(ITEM, undefined, DELIMITED);
const ITEM_END = header('xfffee00d', undefined, 0);
const SEQUENCE_END = header('xfffee0dd', undefined, 0);
/** Measured numbers in a value of unknown type. */
const DECIMALS = /^(\s*[-+]?\d*\.\d+(e[-+]?\d+)?\s*(\\|$))+$/i;

/** One mapper for all files of an export keeps them one study. Its salt is never stored, so nobody can map back. */
export function session(): UidMapper {
  const salt = randomBytes(16);
  const known = new Map<string, string>();
  return (uid) => {
    if (!known.has(uid)) known.set(uid, uidOf(createHash('sha256').update(salt).update(uid).digest()));
    return known.get(uid)!;
  };
}

/** The copy in parts, to be written one after another: the last, the pixels, still lies in the source's memory. */
export function anonymize(file: Uint8Array, options: AnonymizeOptions, mapper: UidMapper): Uint8Array[] {
  const { meta, nodes, explicit } = parse(Buffer.from(file.buffer, file.byteOffset, file.length));
  const isScreen = isScreenOrDocument((tag) => plainText(findValue(nodes, tag))) || hidesOverlays(nodes);
  if (!options.screens && isScreen) throw new ScreenRefusal();
  const profile = { keepPrivate: options.keepPrivate ?? true, strict: options.strict ?? false };
  const scrubber = new Scrubber(nodes, mapper);
  const characterSet = characterSetOf(nodes);

  const written = new Map(nodes.map((node) => [node.tag, writeElement(node, 0, profile, scrubber)]));
  const put = (tag: string, vr: string, text: string) =>
    written.set(tag, element(tag, explicit ? vr : undefined, padded(encodeValue(text, characterSet), vr)));
  const cleared = withoutEmbedded(nodes);
  if (cleared) written.set(PIXELS, element(PIXELS, explicit ? 'OW' : undefined, cleared));
  put('x00100010', 'PN', options.name ?? ANON);
  put('x00100020', 'LO', options.id ?? ANON);
  // An Enhanced image is invalid without a device serial number.
  if (findValue(nodes, SHARED_GROUPS)) put('x00181000', 'LO', ANON);
  put('x00120062', 'CS', 'YES');
  put('x00120063', 'LO', `Quillora: ${profile.strict ? 'strict, dates replaced' : 'PS3.15 basic profile, dates kept'}`);
  if (profile.strict)
    for (const { tag, vr } of nodes.filter((node) => written.get(node.tag)!.length)) {
      if (vr === 'DT') written.delete(tag);
      else if (vr === 'DA' || STRICT_DATES.has(tag)) put(tag, 'DA', STRICT_DATE);
      else if (tag === 'x00100040') put(tag, 'CS', '');
      else if (tag === 'x00081030') put(tag, 'LO', options.study ?? '');
    }
  // The source's preamble is left behind: programs keep whatever they like there.
  const parts = [fileStart(Buffer.concat(writeMeta(meta, nodes, scrubber))), ...inTagOrder(written)];
  return [Buffer.concat(parts.slice(0, -1)), parts.at(-1)!];
}

function parse(bytes: Buffer): { meta: Node[]; nodes: Node[]; explicit: boolean } {
  if (bytes.toString('latin1', PREAMBLE_LENGTH, META_START) !== 'DICM') throw new Error('нет заголовка DICOM');
  const reader = new ElementReader(bytes, META_START);
  const meta = parsed(() => reader.meta());
  const syntax = plainText(findValue(meta, 'x00020010'));
  if (syntax === DEFLATED) throw new Error('сжатый формат Deflate не поддерживается');
  if (syntax === BIG_ENDIAN) throw new Error('формат Big Endian не поддерживается');
  return { meta, ...parsed(() => reader.dataSet()) };
}

function parsed<T>(read: () => T): T {
  try {
    return read();
  } catch (error) {
    throw new Error(`файл не разобран: ${(error as Error).message.slice(0, 80)}`);
  }
}

const element = (tag: string, vr: string | undefined, value: Uint8Array) => [header(tag, vr, value.length), value];

const inTagOrder = (written: Map<string, Uint8Array[]>) =>
  [...written.keys()].sort().flatMap((tag) => written.get(tag)!);

function writeMeta(meta: Node[], nodes: Node[], scrubber: Scrubber): Uint8Array[] {
  const instance = plainText(findValue(nodes, 'x00080018')) || plainText(findValue(meta, META_INSTANCE));
  if (!instance) throw new Error('в файле нет UID снимка');
  const kept = meta.filter(({ tag }) => !META_REMOVE.has(tag));
  const written = new Map<string, Uint8Array[]>(kept.map(({ tag, raw }) => [tag, [raw]]));
  written.set(META_INSTANCE, element(META_INSTANCE, 'UI', padded(Buffer.from(scrubber.uid(instance)), 'UI')));
  return inTagOrder(written);
}

function writeElement(node: Node, depth: number, profile: Profile, scrubber: Scrubber): Uint8Array[] {
  const { tag, writtenVr, raw, value } = node;
  switch (action(node, depth, profile)) {
    case 'drop':
      return [];
    case 'keep':
      return [raw];
    case 'empty':
      return [header(tag, writtenVr, 0)];
    case 'uid': {
      const uids = plainText(value).split('\\').map(scrubber.uid).join('\\');
      return element(tag, writtenVr && 'UI', padded(Buffer.from(uids, 'latin1'), 'UI'));
    }
    case 'scrub': {
      const scrubbed = scrubber.scrub(value);
      // Words of two bytes a letter can't be told from others in place.
      if (scrubber.identifiesWide(scrubbed)) return [];
      return scrubbed === value ? [raw] : element(tag, writtenVr, padded(scrubbed, 'LO'));
    }
    case 'inspect':
      return DECIMALS.test(plainText(value)) || !scrubber.identifies(value) ? [raw] : [];
    case 'seq': {
      const items = node.items!.flatMap((item) => {
        scrubber.enter(item);
        return [ITEM_START, ...item.flatMap((one) => writeElement(one, depth + 1, profile, scrubber)), ITEM_END];
      });
      return [header(tag, writtenVr, DELIMITED), ...items, SEQUENCE_END];
    }
  }
}

/** A letter that the file's character set lacks becomes "?", never a byte that reads as another one. */
function encodeValue(text: string, characterSet: string): Buffer {
  if (characterSet.includes('ISO_IR 192')) return Buffer.from(text);
  const isCyrillic = characterSet.includes('ISO_IR 144');
  const byteOf = (code: number) => {
    if (code < 0x80) return code;
    const isLetter = (code >= 0x410 && code <= 0x44f) || code === 0x401 || code === 0x451;
    return isCyrillic && isLetter ? code - 0x360 : 0x3f;
  };
  return Buffer.from([...text].map((character) => byteOf(character.codePointAt(0)!)));
}
