/** What a window did to a study's notes since it last read or saved them. */
import type { MeasurementKey } from '../../base/records/measurements.ts';
import type { KeyImage, NotesUpdate } from '../../base/records/notes.ts';

/** A study's notes at one moment. Lists of key images are replaced, never changed in place. */
export interface NotesState {
  note: string;
  keys: readonly KeyImage[];
  /** Each list that is not empty, as it is saved. */
  measures: ReadonlyMap<MeasurementKey, string>;
}

export const NO_NOTES: NotesState = { note: '', keys: [], measures: new Map() };

/** Without working caches, whose names begin with "_", so that equal marks of two windows have equal texts. */
export const savedText = (value: unknown): string =>
  JSON.stringify(value, (name, item) => (name.startsWith('_') ? undefined : item));

const nameOf = ({ id, added }: KeyImage) => `${id} ${added}`;

function without(keys: readonly KeyImage[], others: readonly KeyImage[]): KeyImage[] {
  const names = new Set(others.map(nameOf));
  return keys.filter((key) => !names.has(nameOf(key)));
}

/** Null when nothing changed. */
export function changesSince(read: NotesState, now: NotesState): NotesUpdate | null {
  const update: NotesUpdate & { was: object } = {
    version: 1,
    partial: true,
    measures: {},
    was: {},
    updated: Date.now(),
  };
  for (const key of new Set([...read.measures.keys(), ...now.measures.keys()])) {
    const [before, after] = [read.measures.get(key) ?? '[]', now.measures.get(key) ?? '[]'];
    if (before === after) continue;
    update.measures[key] = JSON.parse(after);
    update.was[key] = JSON.parse(before);
  }
  if (now.note !== read.note) Object.assign(update, { note: now.note, noteWas: read.note });
  if (now.keys !== read.keys) {
    // Their pictures are large, so those that stay are not sent.
    const [keys, keysWas] = [without(now.keys, read.keys), without(read.keys, now.keys)];
    if (keys.length || keysWas.length) Object.assign(update, { keys, keysWas });
  }
  return update.keys || update.note !== undefined || Object.keys(update.measures).length ? update : null;
}
