/*
 * Joins the files, the merging, the protection from new images and the holding of windows into the
 * main process's side of the notes. Loads and saves from the pages wait in one queue. A save
 * merges the update, writes the file and only then updates the protection, the study's summary and
 * the other windows, so none of them hears of notes that were not written.
 */
import type { NotesFile } from '../../../base/records/notes.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import type { Notes, Program } from '../../../shell/main/program.ts';
import { hasMarks, mergeNotes, summaryOf, type Untested } from '../mergeNotes.ts';
import { holdUnsaved } from './holdUnsaved.ts';
import { openNotesFiles } from './notesFiles.ts';
import { createReceiveProtection } from './receiveProtection.ts';

/** Keeps the doctor's notes, key images and measurements of each study, for all windows that show it. */
export function createNotes(program: Program): Notes {
  const { bridge, platform } = program;
  const files = openNotesFiles(platform.paths.userData);
  const protection = createReceiveProtection(program, files.filesOf);
  /** One queue for all studies: two updates never build upon the same state of a file. */
  const inTurn = createQueue();

  async function save(sender: ProgramWindow, studyUid: string, update: Untested): Promise<boolean> {
    // Only a partial update builds on the stored notes; any other starts from an empty object and
    // replaces them.
    const notes = mergeNotes({ ...(update.partial === true && (await files.load(studyUid))) }, update);
    // Notes that are too long give false, and a failed write throws; either way the steps below
    // don't run.
    if (!(await files.write(studyUid, notes))) return false;
    protection.saved(studyUid, hasMarks({ ...notes }));
    program.studies.setSummary(studyUid, summaryOf(notes));
    tellOthers(sender, studyUid);
    program.monitors.notesSaved(sender, studyUid);
    return true;
  }

  /** The two windows of a monitor pair hear it from each other. */
  function tellOthers(sender: ProgramWindow, studyUid: string): void {
    const { viewers, studiesOf } = program.windows;
    const { primaryOf } = program.monitors;
    // Asked both ways, because either of the two may be the primary one.
    const isPair = (one: ProgramWindow, other: ProgramWindow) => primaryOf(one) === other || primaryOf(other) === one;
    for (const viewer of viewers)
      if (viewer !== sender && !viewer.destroyed && !isPair(viewer, sender) && studiesOf(viewer).includes(studyUid))
        bridge.send(viewer, 'notes.onDerivedRegions', studyUid);
  }

  // Restores a study's summary from its file. It uses `read`, which leaves a damaged file for
  // `load` to report, and it logs a failure instead of passing it on.
  function bringBack(studyUid: string): Promise<void> {
    return inTurn(async () => {
      const notes = await files.read(studyUid);
      if (notes) await program.studies.setSummary(studyUid, summaryOf(mergeNotes(notes, {})));
    }).catch((error) => program.log.record('main', `notes: ${error.code ?? error}`));
  }

  bridge.handle('notes.load', async (_source, studyUid) => {
    if (typeof studyUid !== 'string') return null;
    const notes = await inTurn(() => files.load(studyUid));
    // Not awaited: the page gets its notes without waiting for the summary, which takes its own
    // turn in the queue.
    if (notes && !program.studies.get(studyUid)?.summary) void bringBack(studyUid);
    return notes as NotesFile | { setAside: true } | null;
  });
  bridge.handle('notes.save', async ({ window }, studyUid, update) => {
    // The page's message is checked before it enters the queue; null needs its own test because
    // its type is 'object' too.
    if (typeof studyUid !== 'string' || typeof update !== 'object' || update === null) return false;
    return program.work.track(inTurn(() => save(window, studyUid, update as Untested)));
  });

  return { bringBack, receiveProtected: protection.receiveProtected, mayQuit: holdUnsaved(program) };
}
