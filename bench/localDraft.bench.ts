/*
 * Measures the longest time that drafting a report locally keeps the main process's event loop
 * from turning, against a limit of 100 ms. The draft runs in this process while a loop of
 * immediates beside it takes the time between turns.
 */
import { setImmediate } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { ProgramWindow } from '../src/platform/types.ts';
import { loadKb } from '../src/report/assistant/main/loadKb.ts';
import { answerDraft } from '../src/report/drafting/main/answerDraft.ts';
import { createVoiceReviews } from '../src/report/drafting/main/voiceReviews.ts';
import { DICTATIONS } from '../test/dictations.ts';
import { LUMBAR, requestFor } from '../test/drafting.ts';
import type { Measurement } from './measurement.ts';

const LIMIT_MS = 100;

export default {
  name: `A local draft from 6,000 characters, its longest hold / ${LIMIT_MS} ms of the main process's loop`,
  aim: 1,
  rounds: 5,
  async prepare() {
    const kb = await loadKb(fileURLToPath(new URL('../report/ai', import.meta.url)));
    const drafting = {
      cloud: null,
      reviews: createVoiceReviews(),
      // The knowledge base is already loaded, so reading it is no part of the measured hold.
      knowledgeBase: async () => kb,
      alwaysPhrases: false,
    };
    // Not marked as local, so that the personal-data filter and the messages are paid for too.
    const request = requestFor(LUMBAR, Object.values(DICTATIONS).join(' ').repeat(3).slice(0, 6000));
    // The first draft, with nothing compiled yet, is the one that counts.
    let longest = 0;
    // `longest` lives outside `program` and never falls, so later rounds cannot hide a slow first
    // draft.
    return {
      async program() {
        let done = false;
        // Taken before the call, because whatever `answerDraft` does before its first wait runs
        // inside the call itself.
        let turn = performance.now();
        const draft = answerDraft(drafting, {} as ProgramWindow, request).finally(() => {
          done = true;
        });
        // An immediate runs once in a turn of the loop: if the draft computes for 80 ms without a
        // break, the next one comes at least 80 ms late.
        while (!done) {
          await setImmediate();
          longest = Math.max(longest, performance.now() - turn);
          turn = performance.now();
        }
        await draft;
        return longest;
      },
      plain: async () => LIMIT_MS,
      async end() {},
    };
  },
} satisfies Measurement;
