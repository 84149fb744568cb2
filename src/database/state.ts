/** What the study list shows and remembers, in one record. Whoever changes it calls `drawList`. */
import { loadPref, savePref } from '../kit/preferences/preferences.ts';
import type { ListedStudy } from './list/listedStudy.ts';
import { SORT_KEYS, type Sort, type SortKey } from './list/order.ts';

const storedKey = loadPref('osr_db_sort_key', 'date') as SortKey;

export const state = {
  /** The studies of the index, as the last answer gave them. */
  all: [] as ListedStudy[],
  /** What the table shows, from top to bottom. */
  rows: [] as ListedStudy[],
  /** The studies of each patient by the patient's key, in the order of the list. */
  groups: new Map<string, ListedStudy[]>(),
  selected: null as ListedStudy | null,
  /** Moves on with every other selection; whoever waits for something compares it before acting. */
  selectionVersion: 0,
  /** UIDs of several studies that were picked together. */
  picked: new Set<string>(),
  /** Keys of the patients whose studies are all shown. */
  unfolded: new Set<string>(),
  /** UIDs of the studies that viewers show. */
  openUids: new Set<string>(),
  sort: {
    key: SORT_KEYS.includes(storedKey) ? storedKey : 'date',
    dir: loadPref('osr_db_sort_dir', '-1') === '1' ? 1 : -1,
  } as Sort,
  /** Number of the last request for the list; a deletion counts as one. */
  listRequest: 0,
};

export function keepSort(): void {
  savePref('osr_db_sort_key', state.sort.key);
  savePref('osr_db_sort_dir', String(state.sort.dir));
}
