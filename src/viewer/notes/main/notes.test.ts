/*
 * Drives loading and saving of notes through fake pages, with real files in the rig's own folder.
 * `marks` and `note` build partial updates, so each save has to merge with what is stored, and
 * `openRig` records the summaries that the list of studies would get. The cases cover merging and
 * removal, files that can't be read, protection from new images, news to other viewers and a
 * failing save at closing.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig } from '../../../../test/programRig.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import type { NotesUpdate } from '../../../base/records/notes.ts';

const UID = '1.2.3';
const line = (slice: number) => ({ type: 'length', slice, pts: [] }) as unknown as Measurement;
/**
 * `marks(1, 2)` puts two lines into one list; `marks()` gives an empty list, which together with
 * `was` stands for lines taken away.
 */
const marks = (...slices: number[]): NotesUpdate => ({
  partial: true,
  measures: { 'a|axial': slices.map(line) },
  updated: 1,
});
const note = (text: string): NotesUpdate => ({ partial: true, measures: {}, note: text, updated: 1 });

function openRig() {
  const rig = openProgramRig();
  const folder = join(rig.platform.paths.userData, 'annotations');
  const summaries: unknown[] = [];
  // The notes look this method up at each call, so replacing it after the program was built still
  // works.
  rig.program.studies.setSummary = (uid, summary) => summaries.push([uid, summary]);
  return { ...rig, folder, summaries, file: join(folder, `${UID}.json`) };
}

test('saves what changed, tells the list of studies, and removes notes that became empty', async () => {
  const { api, file, folder, summaries } = openRig();
  expect(await api.notes.load(UID)).toBe(null);
  expect(await api.notes.save(UID, marks(1, 2))).toBe(true);
  // Carries no marks, yet the two lines saved before must survive it.
  expect(await api.notes.save(UID, note('очаг'))).toBe(true);
  expect(await api.notes.load(UID)).toEqual({
    version: 1,
    note: 'очаг',
    keys: [],
    measures: { 'a|axial': [line(1), line(2)] },
    updated: 1,
  });
  expect(summaries.at(-1)).toEqual([UID, { note: 'очаг', keys: 0, measures: 2 }]);
  // `was` and `noteWas` tell what the page started from, so both lines and the old text count as
  // removed. A note of one space counts as empty, which leaves nothing to keep and deletes the
  // file.
  await api.notes.save(UID, { ...marks(), was: marks(1, 2).measures, note: ' ', noteWas: 'очаг' });
  expect(readdirSync(folder)).toEqual([]);
  expect(summaries.at(-1)).toEqual([UID, { note: '', keys: 0, measures: 0 }]);
  expect(() => readFileSync(file)).toThrow();
});

test('a damaged file is kept, and one that can not be read fails the save', async () => {
  const { api, file, folder } = openRig();
  mkdirSync(folder);
  writeFileSync(file, '{"note":"оч');
  // The first load moves the damaged file aside and says so once; the next finds no file at all.
  expect(await api.notes.load(UID)).toEqual({ setAside: true });
  expect(await api.notes.load(UID)).toBe(null);
  expect(await api.notes.save(UID, note('новое'))).toBe(true);
  const [aside] = readdirSync(folder).filter((name) => name.includes('damaged'));
  expect(readFileSync(join(folder, aside!), 'utf8')).toBe('{"note":"оч');

  // A folder in the place of the file can neither be read nor replaced, whoever runs the test.
  const other = join(folder, '1.2.4.json');
  mkdirSync(other);
  await expect(api.notes.load('1.2.4')).rejects.toThrow('EISDIR');
  // A partial update reads the stored notes first, so it fails before anything is written.
  await expect(api.notes.save('1.2.4', note('ещё'))).rejects.toThrow('EISDIR');
  // A failed turn must not block the queue for the saves after it.
  expect(await api.notes.save('1.2.5', note('и после'))).toBe(true);
});

test('a study takes no new images while it has marks, unless it was deleted', async () => {
  const { api, root, program } = openRig();
  const { receiveProtected } = program.notes;
  // There are no images of the study yet, so it is remembered as one that may come in.
  expect(receiveProtected(UID)).toBe(false);
  // The save clears that memory and records that the study has marks.
  const saving = api.notes.save(UID, marks(1));
  await saving;
  // Neither in the database nor in the inbox: it may be fetched again, and the first image must not stop the others.
  expect(receiveProtected(UID)).toBe(false);
  const inbox = join(root, 'inbox');
  // A folder with the study's UID in the inbox is what makes the study count as having images.
  mkdirSync(join(inbox, UID), { recursive: true });
  await program.receiver.start({ ...(await program.receiver.settings()), folder: inbox });
  // Still open although marks and images are both there: the call before the folder existed let
  // the study in again, and that holds until the next save.
  expect(receiveProtected(UID)).toBe(false);
  // Saves only a text, but the merged notes still hold the line of slice 1, so protection begins.
  await api.notes.save(UID, note('новое'));
  expect(receiveProtected(UID)).toBe(true);
  // Takes away the only mark, and with it the protection.
  await api.notes.save(UID, { ...marks(), was: marks(1).measures });
  expect(receiveProtected(UID)).toBe(false);
});

test('what one viewer saves is shown by the other viewers of the study', async () => {
  const { program } = openRig();
  const viewers = [1, 2, 3].map(() => program.windows.createViewer() as FakeWindow);
  const pages = viewers.map((viewer) => openFakePage(viewer).api);
  const told: string[] = [];
  for (const [i, api] of pages.entries()) api.notes.onDerivedRegions((uid) => told.push(`${i} ${uid}`));
  // Viewers 0 and 1 show the study and viewer 2 doesn't.
  await Promise.all([pages[0]!.viewer.report([UID]), pages[1]!.viewer.report([UID])]);
  await pages[0]!.notes.save(UID, marks(1));
  await pages[0]!.notes.save(UID, { ...marks(2), derivedRegions: true });
  expect(await pages[0]!.notes.load(UID)).toMatchObject({ measures: { 'a|axial': [line(1), line(2)] } });
  // Two saves give two messages to viewer 1, and none to the sender or to viewer 2.
  expect(told).toEqual([`1 ${UID}`, `1 ${UID}`]);
});

test('a viewer whose last save throws asks before it closes, and the error is logged', async () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const viewer = openRig().program.windows.createViewer() as FakeWindow;
  const answers = [false, true];
  viewer.onEvaluate = (expression) => {
    // The error is logged and counts as work that was not saved, so the window asks instead of
    // closing.
    if (expression.includes('flush')) throw new Error('broken');
    return expression.includes('mayClose') ? answers.shift() : undefined;
  };
  const { api } = openFakePage(viewer);
  api.notes.unsaved(true);
  await api.notes.load(UID);
  viewer.close();
  // One answer is used up: the question was asked once and refused.
  await vi.waitFor(() => expect(answers).toEqual([true]));
  expect([viewer.destroyed, logged.mock.calls]).toEqual([false, [[new Error('broken')]]]);
  // The second attempt fails to save as well, but now the answer lets the window go.
  viewer.close();
  await vi.waitUntil(() => viewer.destroyed);
});
