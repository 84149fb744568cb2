/** The sound of recent dictations, for a cloud transcript. It lives in memory only, and not for long. */
import { RATE } from '../../../base/records/speech.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { MAX_SOUND } from '../../cloud/main/relay.ts';
import { pack } from './muLaw.ts';
import { WINDOW } from './phraseCutter.ts';

const MOST_KEPT = 12;
const LIFE_MS = 30 * 60_000;

export type Take = ReturnType<typeof createTake>;

/** The recording of the dictation under way; it ends for good with a phrase that tells who the patient is. */
export function createTake(isPersonal: (phrase: string) => boolean) {
  let blocks: Uint8Array[] | null = [];
  let samples = 0;
  const heard = () => samples - (samples % WINDOW);
  return {
    add(block: Float32Array): void {
      samples += block.length;
      if (heard() > MAX_SOUND) blocks = null;
      blocks?.push(pack(block));
    },
    follow(phrases: string[]): void {
      if (phrases.some(isPersonal)) blocks = null;
    },
    /** As far as the recogniser heard it. Null when it was dropped, too long, or shorter than a second. */
    audio: (): Uint8Array | null => (blocks && heard() >= RATE ? Buffer.concat(blocks, heard()) : null),
  };
}

interface Kept {
  audio: Uint8Array;
  window: ProgramWindow;
  study: string;
  expires: number;
  release(): void;
}

export function createRecordings() {
  const takes = new Map<number, Kept>();
  let takeNo = 0;

  function remove(take: number): void {
    takes.get(take)?.release();
    takes.delete(take);
  }

  return {
    keep(audio: Uint8Array, window: ProgramWindow, study: string): number {
      const take = ++takeNo;
      const timer = setTimeout(() => remove(take), LIFE_MS).unref();
      const stopWatching = window.on('closed', () => remove(take));
      const release = () => {
        clearTimeout(timer);
        stopWatching();
      };
      // The timer stands still while the computer sleeps; the clock does not.
      takes.set(take, { audio, window, study, expires: Date.now() + LIFE_MS, release });
      for (const old of [...takes.keys()].slice(0, -MOST_KEPT)) remove(old);
      return take;
    },
    audioOf(take: number, window: ProgramWindow, study: string): Uint8Array | undefined {
      const kept = takes.get(take);
      return kept?.window === window && kept.study === study && Date.now() <= kept.expires ? kept.audio : undefined;
    },
    delete: remove,
    clear(): void {
      for (const take of [...takes.keys()]) remove(take);
    },
  };
}
