/** Several windows work on one study: each sends what it changed, and this lays it over what the others saved. */

import type { NotesFile, NotesSummary } from '../../base/records/notes.ts';
import { mergeText } from './mergeText.ts';

/** Notes and updates of any origin. */
export type Untested = Partial<Record<string, unknown>>;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const listsOf = (value: unknown): [string, unknown[]][] =>
  typeof value === 'object' && value !== null ? Object.entries(value).map(([key, list]) => [key, listOf(list)]) : [];
const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/**
 * Items are the same when their JSON texts are. What the sender added or removed since it read (`was`) is added to
 * or removed from the present list; an item that both changed stays in both forms.
 */
export function mergeList(current: unknown, was: unknown, now: unknown): unknown[] {
  const [present, read, sent] = [current, was, now].map((list) => listOf(list).map((item) => JSON.stringify(item)));
  if (present!.length === read!.length && present!.every((text, i) => text === read![i])) return listOf(now);
  const known = new Set(read);
  const staying = new Set(sent);
  const kept = present!.filter((text) => !known.has(text) || staying.has(text));
  const added = new Set(sent!.filter((text) => !known.has(text)));
  for (const text of kept) added.delete(text);
  return [...kept, ...added].map((text) => JSON.parse(text));
}

/** The notes after an update. Lists that it doesn't name stay; a list that becomes empty goes. */
export function mergeNotes(current: Untested, update: Untested): NotesFile {
  const measures = new Map(listsOf(current.measures));
  const was = new Map(listsOf(update.was));
  for (const [key, list] of listsOf(update.measures)) {
    const merged = mergeList(measures.get(key), was.get(key), list);
    if (merged.length) measures.set(key, merged);
    else measures.delete(key);
  }
  const note = textOf(current.note);
  const noteWas = typeof update.noteWas === 'string' ? update.noteWas : note;
  return {
    version: 1,
    note: typeof update.note === 'string' ? mergeText(note, noteWas, update.note) : note,
    keys: (Array.isArray(update.keys)
      ? mergeList(current.keys, update.keysWas, update.keys)
      : listOf(current.keys)) as NotesFile['keys'],
    measures: Object.fromEntries(measures) as NotesFile['measures'],
    updated: Number(update.updated) || Date.now(),
  };
}

/** Marks point at slices, so images that come later could shift them. */
export function hasMarks({ keys, measures }: Untested): boolean {
  return listOf(keys).length > 0 || listsOf(measures).some(([, list]) => list.length > 0);
}

export function isEmpty({ note, keys, measures }: NotesFile): boolean {
  return !note.trim() && keys.length === 0 && Object.keys(measures).length === 0;
}

export function summaryOf({ note, keys, measures }: NotesFile): NotesSummary {
  const counts = Object.values(measures).map((list) => list.length);
  return {
    note: note.trim().slice(0, 200),
    keys: keys.length,
    measures: counts.reduce((sum, count) => sum + count, 0),
  };
}
