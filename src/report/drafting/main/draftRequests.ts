import type { Program } from '../../../shell/main/program.ts';
import { knowledgeBaseOf } from '../../assistant/main/knowledgeBase.ts';
import type { DraftCloud } from './cloud.ts';
import { createVoiceReviews } from './voiceReviews.ts';

/**
 * Answers the report panel's requests for a draft; the language rules load with the first one. Without `cloud`
 * every draft is made on this computer. `endShift` drops the transcripts that wait for the doctor or are under way.
 */
export function answerDraftRequests(program: Program, cloud: DraftCloud | null = null): { endShift(): void } {
  const drafting = {
    cloud,
    reviews: createVoiceReviews(),
    knowledgeBase: () => knowledgeBaseOf(program),
    alwaysPhrases: !program.platform.installed && Boolean(process.env.OSTV_DRAFT_PHRASES),
  };
  program.bridge.handle('report.aiDraft', async ({ window }, request) => {
    const { answerDraft } = await import('./answerDraft.ts');
    return answerDraft(drafting, window, request);
  });
  return { endShift: drafting.reviews.endShift };
}
