import { type ExportTarget, STOPPED, type TargetKind } from '../base/records/exports.ts';
import { Progress } from '../kit/progress/progress.ts';
import { untilArrived, untilWritten } from '../kit/unsavedWork.ts';

/** What the doctor stopped is no failure. */
export const isStopped = (error: unknown): boolean => (error as Error).message.includes(STOPPED);
export const STOPPED_TEXT = 'Остановлено: ничего не записано';

/** Where the doctor wants an export. A window that closes right after his answer still writes it. */
export const chooseTarget = (kind: TargetKind, name: string): Promise<ExportTarget | null> =>
  untilArrived(api.exp.choose(kind, name));

/**
 * Writes an export into its new folder, which goes again when that fails: half of a study would look like a whole one. The
 * task of the progress display stops it.
 */
export function wholeOrNothing<R>(
  task: 'export' | 'burn',
  token: string,
  write: () => Promise<R>,
  isWhole: (result: R) => boolean,
): Promise<R> {
  Progress.stoppable(task, () => api.exp.stop(token));
  return untilWritten(async () => {
    try {
      return await write();
    } catch (error) {
      await api.exp.discard(token);
      throw error;
    }
  }, isWhole);
}
