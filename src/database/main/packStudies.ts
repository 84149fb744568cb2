import { setImmediate } from 'node:timers/promises';
import { PackedList, packItem } from '../../bridge/wire.ts';
import type { StudyListEntry } from '../../records/studies.ts';

const AT_ONCE = 200;
/** Pages ask for the list after every change, and nearly all of it is as it was. */
const packed = new WeakMap<StudyListEntry, string>();

/** The list in the form in which it goes to a page, made without holding up the main process. */
export async function packStudies(list: StudyListEntry[]): Promise<StudyListEntry[]> {
  const items: string[] = [];
  let made = 0;
  for (const entry of list) {
    let item = packed.get(entry);
    if (!item) {
      item = packItem(entry);
      packed.set(entry, item);
      if (++made % AT_ONCE === 0) await setImmediate();
    }
    items.push(item);
  }
  return new PackedList(items) as unknown as StudyListEntry[];
}
