/** What the makers of scanners keep in elements of their own. */
import type { DataSet } from 'dicom-parser';
import type { FlowTags } from '../../base/records/images.ts';
import { dicomText } from '../file/dicomText.ts';
import { binary, decimal, elementOf, integer, numAny, text } from '../file/fields.ts';

const BLOCKS = Array.from({ length: 0xf0 }, (_, i) => (i + 0x10).toString(16));
/** The creators' elements, ready to be looked up in every file. */
const CREATORS = { '0019': creatorTags('0019'), '0043': creatorTags('0043') };

function creatorTags(group: string): string[] {
  return BLOCKS.map((block) => `x${group}00${block}`);
}

/** The places where a maker's block of elements begins, such as "x001910". */
function* privateBlocks(ds: DataSet, group: keyof typeof CREATORS, creator: string): Generator<string> {
  for (const [i, tag] of CREATORS[group].entries())
    if (ds.elements[tag] && text(ds, tag) === creator) yield `x${group}${BLOCKS[i]}`;
}

/** The maker's name as a word: "GE" or "GE MEDICAL SYSTEMS", not "GERMAN". */
export function isGe(manufacturer: string): boolean {
  return /^GE(?![A-Z0-9])/i.test(manufacturer);
}

export function gePulseSequenceName(ds: DataSet): string {
  for (const block of privateBlocks(ds, '0019', 'GEMS_ACQU_01'))
    return dicomText(ds, `${block}9c`) || dicomText(ds, `${block}9e`);
  return '';
}

/** 0 is the magnitude image. */
export function geMrComponent(ds: DataSet): number | undefined {
  for (const block of privateBlocks(ds, '0043', 'GEMS_PARM_01'))
    if (ds.elements[`${block}2f`]?.length === 2) return binary(ds, `${block}2f`, 'SS');
  return undefined;
}

export function bValueOf(ds: DataSet): number | undefined {
  const standard = numAny(ds, 'x00189087', 'FD');
  if (standard !== undefined) return standard;
  // GE adds 10⁹ as a flag.
  const ge = integer(ds, 'x00431039');
  if (ge !== undefined) return ge % 100_000;
  const siemens = integer(ds, 'x0019100c');
  if (siemens !== undefined) return siemens;
  return ds.elements.x20011003?.length === 4 ? binary(ds, 'x20011003', 'FL') : undefined;
}

/** A number as text, whichever way it is stored. */
function privateNumber(ds: DataSet, tag: string): string {
  const element = elementOf(ds, tag);
  if (!element) return '';
  const value = text(ds, tag);
  if (/^(SS|US|SL|UL|FL|FD)$/.test(element.vr ?? '')) return String(numAny(ds, tag, 'DS') ?? '');
  // Texts are filled up with blanks: a 50 stored as a word is no "2" with an end.
  const isWord = element.length === 2 && ds.byteArray[element.dataOffset + 1] === 0;
  if (/^[\d+\-.eE]+$/.test(value) && !isWord) return value;
  if (element.length === 2) return String(binary(ds, tag, 'SS'));
  return element.length === 4 ? String(binary(ds, tag, 'FL')) : '';
}

export function gainOf(ds: DataSet): string {
  const gains = ['x0019108a', 'x0019108b', 'x001910f9'].map((tag) => privateNumber(ds, tag));
  return gains.some(Boolean) ? gains.join('/') : '';
}

export function flowTags(ds: DataSet): FlowTags | undefined {
  const philips = ds.elements.x2001101a;
  const axes = philips && philips.length >= 12 ? [0, 1, 2].map((i) => binary(ds, 'x2001101a', 'FL', i) ?? 0) : [];
  const fastest = Math.max(0, ...axes.map(Math.abs));
  const flow: FlowTags = {
    geVenc: decimal(privateNumber(ds, 'x001910cc')),
    geScale: decimal(privateNumber(ds, 'x001910e2')),
    geKind: decimal(privateNumber(ds, 'x00431030')),
    siemens: text(ds, 'x00511014') || undefined,
    philipsVenc: fastest > 0 ? fastest : undefined,
  };
  return Object.values(flow).some((value) => value !== undefined) ? flow : undefined;
}
