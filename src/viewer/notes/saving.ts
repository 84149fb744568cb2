/** When notes are read and saved. What one study asks of the disk runs in turn, so no save builds on a stale state. */

import { pauseTimer } from '../../base/pauseTimer.ts';
import type { MeasurementLists } from '../../base/records/measurements.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { setUnsaved } from '../../kit/unsavedWork.ts';
import { viewerEvents } from '../display/events.ts';
import { drawAll } from '../display/redraw.ts';
import { changesSince, NO_NOTES, type NotesState, savedText } from './changes.ts';
import { tellSetAside } from './damagedNotes.ts';
import { adopt, canKeepNotes, isCurrent, notesFor, openNotes, type StudyNotes, stateOf } from './studyNotes.ts';

const QUIET_MS = 500;
/** Until a save that failed is tried again. */
const RETRY_MS = 5000;

const NOT_SAVED = 'Не удалось сохранить отметки';
const PROBLEMS = {
  refused: 'Отметок в исследовании слишком много: новые не сохраняются. Удалите ненужные.',
  failed: 'Не удалось записать отметки на диск. Они сохранятся сами, как только запись станет возможной.',
};
type Outcome = 'saved' | keyof typeof PROBLEMS;

interface Followers {
  /** Hears in a few words how a save went. */
  saved(state: string): void;
  /** Notes came from the disk. */
  read(): void;
  /** Asks whether the window may close when not all could be saved. */
  mayClose(): Promise<boolean>;
}
let followers: Followers;

/** Waits while there is something to save. */
const timer = pauseTimer(saveAll);
/** What waits has failed before, and the doctor was told. */
let retrying = false;
let saving: Promise<boolean> = Promise.resolve(true);
const turns = new Map<string, Promise<unknown>>();

function inTurn<R>(studyUid: string, job: () => Promise<R>): Promise<R> {
  const run = (turns.get(studyUid) ?? Promise.resolve()).then(job);
  turns.set(
    studyUid,
    run.catch(() => {}),
  );
  return run;
}

function saveIn(ms: number): void {
  timer.ask(ms);
  setUnsaved(unsavedNotes, true);
}

export function saveSoon(): void {
  retrying = false;
  saveIn(QUIET_MS);
}

/** Saves what waits. Resolves to whether all of it is on disk. */
export const flush = (): Promise<boolean> => (timer.isWaiting ? saveAll() : saving);

const unsavedNotes = { flush, mayClose: () => followers.mayClose() };

function saveAll(): Promise<boolean> {
  timer.stop();
  // Taken at once: the study may be closed right after this.
  const jobs = openNotes().map(async (notes) => {
    const now = stateOf(notes);
    return { notes, outcome: await inTurn(notes.uid, () => save(notes, now)) };
  });
  const all = Promise.all(jobs).then((results) => {
    const problems = results.filter(({ outcome }) => outcome !== 'saved');
    report(problems[0]?.outcome ?? 'saved');
    // Of a closed study nothing is left to try again.
    if (!timer.isWaiting && problems.some(({ notes }) => isCurrent(notes))) {
      retrying = true;
      saveIn(RETRY_MS);
    }
    if (!timer.isWaiting && saving === all) setUnsaved(unsavedNotes, false);
    return problems.length === 0;
  });
  saving = all;
  return all;
}

function report(outcome: Outcome): void {
  followers.saved(outcome === 'saved' ? 'Сохранено' : NOT_SAVED);
  if (outcome === 'saved' && retrying) showStatus(T('Отметки сохранены'));
  if (outcome !== 'saved' && !retrying) showStatus(T(PROBLEMS[outcome]));
}

async function save(notes: StudyNotes, taken: NotesState): Promise<Outcome> {
  // While this waited for its turn, the window may have taken over what another one saved.
  const now = isCurrent(notes) ? stateOf(notes) : taken;
  const update = changesSince(notes.stored, now);
  if (!update) return 'saved';
  try {
    if (!(await api.notes.save(notes.uid, update))) return 'refused';
  } catch (error) {
    console.error(error);
    return 'failed';
  }
  notes.stored = now;
  return 'saved';
}

/** Marks that were made meanwhile join the stored ones. */
async function read(notes: StudyNotes): Promise<void> {
  let file: Awaited<ReturnType<typeof api.notes.load>>;
  try {
    file = await api.notes.load(notes.uid);
  } catch (error) {
    console.error(error);
    if (isCurrent(notes)) showStatus('Не удалось прочитать сохранённые заметки и отметки');
    return;
  }
  if (!isCurrent(notes)) return;
  if (file && 'setAside' in file) {
    tellSetAside(notes.uid);
    // What this window has of them is saved anew.
    notes.stored = NO_NOTES;
    saveSoon();
  } else if (adopt(notes, file)) saveSoon();
}

export async function loadStudies(studyUids: readonly string[]): Promise<void> {
  await Promise.all(studyUids.filter(canKeepNotes).map((uid) => inTurn(uid, () => read(notesFor(uid)))));
  drawAll();
  followers.read();
  viewerEvents.emit('measurementsRead');
}

/** Takes over what another window saved. */
export async function receiveMonitorNotes(studyUid: string): Promise<void> {
  if (openNotes().some(({ uid }) => uid === studyUid)) await loadStudies([studyUid]);
}

/** Saves regions that were copied onto newly saved computed series. */
export async function saveDerivedRegions(studyUid: string, measures: MeasurementLists): Promise<boolean> {
  if (!canKeepNotes(studyUid)) return false;
  const saved = await inTurn(studyUid, () =>
    api.notes.save(studyUid, {
      partial: true,
      // The copies lie on other images than the regions that they were made from.
      measures: JSON.parse(savedText(measures), (name, value) => (name === 'images' ? undefined : value)),
      derivedRegions: true,
      updated: Date.now(),
    }),
  );
  if (saved) await receiveMonitorNotes(studyUid);
  return saved;
}

export function startSaving(by: Followers): void {
  followers = by;
  addEventListener('beforeunload', () => void flush());
}
