/** The road of one draft request. Whatever the model does not deliver in a form that passes is drafted locally. */
import type { DraftAnswer, VoiceReviewOffer } from '../../../base/records/drafts.ts';
import type { KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import { inSlices } from '../../../base/yielding.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { MAX_SOUND } from '../../cloud/main/relay.ts';
import { MAX_DICTATION } from '../local/plan.ts';
import { readOrdinaryWords } from '../ordinaryWords.ts';
import { hasRecordLabel, scrub } from '../personalData.ts';
import { voiceAgreement } from '../voiceAgreement.ts';
import type { DraftCloud } from './cloud.ts';
import { type Dictation, readDictation } from './dictation.ts';
import { createDraftJob, type DraftJob } from './draftJob.ts';
import { type CheckedRequest, readRequest } from './readRequest.ts';
import type { VoiceReviews } from './voiceReviews.ts';

const DIRECT_CALL = { temperature: 0.1, maxTokens: 3500, timeoutMs: 70_000 };

export interface Drafting {
  cloud: DraftCloud | null;
  reviews: VoiceReviews;
  knowledgeBase(): Promise<KnowledgeBase>;
  /** For development: take the phrase editor's way for every request. */
  alwaysPhrases: boolean;
}

interface Asked {
  window: ProgramWindow;
  request: CheckedRequest;
  dictation: Dictation;
}

/** The sound of the recordings named, when every one of them is kept and nothing personal was heard. */
function soundOf({ recordings }: DraftCloud, { window, request, dictation }: Asked): Uint8Array[] | null {
  // Without a study no recording can be matched. Words cut from the text can still be heard in the
  // sound, so a single removed piece, or a doubt about one, keeps all of it here.
  if (!request.study || dictation.removed.length > 0 || dictation.unsafe || dictation.unsure) return null;
  const sound = [...new Set(request.takes)].map((take) => recordings.audioOf(take, window, request.study));
  // `every` is true for an empty list, hence the length check. One missing recording gives up the
  // rest, since part of the sound would not match the whole dictation.
  return sound.length > 0 && sound.every((audio) => audio !== undefined) ? sound : null;
}

/**
 * Case, runs of spaces and one final full stop make no difference: "Печень  не увеличена." and
 * "печень не увеличена" compare as equal.
 */
const comparable = (transcript: string): string =>
  transcript.toLowerCase().replace(/\s+/g, ' ').trim().replace(/\.$/, '');

/** Uses the recordings up. Null means: go on with the local transcript. */
async function cloudTranscript(
  cloud: DraftCloud,
  reviews: VoiceReviews,
  { window, request, dictation }: Asked,
  sound: Uint8Array[],
): Promise<VoiceReviewOffer | { error: 'off' } | null> {
  // This comes before the checks, so the recordings go even when the sound is then not sent;
  // `sound` already holds what is needed below.
  for (const take of request.takes) cloud.recordings.delete(take);
  if (!request.voiceApproved || sound.reduce((bytes, { length }) => bytes + length, 0) > MAX_SOUND) return null;
  const { shift } = reviews;
  const transcript = await cloud.client.transcribe(Buffer.concat(sound), request.study);
  // The transcription may take long. If the shift changed or the window closed meanwhile, the
  // result is dropped and the whole request ends, with no local draft.
  if (reviews.shift !== shift || window.destroyed) return { error: 'off' };

  const { primary: local, variants } = dictation;
  // An empty transcript also stands for a failed call. An equal one leaves the doctor nothing to
  // choose between.
  if (!transcript.trim() || transcript.length > MAX_DICTATION || comparable(transcript) === comparable(local))
    return null;
  // The cloud may have heard a name that the local recogniser missed, so its transcript is checked
  // afresh.
  if (scrub(transcript).removed.length > 0 || hasRecordLabel(transcript)) return null;
  const agreement = voiceAgreement(local, ...variants, transcript);
  return { voiceReview: reviews.offer(window, request.study, { local, cloud: transcript, agreement }) };
}

/** `here` makes the draft on this computer, from all that was said. */
async function draftOrPreview(
  { cloud, reviews }: Drafting,
  asked: Asked,
  job: DraftJob,
  here: () => Promise<DraftAnswer | null>,
): Promise<DraftAnswer | null> {
  const { request, dictation } = asked;
  const mode = await cloud?.client.mode();
  const { messages, personal, localOnly } = await job.outgoing();
  const preview = { user: messages[1].content, system: messages[0].content };
  const allowed = cloud && mode && !localOnly;
  const sound = allowed && mode === 'server' && job.way === 'pieces' ? soundOf(cloud, asked) : null;
  // A preview returns before any sound is used up or anything is asked of the model; `voice` only
  // tells that sound could go along.
  if (request.preview)
    return {
      preview: { ...preview, clean: job.way !== 'phrases' && !personal, voice: sound !== null },
      localOnly: !allowed,
    };

  if (!allowed) return here();
  if (!(await cloud.client.acked())) return { error: 'ack', preview };
  // An offer or an error ends the request here, before the model is asked. After an offer, the
  // doctor's choice arrives as a new request with `voiceReviewId`.
  const interruption = sound && (await cloudTranscript(cloud, reviews, asked, sound));
  if (interruption) return interruption;

  const { study } = request;
  if (mode === 'server' && !study) return { error: 'invalid' };
  const answer = await cloud.client.ask({ kind: 'draft', study, title: job.title, messages, direct: DIRECT_CALL });
  // The disputed passages go along with a failure, except for "off".
  if ('error' in answer) return { error: answer.error, ...(answer.error !== 'off' && dictation.conflicts) };
  return job.fromAnswer(answer.text ?? '');
}

export async function answerDraft(
  drafting: Drafting,
  window: ProgramWindow,
  input: unknown,
): Promise<DraftAnswer | null> {
  const request = readRequest(input);
  if (!request) return null;
  const review = request.voiceReviewId ? drafting.reviews.take(window, request.voiceReviewId, request.study) : null;
  // A review that is gone, or an unknown choice, must not fall through to drafting from
  // `request.said`.
  if (request.voiceReviewId && !(review && ['local', 'cloud', 'agreed'].includes(request.voiceChoice)))
    return { error: 'off' };

  // Later checks use this word list synchronously, and the sounds derived from it are computed
  // once and kept, so it has to be read first.
  await readOrdinaryWords();
  const dictation = await inSlices(readDictation(request, review));
  if (!dictation) return null;
  // Transcripts may agree on nothing although the first one had text; the conflicts still reach
  // the doctor.
  if (!dictation.text)
    return request.preview
      ? { preview: { user: '', system: '', clean: false, voice: false }, localOnly: true }
      : { secs: {}, unclear: [], ...dictation.conflicts, local: true };

  const kb = await drafting.knowledgeBase();
  const jobFor = (asked: CheckedRequest, said: Dictation) => createDraftJob(asked, said, kb, drafting.alwaysPhrases);
  const job = await jobFor(request, dictation);
  if (!job) return null;
  // Reading again with `local` set cuts out only what `withoutPatient` finds, not all that
  // `scrubbing` removes before sending. If that reading yields no job, the first one serves.
  const here = async () => {
    const asked = { ...request, local: true };
    const said = await inSlices(readDictation(asked, review));
    const whole = (said?.text && (await jobFor(asked, said))) || job;
    return whole.local();
  };
  return request.local && !request.preview
    ? job.local()
    : draftOrPreview(drafting, { window, request, dictation }, job, here);
}
