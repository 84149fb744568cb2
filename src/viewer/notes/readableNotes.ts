/**
 * What a window can show of a study's stored notes. One mark of another form would keep the others from being drawn and
 * new ones from being saved, so it stays out of the window. In the file it stays as it is: a window only sends changes.
 */
import type { Measurement } from '../../base/records/measurements.ts';
import type { KeyImage, NotesFile } from '../../base/records/notes.ts';
import { kindOf } from '../measurements/shapes/tools.ts';

function isMeasurement(one: Measurement | null): boolean {
  if (typeof one?.type !== 'string' || !Number.isFinite(one.slice) || !Array.isArray(one.pts)) return false;
  const points: readonly unknown[] = one.pts;
  return points.length >= (kindOf(one.type).min ?? 0) && points.every(Array.isArray);
}

const isKeyImage = (one: KeyImage | null): boolean =>
  typeof one?.id === 'string' && typeof one.seriesUid === 'string' && typeof one.slab?.mode === 'string';

export function readableNotes(stored: NotesFile): NotesFile {
  const lists = Object.entries(stored.measures).map(([key, list]) => [key, list.filter(isMeasurement)] as const);
  return {
    ...stored,
    keys: stored.keys.filter(isKeyImage),
    measures: Object.fromEntries(lists.filter(([, list]) => list.length > 0)),
  };
}
