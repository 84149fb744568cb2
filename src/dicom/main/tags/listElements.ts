import type { DataSet, Element } from 'dicom-parser';
import type { TagEntry } from '../../../base/records/headers.ts';
import { openDataSet } from '../../file/dataSet.ts';
import { keywordOf, tagText, vrOf } from './dictionary.ts';
import { NAMES } from './names.ts';
import { readableValue } from './readableValue.ts';

/** Sequences inside so many others are not opened any more. */
const DEEPEST = 6;

/** Every element of a file, in the order of the tags. */
export async function listElements(bytes: Uint8Array): Promise<TagEntry[]> {
  return entries(await openDataSet(bytes, 'whole'));
}

function entries(ds: DataSet, around = ds, depth = 0): TagEntry[] {
  // Where nothing else is said, texts are written as in the data set around.
  const holder = ds.elements.x00080005 ? ds : around;
  return Object.values(ds.elements)
    .sort((a, b) => (a.tag < b.tag ? -1 : 1))
    .map((element) => {
      const tag = tagText(element);
      const entry = { tag, name: nameOf(element), ru: NAMES[tag] ?? '', vr: vrOf(ds, element), len: element.length };
      // Without VRs, an empty value before the next item looks like a sequence.
      const isValue = !element.items || (!element.length && entry.vr !== 'SQ');
      if (isValue || depth >= DEEPEST) return { ...entry, ...readableValue(ds, element, holder) };
      const items = element.items!.map(({ dataSet }) => (dataSet ? entries(dataSet, holder, depth + 1) : []));
      return { ...entry, items };
    });
}

/** Makers of scanners use the odd groups for themselves. */
function nameOf(element: Element): string {
  const isPrivate = Number.parseInt(element.tag.slice(1, 5), 16) % 2 === 1;
  return keywordOf(element) || (isPrivate ? 'частный тег' : '');
}
