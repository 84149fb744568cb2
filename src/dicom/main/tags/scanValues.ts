/** Looks up the values of a scan wherever the file keeps them. */
import type { DataSet, Element } from 'dicom-parser';
import { decimals } from '../../../kit/wording/numbers.ts';
import { readableValue } from './readableValue.ts';

/** Sequences inside so many others hold nothing about the scan. */
const DEEPEST = 4;

interface Found {
  ds: DataSet;
  element: Element;
  /** Names the character set when `ds` doesn't. */
  around: DataSet;
}

export interface ScanValues {
  /** The value of an element such as "0018,0081"; empty when the file has none. */
  get(tag: string): string;
  /**
   * The value of a private element, which means something only under the name of its owner. Many files don't tell
   * its VR, which the owner has laid down as well.
   */
  owned(tag: string, owner: string, vr?: string): string;
}

export function scanValues(ds: DataSet): ScanValues {
  const found = new Map<string, Found>();
  collect(ds, ds, 0, found);

  const get = (tag: string, usual?: string) => {
    const place = found.get(`x${tag.replace(',', '').toLowerCase()}`);
    if (!place) return '';
    const { vr } = place.element;
    const element = usual && (!vr || vr === 'UN') ? { ...place.element, vr: usual } : place.element;
    const { value, described } = readableValue(place.ds, element, place.around);
    return described ? '' : value.trim();
  };
  return {
    get: (tag) => get(tag),
    owned: (tag, owner, vr) => (get(`${tag.slice(0, 4)},0010`).includes(owner) ? get(tag, vr) : ''),
  };
}

/** The file's own elements count before those in its sequences, which may be about other images. */
function collect(ds: DataSet, around: DataSet, depth: number, found: Map<string, Found>): void {
  const all = Object.values(ds.elements);
  const holder = ds.elements.x00080005 ? ds : around;
  for (const element of all)
    if (!element.items && !found.has(element.tag)) found.set(element.tag, { ds, element, around: holder });
  if (depth === DEEPEST) return;
  for (const { items = [] } of all)
    for (const { dataSet } of items) if (dataSet) collect(dataSet, holder, depth + 1, found);
}

/** The number that a value begins with. */
export function numberOf(value: string): number | undefined {
  const number = Number.parseFloat(value);
  return Number.isNaN(number) ? undefined : number;
}

/** A number as the doctor writes it; other texts stay. */
export function nice(value: string | number, digits = 3): string {
  const number = value === '' ? Number.NaN : Number(value);
  return decimals(number, digits) || String(value);
}
