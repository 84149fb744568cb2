/** Named sets of filters, in the storage that all windows share. */
import { isAlbum } from '../filters/albums.ts';
import { DETAILS, isWhen, type ListFilters } from '../filters/filters.ts';

export interface SavedSearch {
  id: string;
  name: string;
  album: string;
  filters: ListFilters;
}

const KEY = 'osr_db_saved_searches_v1';

const isText = (value: unknown): value is string => typeof value === 'string';
const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

function areFilters(value: unknown): value is ListFilters {
  if (!isRecord(value)) return false;
  const { query, when, mods, sex } = value;
  // A missing field is undefined and fails the check. A name added to `DETAILS` therefore makes
  // searches stored without it invalid, and one invalid search makes `readSavedSearches` refuse
  // the whole list.
  const typed = [query, ...DETAILS.map((name) => value[name])];
  // An empty list of codes passes, an empty code in it doesn't.
  const hasMods = Array.isArray(mods) && mods.every((mod) => isText(mod) && mod);
  return typed.every(isText) && isWhen(when) && hasMods && ['', 'M', 'F'].includes(sex as string);
}

function isSavedSearch(value: unknown): value is SavedSearch {
  if (!isRecord(value)) return false;
  const { id, name, album, filters } = value;
  return isText(id) && id !== '' && isText(name) && name.trim() !== '' && isAlbum(album) && areFilters(filters);
}

/** Fails when the stored list can't be read, so that nobody overwrites it with a shorter one. */
export function readSavedSearches(): SavedSearch[] {
  // A key that was never written counts as an empty list; text that isn't JSON throws here.
  const list: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]');
  if (!Array.isArray(list) || !list.every(isSavedSearch)) throw new Error('The saved searches are damaged');
  // Renaming, deleting and finding a button all go by id, so an id must belong to one search.
  if (new Set(list.map(({ id }) => id)).size < list.length) throw new Error('Two saved searches have one id');
  return list;
}

/**
 * `setItem` throws when the storage is full, and the dialog reports that as a failed change.
 */
export const storeSavedSearches = (list: SavedSearch[]): void => localStorage.setItem(KEY, JSON.stringify(list));
