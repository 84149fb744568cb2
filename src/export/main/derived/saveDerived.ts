/** Writes the series that an analysis program computed into their study, and shows them in its other viewers. */
import { rmdir } from 'node:fs/promises';
import type { DerivedSaveResult } from '../../../base/records/derived.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { failureText } from '../../../shell/main/files/failureText.ts';
import type { Program } from '../../../shell/main/program.ts';
import { readPart } from './request.ts';
import { createSeriesWriter } from './saveSeries.ts';
import { createBatchWriter } from './subtractionBatches.ts';

/**
 * The two writers keep unfinished series and batches between requests, so the function returned
 * here must serve all saves of a program; a second one would not know what the first had begun.
 */
export function createDerivedSaving(program: Program) {
  const saveSeries = createSeriesWriter(program.files);
  const saveBatch = createBatchWriter(program);

  return async (owner: ProgramWindow, studyUid: string, list: unknown[], sent: unknown): Promise<DerivedSaveResult> => {
    const folder = program.studies.derivedFolder(studyUid);
    try {
      const part = readPart(sent) ?? {};
      const request = { owner, studyUid, folder, list, part };
      // Any `batch` that is given, even an empty one, leads to the batch writer, which tests its
      // form.
      const saved = await (part.batch === undefined ? saveSeries(request) : saveBatch(request, part.batch));
      // A part that leaves its series or batch open brings no files, so nothing is registered or
      // announced yet.
      if (saved.files) {
        // Registered before anyone is told: when this fails, no window hears of the files.
        await program.studies.addDerived(studyUid, folder);
        notifyDerived(program, owner, studyUid, saved.files);
      }
      return { ok: true, ...saved };
    } catch (error) {
      // Goes only when it is empty: it was made for this save.
      await rmdir(folder).catch(() => {});
      return { ok: false, error: failureText(error) };
    }
  };
}

/**
 * Allows the new files before their paths go out. The owner is left out because it gets the same
 * paths as the answer to its save.
 */
function notifyDerived(program: Program, owner: ProgramWindow, studyUid: string, files: string[]): void {
  const { bridge, windows } = program;
  program.files.allow(files);
  bridge.broadcast('db.onChanged');
  for (const viewer of windows.viewers)
    if (viewer !== owner && !viewer.destroyed && windows.studiesOf(viewer).includes(studyUid))
      bridge.send(viewer, 'onOpenPaths', files, { derivedStudy: studyUid });
}
