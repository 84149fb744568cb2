/** One use of the CT model from a page: fetching it when it is missing, asking it, and stopping. */

import type { VesselModelName, VesselModelProgress } from '../../../base/records/vessels.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { type Box, type RasGrid, resample } from './rasGrid.ts';

export type ModelFailure = 'stopped' | 'busy' | 'unavailable' | 'failed';

export interface DownloadTexts {
  /** The task in the progress display. */
  id: string;
  label: string;
  /** Without an amount when the download begins. */
  say(amount?: string): void;
}

const megabytes = (bytes: number) => Math.round(bytes / 1e6);

/**
 * Listens only while `work` runs: the listener is removed after a failure too, so it does not hear
 * the progress of a later call.
 */
async function following<R>(hear: (progress: VesselModelProgress) => void, work: () => Promise<R>): Promise<R> {
  const unsubscribe = api.vesselsModel.onProgress(hear);
  try {
    return await work();
  } finally {
    unsubscribe();
  }
}

/** Its steps fail once it is stopped; `failureOf` tells why one has failed. */
export class ModelRun {
  /**
   * Never reset: a stopped run stays stopped, and another search needs a new one.
   */
  #stopped = false;

  stop(): void {
    // Set before cancelling, so that whatever error the cancelled call ends with, `failureOf`
    // reads it as a stop.
    this.#stopped = true;
    void api.vesselsModel.cancel();
  }

  throwIfStopped(): void {
    if (this.#stopped) throw new Error('stopped');
  }

  failureOf(error: unknown): ModelFailure {
    // A stop outweighs the error's own message. Messages such as 'download' or 'model' are not
    // among the known reasons: they are logged and become 'failed'.
    const reason = this.#stopped ? 'stopped' : error instanceof Error && error.message;
    if (reason === 'stopped' || reason === 'busy' || reason === 'unavailable') return reason;
    console.warn(error);
    return 'failed';
  }

  async install(what: 'vessels' | 'heart', { id, label, say }: DownloadTexts): Promise<void> {
    const status = await api.vesselsModel.status();
    this.throwIfStopped();
    if (what === 'heart' ? status?.heart : status?.installed) return;
    if (!status?.downloadable[what]) throw new Error('unavailable');
    say();
    const hear = (progress: VesselModelProgress) => {
      if (!('total' in progress) || !progress.total) return;
      const [done, total] = [megabytes(progress.done), megabytes(progress.total)];
      Progress.set(id, label, done, total, `${done} из ${total} МБ`);
      say(`${done} из ${total} МБ`);
    };
    const answer = await following(hear, () => api.vesselsModel.download(what));
    this.throwIfStopped();
    // Anything but true is a failure; the answer goes along as the cause.
    if (answer !== true) throw new Error('download', { cause: answer });
  }

  /** The label of every cell of the box. */
  async segment(
    [volume, grid, box]: [Volume, RasGrid, Box],
    model: VesselModelName,
    keep: string[],
    onBlock: (block: number, blocks: number) => void,
  ): Promise<Uint8Array> {
    const samples = await resample(volume, grid, box);
    this.throwIfStopped();
    // The samples run fastest to the right, so the sides are handed over slowest first: a size of
    // [128, 152, 60] goes as [60, 152, 128]. `toReversed` copies, which leaves the box as it was.
    const answer = await following(
      (progress) => 'of' in progress && progress.of && onBlock(progress.step, progress.of),
      () => api.vesselsModel.segment(samples, box.size.toReversed(), model, keep),
    );
    this.throwIfStopped();
    // The answer's text becomes the message, so 'busy' would reach `failureOf` as a known reason,
    // while an empty text ends as 'failed'.
    if ('error' in answer) throw new Error(answer.error || 'model');
    return answer.labels;
  }
}
