/** The notes of the open studies. Their measurements live in `app.measures` alone. */

import { UNKNOWN_UID } from '../../base/records/images.ts';
import type { Measurement, MeasurementKey } from '../../base/records/measurements.ts';
import type { KeyImage, NotesFile } from '../../base/records/notes.ts';
import { seriesOfMeasureKey } from '../../dicom/recognising/savedSeries.ts';
import { app } from '../display/app.ts';
import { savedMeasure } from '../measurements/lists/earlierLists.ts';
import { placeMeasures } from '../measurements/lists/heldImages.ts';
import { changesSince, NO_NOTES, type NotesState, savedText } from './changes.ts';
import { mergeNotes } from './mergeNotes.ts';
import { placeKeys } from './placeKeys.ts';
import { readableNotes } from './readableNotes.ts';

export interface StudyNotes {
  readonly uid: string;
  note: string;
  keys: readonly KeyImage[];
  /** As this window last read or saved them. */
  stored: NotesState;
}

const all = new Map<string, StudyNotes>();

/** Files without a study UID tell nobody which study is meant: notes would come to another patient. */
export const canKeepNotes = (studyUid: string): boolean => studyUid !== UNKNOWN_UID;

export function notesFor(uid: string): StudyNotes {
  const notes = all.get(uid) ?? { uid, note: '', keys: [], stored: NO_NOTES };
  if (canKeepNotes(uid)) all.set(uid, notes);
  return notes;
}

/** Until then nobody knows which marks a study has. */
export const hasReadNotes = (uid: string): boolean => !canKeepNotes(uid) || notesFor(uid).stored !== NO_NOTES;

export const keysOf = (studyUid: string): readonly KeyImage[] => all.get(studyUid)?.keys ?? [];
export const noteOf = (studyUid: string): string => all.get(studyUid)?.note ?? '';

const isOpenStudy = (studyUid: string) => app.studies.some(({ uid }) => uid === studyUid);

/** The notes that a change would go to; not those of a study that was closed, even if it was opened again. */
export const isCurrent = (notes: StudyNotes): boolean => all.get(notes.uid) === notes && isOpenStudy(notes.uid);

/** Also those whose only change may be a measurement. */
export const openNotes = (): StudyNotes[] =>
  [...new Set(app.studies.map(({ uid }) => uid))].filter(canKeepNotes).map(notesFor);

/** Lists of series that are not loaded here stay as they were read. */
function isOwn({ uid, stored }: StudyNotes, key: MeasurementKey): boolean {
  const study = app.studies.find((one) => seriesOfMeasureKey(one, key));
  return study ? study.uid === uid : stored.measures.has(key);
}

export function stateOf(notes: StudyNotes): NotesState {
  const lists = [...app.measures].filter(([key, list]) => list.length && isOwn(notes, key));
  const { note, keys } = notes;
  return { note, keys, measures: new Map(lists.map(([key, list]) => [key, savedText(list)])) };
}

const stepsOf = ({ pts }: Measurement) => pts.slice(1).map(([x, y], i) => [x - pts[i]![0], y - pts[i]![1]]);
const isNear = (one: number[], other?: number[]) => one.every((value, i) => Math.abs(value - other![i]!) < 0.01);

/** Whether another window may have made one mark of the other: it dragged a point of it, or all of it. */
function isDragged(one: Measurement, other: Measurement): boolean {
  if (one.type !== other.type || one.slice !== other.slice || one.pts.length !== other.pts.length) return false;
  const steps = stepsOf(other);
  return (
    one.pts.some((point, i) => isNear(point, other.pts[i])) ||
    (steps.length > 0 && stepsOf(one).every((step, i) => isNear(step, steps[i])))
  );
}

function changeInto(record: Measurement, one: Measurement): Measurement {
  for (const name of Object.keys(record)) delete record[name as keyof Measurement];
  return Object.assign(record, one);
}

/** Marks that stay, or were only moved, keep their record, and with it the selection and whoever follows them. */
function replaceList(key: MeasurementKey, items: readonly Measurement[]): void {
  const old = app.measures.get(key) ?? [];
  const known = new Map(old.map((one) => [savedText(one), one]));
  const texts = new Set(items.map(savedText));
  const changed = new Set(old.filter((one) => !texts.has(savedText(one))));
  const list = items.map((one) => {
    const same = known.get(savedText(one));
    const before = same ? undefined : [...changed].find((record) => isDragged(record, one));
    if (!before) return same ?? one;
    changed.delete(before);
    return changeInto(before, one);
  });
  if (list.length === old.length && list.every((one, i) => one === old[i])) return;
  if (list.length) app.measures.set(key, list);
  else app.measures.delete(key);
  const isGone = (one: Measurement) => old.includes(savedMeasure(one)) && !list.includes(savedMeasure(one));
  if (app.selected && isGone(app.selected)) app.selected = null;
  for (const one of app.multi) if (isGone(one)) app.multi.delete(one);
}

/** Without a change this is the file itself, tested for its form. */
const readable = (file: NotesFile | null) => readableNotes(mergeNotes({ ...file }, {}));

function stateOfFile({ note, keys, measures }: ReturnType<typeof readable>): NotesState {
  return { note, keys, measures: new Map(Object.entries(measures).map(([key, list]) => [key, savedText(list)])) };
}

/** Whether a file holds the notes as they are in this window. */
export const isHeldBy = (file: NotesFile | null, notes: StudyNotes): boolean =>
  changesSince(stateOfFile(readable(file)), stateOf(notes)) === null;

/** Takes over what is stored now, with this window's changes on top. Tells whether some are still to be saved. */
export function adopt(notes: StudyNotes, file: NotesFile | null): boolean {
  const before = notes.stored.measures;
  const own = changesSince(notes.stored, stateOf(notes));
  const stored = readable(file);
  const joined = own ? mergeNotes({ ...stored }, { ...own }) : stored;
  notes.stored = stateOfFile(stored);
  notes.note = joined.note;
  const study = app.studies.find(({ uid }) => uid === notes.uid);
  notes.keys = study ? placeKeys(study, joined.keys) : joined.keys;
  const lists = new Set([...before.keys(), ...Object.keys(joined.measures)]);
  for (const key of lists) replaceList(key, joined.measures[key] ?? []);
  if (study) placeMeasures(study, lists);
  return own !== null && changesSince(notes.stored, stateOf(notes)) !== null;
}

/** Lets go of the notes of closed studies, with the lists that belonged to none of their loaded series. */
export function forgetClosed(): void {
  for (const [uid, { stored }] of all) {
    if (isOpenStudy(uid)) continue;
    all.delete(uid);
    for (const key of stored.measures.keys())
      if (!app.studies.some((study) => seriesOfMeasureKey(study, key))) app.measures.delete(key);
  }
}
