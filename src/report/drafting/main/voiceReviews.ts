import { randomUUID } from 'node:crypto';
import type { VoiceReviewOffer } from '../../../base/records/drafts.ts';
import type { ProgramWindow } from '../../../platform/types.ts';

export type VoiceReview = VoiceReviewOffer['voiceReview'];

const LIFE_MS = 5 * 60_000;

export type VoiceReviews = ReturnType<typeof createVoiceReviews>;

/** Cloud transcripts that wait for the doctor's choice, one for each window. They hold dictation, so none is kept long. */
export function createVoiceReviews() {
  const pending = new Map<ProgramWindow, { review: VoiceReview; study: string; expires: number; release(): void }>();
  let shift = 0;

  function drop(window: ProgramWindow): void {
    pending.get(window)?.release();
    pending.delete(window);
  }

  return {
    offer(window: ProgramWindow, study: string, transcripts: Omit<VoiceReview, 'id'>): VoiceReview {
      drop(window);
      const review = { id: randomUUID(), ...transcripts };
      const timer = setTimeout(() => drop(window), LIFE_MS).unref();
      const stopWatching = window.on('closed', () => drop(window));
      const release = () => {
        clearTimeout(timer);
        stopWatching();
      };
      // The timer stands still while the computer sleeps; the clock does not.
      pending.set(window, { review, study, expires: Date.now() + LIFE_MS, release });
      return review;
    },

    /** A review is answered once. */
    take(window: ProgramWindow, id: string, study: string): VoiceReview | null {
      const entry = pending.get(window);
      if (entry?.review.id !== id) return null;
      drop(window);
      return entry.study === study && Date.now() <= entry.expires ? entry.review : null;
    },

    /** Changes at each end of work, so that a transcript that was under way can be told apart. */
    get shift(): number {
      return shift;
    },

    endShift(): void {
      shift++;
      for (const window of [...pending.keys()]) drop(window);
    },
  };
}
