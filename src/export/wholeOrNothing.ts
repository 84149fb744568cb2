import { untilWritten } from '../kit/unsavedWork.ts';

/** Writes an export into its new folder, which goes again when that fails: half of a study would look like a whole one. */
export function wholeOrNothing<R>(token: string, write: () => Promise<R>, isWhole: (result: R) => boolean): Promise<R> {
  return untilWritten(async () => {
    try {
      return await write();
    } catch (error) {
      await api.exp.discard(token);
      throw error;
    }
  }, isWhole);
}
