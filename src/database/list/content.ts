/** Works out what the list shows: which studies pass, in what order, folded by patient. */

import { memoizeLast } from '../../base/memoizeLast.ts';
import { liveStudies } from '../arriving/transfers.ts';
import { ALBUMS, type Album, albumOf, dayBegins, minuteNow, studiesOf } from '../filters/albums.ts';
import { frequentModalities, type ListFilters, testsOf } from '../filters/filters.ts';
import { drawList } from '../redraw.ts';
import { matches, type PatientKey } from '../search/patientSearch.ts';
import { type Found, search } from '../search/smartSearch.ts';
import { activeSearch, state } from '../state.ts';
import { arrange } from './arrange.ts';
import type { ListedStudy } from './listedStudy.ts';
import { inOrder } from './order.ts';

const allInOrder = memoizeLast(inOrder);
export const modalitiesOfAll = memoizeLast(frequentModalities);

/** Albums and dates depend on the clock: what was found counts for this long. */
const momentOf = (album: Album) => (album.byOpened ? minuteNow() : dayBegins(0));

/**
 * A study must pass all tests at once. The buttons are worked out from the whole database and not
 * from `list`, so OTHER means the same modalities whatever is being narrowed. The first album
 * stands for everything and isn't filtered.
 */
function passing(list: ListedStudy[], filters: ListFilters, album: Album): ListedStudy[] {
  const tests = testsOf(filters, modalitiesOfAll(state.all).shown);
  const inAlbum = album === ALBUMS[0] ? list : studiesOf(album, list);
  return tests.length ? inAlbum.filter((study) => tests.every((test) => test(study))) : inAlbum;
}

/** Typing in the search line changes nothing of the other filters. */
const passingOthers = memoizeLast((list: ListedStudy[], filters: string, album: Album, _moment: number) =>
  passing(list, JSON.parse(filters), album),
);

/**
 * One remembered count for each saved search: with a single one for all, counting several in turn
 * would push each result out by the next.
 */
const countsOfSearches = new Map<string, (...args: [ListedStudy[], ListFilters, Album, number]) => number>();

/** How many studies a saved search finds now. */
export function countFound(id: string, filters: ListFilters, albumId: string): number {
  const album = albumOf(albumId);
  let count = countsOfSearches.get(id);
  if (!count) {
    count = memoizeLast((all, filters, album) => search(filters.query, passing(all, filters, album)).list.length);
    countsOfSearches.set(id, count);
  }
  // The moment isn't used in the counting; it is passed so that a count gets out of date when the
  // clock moves on.
  return count(state.all, filters, album, momentOf(album));
}

/**
 * A saved search that is active brings its own album, which goes before the chosen one.
 */
export const albumInForce = (): Album => albumOf(activeSearch()?.album ?? state.album);

const studiesOfPatient = memoizeLast((list: ListedStudy[], patient: PatientKey) =>
  list.filter((study) => matches(patient, study)),
);

function findStudies(): { list: ListedStudy[]; how: Found } {
  const { all, sort, filters, patientView } = state;
  const album = albumInForce();
  // In an album by opening, "newest first" means opened last; any other sorting there works as
  // usual.
  const byOpened = !!album.byOpened && sort.key === 'date' && sort.dir < 0;
  const ordered = allInOrder(all, sort, byOpened);
  // The patient view passes over the filters, the album and the search line.
  if (patientView) return { list: studiesOfPatient(ordered, patientView.patient), how: 'exact' };
  // The query is split off so that typing repeats only the search. The rest goes as a string
  // because `others` is a new object at each call and would never equal the one before.
  const { query, ...others } = filters;
  return search(query, passingOthers(ordered, JSON.stringify(others), album, momentOf(album)));
}

/**
 * Serves as a mark of the filters in force: findContent heeds the copied studies only while it is
 * unchanged.
 */
const filtersNow = () => JSON.stringify([state.filters, albumInForce().id, state.activeSearchId]);

/** Lists these studies until the doctor changes the filters. */
export function showCopied(uids: readonly string[]): void {
  state.copied = { uids, under: filtersNow() };
  drawList();
}

/** How many studies would be listed with other filters. */
export const countWith = (filters: ListFilters, album: Album): number =>
  search(filters.query, passing(state.all, filters, album)).list.length;

export function findContent(): void {
  const { all, sort, patientView, unfolded, copied } = state;
  const { list, how } = findStudies();
  state.found = how;
  const live = patientView || activeSearch() ? [] : liveStudies(all);
  const hidden = new Set(copied.under === filtersNow() ? copied.uids : []);
  // Leaves the copied studies that the filters keep out, so none is listed twice: with 1 and 2
  // copied and 2 found, only 1 is put above.
  if (hidden.size) for (const { studyUid } of list) hidden.delete(studyUid);
  const above = inOrder(hidden.size ? [...live, ...all.filter(({ studyUid }) => hidden.has(studyUid))] : live, sort);
  state.matching = above.length ? [...above, ...list] : list;
  // One patient's studies are shown unfolded; with no groups, no row gets a fold button.
  if (patientView) Object.assign(state, { rows: list, groups: new Map() });
  else Object.assign(state, arrange(state.matching, unfolded));
}
