/** What the study list shows and remembers, in one record. Whoever changes it calls `drawList`. */
import { loadPref, savePref } from '../kit/preferences/preferences.ts';
import { isWhen, type ListFilters, noFilters } from './filters/filters.ts';
import { isSortKey } from './list/columns.ts';
import type { ListedStudy } from './list/listedStudy.ts';
import type { Sort } from './list/order.ts';
import type { SavedSearch } from './savedSearches/savedSearches.ts';
import type { PatientKey } from './search/patientSearch.ts';
import type { Found } from './search/smartSearch.ts';

/** What the list was like before it showed one patient's studies. */
export interface PatientView {
  patient: PatientKey;
  album: string;
  activeSearchId: string | null;
  filters: ListFilters;
  sort: Sort;
  studyUid: string;
  scroll: { left: number; top: number };
}

const storedKey = loadPref('osr_db_sort_key', 'date');
const storedWhen = loadPref('osr_db_when', 'all');

export const state = {
  /** The studies of the index, as the last answer gave them. */
  all: [] as ListedStudy[],
  /** Those that pass the filters, in order, after those that are arriving. */
  matching: [] as ListedStudy[],
  /** How the search line's text was found. */
  found: 'exact' as Found,
  /** What the table shows, from top to bottom. */
  rows: [] as ListedStudy[],
  /** The studies of each patient by the patient's key, in the order of the list; empty when they are not folded. */
  groups: new Map<string, ListedStudy[]>(),

  selected: null as ListedStudy | null,
  /** Moves on with every other selection; whoever waits for something compares it before acting. */
  selectionVersion: 0,
  /** UIDs of several studies that were picked together. */
  picked: new Set<string>(),
  /** UIDs of the studies copied last, which are listed whatever the filters of that moment say. */
  copied: { uids: [] as readonly string[], under: '' },
  /** Keys of the patients whose studies are all shown. */
  unfolded: new Set<string>(),
  /** UIDs of the studies that viewers show. */
  openUids: new Set<string>(),

  sort: {
    key: isSortKey(storedKey) ? storedKey : 'date',
    dir: loadPref('osr_db_sort_dir', '-1') === '1' ? 1 : -1,
  } as Sort,
  /** The chosen album; a saved search has its own. */
  album: loadPref('osr_album', 'all'),
  filters: {
    ...noFilters(),
    when: isWhen(storedWhen) ? storedWhen : 'all',
    mods: loadPref('osr_db_mods', '').split(',').filter(Boolean),
  } as ListFilters,

  savedSearches: [] as SavedSearch[],
  activeSearchId: null as string | null,
  /** The doctor's own filters while saved searches take their place. */
  workingFilters: null as ListFilters | null,
  patientView: null as PatientView | null,

  /** How often studies were removed. */
  removals: 0,
};

/** An order for one patient's studies lasts as long as they are shown. */
export function keepSort(): void {
  if (state.patientView) return;
  savePref('osr_db_sort_key', state.sort.key);
  savePref('osr_db_sort_dir', String(state.sort.dir));
}

export const activeSearch = (): SavedSearch | undefined =>
  state.savedSearches.find(({ id }) => id === state.activeSearchId);
