/** The ways in which a radiograph's own file wants it shown, and the grey levels that follow. */
import type { DataSet } from 'dicom-parser';
import type { ImageRecord, XrayDisplayOption, XrayTable, XrayWindow } from '../../base/records/images.ts';
import { dicomText } from '../file/dicomText.ts';
import { binary, bytesOf, decimal, elementOf, items, text, texts } from '../file/fields.ts';

const WINDOW_NAMES = 'x00281055';
/**
 * The limits are compared with the element's stored length, so they count bytes and not letters.
 */
const LONGEST_WINDOW_NAMES = 1024;
const TABLE_NAME = 'x00283003';
const LONGEST_TABLE_NAME = 64;
const DESCRIPTOR = 'x00283002';
const TABLE_DATA = 'x00283006';

type Stored = Pick<ImageRecord, 'slope' | 'intercept' | 'bitsStored'>;

/** Windows first, then tables; what is damaged is left out. */
export function xrayDisplayOptions(ds: DataSet, image: Stored): XrayDisplayOption[] {
  // Ids are given before damaged tables are filtered out, so an id names the place in the sequence
  // and doesn't shift when a neighbour is dropped.
  const tables = items(ds, 'x00283010').map((item, i) => xrayTable(item, i, ds, image));
  return [...xrayWindows(ds), ...tables.filter((table) => table !== undefined)];
}

function xrayWindows(ds: DataSet): XrayWindow[] {
  const fn = text(ds, 'x00281056').toUpperCase() || 'LINEAR';
  // An unknown function drops all windows, as their numbers can't be turned into greys without it.
  if (fn !== 'LINEAR' && fn !== 'LINEAR_EXACT' && fn !== 'SIGMOID') return [];
  const widths = texts(ds, 'x00281051');
  const names = shortText(ds, WINDOW_NAMES, LONGEST_WINDOW_NAMES).split('\\');
  // Centres, widths and names are matched by position, and a centre without a usable width is
  // skipped without renumbering the rest.
  return texts(ds, 'x00281050').flatMap((value, i) => {
    const center = decimal(value);
    const width = decimal(widths[i]);
    // LINEAR divides by width - 1 and has its own case for width 1; the other functions divide by
    // the width itself.
    if (center === undefined || width === undefined || !(fn === 'LINEAR' ? width >= 1 : width > 0)) return [];
    return { id: `xw:${i}` as const, center, width, fn, name: names[i]?.trim() ?? '' };
  });
}

function shortText(ds: DataSet, tag: string, longest: number, around?: DataSet): string {
  // Too long a text gives an empty name, and the option stays usable.
  return (ds.elements[tag]?.length ?? 0) <= longest ? dicomText(ds, tag, around) : '';
}

function xrayTable(item: DataSet, index: number, file: DataSet, image: Stored): XrayTable | undefined {
  const descriptor = elementOf(item, DESCRIPTOR);
  const data = elementOf(item, TABLE_DATA);
  // Three numbers of 16 bits: how many entries, the first value mapped, and the bits of an entry.
  if (descriptor?.length !== 6 || !data) return undefined;
  // A count of 65536 doesn't fit in 16 bits and is written as 0.
  const entries = binary(item, DESCRIPTOR, 'US', 0) || 65536;
  const bits = binary(item, DESCRIPTOR, 'US', 2)!;
  const wide = data.length === entries * 2;
  // Entries of one byte are padded to an even length: 3 entries take 4 bytes.
  const narrow = bits === 8 && data.vr !== 'US' && data.length === entries + (entries % 2);
  if (bits < 8 || bits > 16 || !(wide || narrow)) return undefined;

  // Without a VR the sign of the first value is open, so the range of the pixel values decides:
  // 65436 may mean -100.
  const signed = descriptor.vr === 'SS' || (!descriptor.vr && reachesBelowZero(file, image));
  const first = binary(item, DESCRIPTOR, signed ? 'SS' : 'US', 1)!;
  const bytes = bytesOf(item, data);
  const highest = 2 ** bits - 1;
  const lut = new Uint8Array(entries);
  for (let i = 0; i < entries; i++) {
    const entry = wide ? binary(item, TABLE_DATA, 'US', i)! : bytes[i]!;
    // One entry above the declared bits discards the whole table, since scaling it would overflow
    // a byte.
    if (entry > highest) return undefined;
    lut[i] = Math.round((entry * 255) / highest);
  }
  // Centre and width describe the span of the table as a window: 4096 entries from 0 give 2047.5
  // and 4095.
  return {
    id: `xl:${index}`,
    first,
    lut,
    name: shortText(item, TABLE_NAME, LONGEST_TABLE_NAME, file),
    center: first + (entries - 1) / 2,
    width: Math.max(1, entries - 1),
  };
}

/** Whether stored values can turn into negative ones. */
function reachesBelowZero(file: DataSet, { slope, intercept, bitsStored }: Stored): boolean {
  const bits = bitsStored ?? (binary(file, 'x00280100', 'US') || 16);
  const signed = binary(file, 'x00280103', 'US') === 1;
  const lowest = signed ? -(2 ** (bits - 1)) : 0;
  const highest = lowest + 2 ** bits - 1;
  // Both ends are tried because a negative slope turns the highest stored value into the lowest.
  return Math.min(lowest * slope, highest * slope) + intercept < 0;
}

type Shown = Pick<ImageRecord, 'xrayDisplayOptions'>;

/** The preset "file" is the first option; others are named by their ids. */
export function xrayDisplay({ xrayDisplayOptions = [] }: Shown, preset: string): XrayDisplayOption | undefined {
  return preset === 'file' ? xrayDisplayOptions[0] : xrayDisplayOptions.find(({ id }) => id === preset);
}

/** Turns values after the modality transform into grey levels 0 to 255. */
export function xrayTone(image: Shown, preset: string): ((value: number) => number) | undefined {
  const option = xrayDisplay(image, preset);
  if (!option) return undefined;
  if ('lut' in option) {
    const { lut, first } = option;
    // Values before the table take its first entry, and values after it take its last.
    return (value) => lut[Math.min(lut.length - 1, Math.max(0, Math.trunc(value - first)))]!;
  }
  const { center, width, fn } = option;
  if (fn === 'SIGMOID') return (value) => grey(1 / (1 + Math.exp((-4 * (value - center)) / width)));
  if (fn === 'LINEAR_EXACT') return (value) => grey((value - center) / width + 0.5);
  // The general formula would divide by zero here.
  if (width === 1) return (value) => (value > center - 0.5 ? 255 : 0);
  return (value) => grey((value - (center - 0.5)) / (width - 1) + 0.5);
}

function grey(part: number): number {
  return Math.round(255 * Math.min(1, Math.max(0, part)));
}
