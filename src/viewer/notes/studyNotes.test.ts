// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import type { Measurement } from '../../base/records/measurements.ts';
import type { KeyImage, NotesFile } from '../../base/records/notes.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { app } from '../display/app.ts';
import { changesSince } from './changes.ts';
import { mergeNotes } from './mergeNotes.ts';
import { adopt, forgetClosed, keysOf, notesFor, stateOf } from './studyNotes.ts';

const UID = '1.2';
const KEY = 'a|native';
/**
 * With one point there are no steps to compare, so isDragged takes line(0) and line(1) for
 * different marks, not for one that moved.
 */
const line = (x: number, more = {}) => ({ type: 'length', slice: 0, pts: [[x, 0]], ...more }) as unknown as Measurement;
const keyImage = (id: string) =>
  ({ id, seriesUid: 'a', slab: { mode: 'none', mm: 0 }, added: 1, thumb: id }) as KeyImage;
const stored = (fields: Partial<NotesFile>): NotesFile => ({
  version: 1,
  note: '',
  keys: [],
  measures: {},
  updated: 0,
  ...fields,
});

// The studies are emptied first because forgetClosed skips open uids: notesFor would otherwise
// return the previous test's entry with its old `stored`.
beforeEach(() => {
  app.studies = [];
  app.measures.clear();
  forgetClosed();
  app.studies = [{ uid: UID, series: [{ uid: 'a' }] } as StudyRecord];
});

test('what was marked while the file was being read joins what the file holds', () => {
  const notes = notesFor(UID);
  app.measures.set(KEY, [line(1)]);
  notes.note = 'контроль';
  notes.keys = [keyImage('new')];
  // No loaded series owns `gone|native`. isOwn counts it only because adopt puts it into
  // notes.stored; without that its mark would look removed.
  const file = stored({
    note: 'очаг',
    keys: [keyImage('old')],
    measures: { [KEY]: [line(0)], 'gone|native': [line(5)] },
  });
  expect(adopt(notes, file)).toBe(true);
  expect(app.measures.get(KEY)).toEqual([line(0), line(1)]);
  expect(notes.note).toBe('очаг\n\nконтроль');
  expect(keysOf(UID).map(({ id }) => id)).toEqual(['old', 'new']);

  // Only what is new goes to the disk, and brings it to the same state.
  const update = changesSince(notes.stored, stateOf(notes))!;
  expect(update.keys?.map(({ id }) => id)).toEqual(['new']);
  const saved = mergeNotes({ ...file }, { ...update });
  expect(saved).toMatchObject({ note: notes.note, keys: keysOf(UID), measures: Object.fromEntries(app.measures) });
  // This window's changes are still counted from the first file, so they are merged a second time.
  // They must add nothing to a file that already has them, or adopt would return true.
  expect(adopt(notes, saved)).toBe(false);
});

test('a mark that another window dragged stays the same record; one that it drew anew does not', () => {
  const notes = notesFor(UID);
  const long = (...pts: [number, number][]) => ({ type: 'length', slice: 0, pts }) as unknown as Measurement;
  adopt(notes, stored({ measures: { [KEY]: [long([0, 0], [9, 0]), long([0, 5], [9, 5]), long([0, 8], [3, 8])] } }));
  const before = app.measures.get(KEY)!;
  // The first mark shares no point or step with an old one, so it is new. The second keeps the
  // point [0, 0] of record 0. The third keeps only the step [9, 0] of record 1; record 0 had that
  // step too, but the second mark has already taken it.
  const now = [long([40, 40], [44, 44]), long([0, 0], [15, 0]), long([2, 6], [11, 6])];
  adopt(notes, stored({ measures: { [KEY]: now } }));
  const after = app.measures.get(KEY)!;
  expect(after).toEqual(now);
  expect(after.map((one) => before.indexOf(one))).toEqual([-1, 0, 1]);
});

test('marks of another form hide no others, and a save leaves them in the file', () => {
  const notes = notesFor(UID);
  const odd = [null, { type: 'length', slice: 0 }, { type: 'diam', slice: 0, pts: [] }] as unknown as Measurement[];
  const file = stored({ keys: [null as never, keyImage('old')], measures: { [KEY]: [...odd, line(0)], odd } });
  adopt(notes, file);
  expect([app.measures.get(KEY), keysOf(UID).length, app.measures.has('odd')]).toEqual([[line(0)], 1, false]);

  app.measures.set(KEY, [line(1)]);
  notes.keys = [];
  // Changes are counted from notes.stored, which holds readable entries only, but merged into the
  // raw file. The odd entries therefore never look removed.
  const saved = mergeNotes({ ...file }, { ...changesSince(notes.stored, stateOf(notes)) });
  expect([saved.measures, saved.keys]).toEqual([{ [KEY]: [...odd, line(1)], odd }, [null]]);
});

test('marks of another window come in, and those that stay keep their record', () => {
  const notes = notesFor(UID);
  adopt(notes, stored({ measures: { [KEY]: [line(0), line(1)] } }));
  const [first] = app.measures.get(KEY)!;
  Object.assign(first!, { _cache: 'text' });
  app.selected = first!;
  // savedText must leave `_cache` out, or the mark would count as changed.
  expect(changesSince(notes.stored, stateOf(notes))).toBe(null);
  // One mark was removed here and not saved yet, another one there; a third was added there.
  app.measures.set(KEY, [first!, line(2)]);
  adopt(notes, stored({ measures: { [KEY]: [line(0), line(1), line(3)] } }));
  expect(app.measures.get(KEY)).toEqual([{ ...line(0), _cache: 'text' }, line(3), line(2)]);
  expect(app.measures.get(KEY)![0]).toBe(first);
  // A null file counts as empty. line(0) and line(3) go because this window did not change them;
  // line(2) is its own unsaved addition and stays.
  adopt(notes, null);
  expect([app.measures.get(KEY), app.selected]).toEqual([[line(2)], null]);
});
