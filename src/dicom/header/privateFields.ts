/** What the makers of scanners keep in elements of their own. */
import type { DataSet } from 'dicom-parser';
import type { FlowTags } from '../../base/records/images.ts';
import { dicomText } from '../file/dicomText.ts';
import { binary, decimal, elementOf, integer, numAny, text } from '../file/fields.ts';

const CREATOR = /^x...[13579bdf]00[1-9a-f].$/;

interface Block {
  group: string;
  creator: string;
  /** Of its elements' tags, such as "x001910". */
  begin: string;
}

const blocks = new WeakMap<DataSet, Block[]>();

function blocksOf(ds: DataSet): Block[] {
  const known = blocks.get(ds);
  if (known) return known;
  const found = Object.keys(ds.elements)
    .filter((tag) => CREATOR.test(tag))
    .map((tag) => ({
      group: tag.slice(1, 5),
      creator: text(ds, tag).toUpperCase(),
      begin: tag.replace(/00(..)$/, '$1'),
    }));
  blocks.set(ds, found);
  return found;
}

type Creator = readonly [group: string, name: string];
const GE_ACQUISITION: Creator = ['0019', 'GEMS_ACQU_01'];
const GE_PARAMETERS: Creator = ['0043', 'GEMS_PARM_01'];
const SIEMENS_IMAGE: Creator = ['0019', 'SIEMENS MR HEADER'];
const SIEMENS_TEXTS: Creator = ['0051', 'SIEMENS MR HEADER'];
const PHILIPS_IMAGE: Creator = ['2001', 'PHILIPS IMAGING DD 001'];
const PHILIPS_MR: Creator = ['2005', 'PHILIPS MR IMAGING DD 001'];

/**
 * The tag of a maker's element in this file; one that isn't there when the file lacks it. Another maker may keep
 * anything under the same number, so only the creator's name tells what it is.
 */
function ownTag(ds: DataSet, [group, name]: Creator, element: string): string {
  const own = blocksOf(ds).filter((block) => block.group === group && block.creator === name);
  return own.map(({ begin }) => begin + element).find((tag) => ds.elements[tag]) ?? '';
}

/** The maker's name as a word: "GE" or "GE MEDICAL SYSTEMS", not "GERMAN". */
export function isGe(manufacturer: string): boolean {
  return /^GE(?![A-Z0-9])/i.test(manufacturer);
}

export function gePulseSequenceName(ds: DataSet): string {
  return dicomText(ds, ownTag(ds, GE_ACQUISITION, '9c')) || dicomText(ds, ownTag(ds, GE_ACQUISITION, '9e'));
}

/** 0 is the magnitude image. */
export function geMrComponent(ds: DataSet): number | undefined {
  const tag = ownTag(ds, GE_PARAMETERS, '2f');
  return ds.elements[tag]?.length === 2 ? binary(ds, tag, 'SS') : undefined;
}

function float(ds: DataSet, tag: string): number | undefined {
  return ds.elements[tag]?.length === 4 ? binary(ds, tag, 'FL') : undefined;
}

/** The names of UIH's creators are not known, so its own files tell that the group is the maker's. */
function uihBValue(ds: DataSet): number | undefined {
  const block =
    /^(UIH|United Imaging)/i.test(text(ds, 'x00080070')) && blocksOf(ds).find(({ group }) => group === '0065');
  return block ? numAny(ds, `${block.begin}09`, 'FD') : undefined;
}

/** Siemens also names the sequence by it, such as "*ep_b1000#3", which outlives the removal of private elements. */
function namedBValue(ds: DataSet): number | undefined {
  if (/\\(ADC|FA)(\\|$)/.test(text(ds, 'x00080008'))) return undefined;
  const [, value] = /^\*?[a-z][a-z\d]*_b(\d+)(t|#\d+)?$/i.exec(text(ds, 'x00180024')) ?? [];
  return value === undefined ? undefined : Number(value);
}

export function bValueOf(ds: DataSet): number | undefined {
  const standard = numAny(ds, 'x00189087', 'FD');
  if (standard !== undefined) return standard;
  // GE adds 10⁹ as a flag.
  const ge = integer(ds, ownTag(ds, GE_PARAMETERS, '39'));
  if (ge !== undefined) return ge % 100_000;
  return (
    integer(ds, ownTag(ds, SIEMENS_IMAGE, '0c')) ??
    float(ds, ownTag(ds, PHILIPS_IMAGE, '03')) ??
    uihBValue(ds) ??
    namedBValue(ds)
  );
}

export const philipsScaleSlope = (ds: DataSet): number | undefined => float(ds, ownTag(ds, PHILIPS_MR, '0e'));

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
  const gains = ['8a', '8b', 'f9'].map((element) => privateNumber(ds, ownTag(ds, GE_ACQUISITION, element)));
  return gains.some(Boolean) ? gains.join('/') : '';
}

export function flowTags(ds: DataSet): FlowTags | undefined {
  const philips = ownTag(ds, PHILIPS_IMAGE, '1a');
  const axes = [0, 1, 2].map((i) => binary(ds, philips, 'FL', i));
  const fastest = axes.includes(undefined) ? 0 : Math.max(...axes.map((axis) => Math.abs(axis!)));
  const flow: FlowTags = {
    geVenc: decimal(privateNumber(ds, ownTag(ds, GE_ACQUISITION, 'cc'))),
    geScale: decimal(privateNumber(ds, ownTag(ds, GE_ACQUISITION, 'e2'))),
    geKind: decimal(privateNumber(ds, ownTag(ds, GE_PARAMETERS, '30'))),
    siemens: text(ds, ownTag(ds, SIEMENS_TEXTS, '14')) || undefined,
    philipsVenc: fastest > 0 ? fastest : undefined,
  };
  return Object.values(flow).some((value) => value !== undefined) ? flow : undefined;
}
