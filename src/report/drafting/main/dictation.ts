/** From what the recognisers heard to the one text that is drafted from. */
import type { VoiceAgreement, VoiceConflicts } from '../../../base/records/drafts.ts';
import type { Steps } from '../../../base/yielding.ts';
import { withMarksWritten } from '../../language/spokenMarks.ts';
import { MAX_DICTATION } from '../local/plan.ts';
import { withoutPatient } from '../patientNamed.ts';
import { find, hasRecordLabel, scrubbing } from '../personalData.ts';
import { joinSentences, transcriptSentences, voiceAgreement } from '../voiceAgreement.ts';
import type { CheckedRequest } from './readRequest.ts';
import type { VoiceReview } from './voiceReviews.ts';

const MAX_ALTERNATE = 9000;

export interface Dictation {
  /** What all transcripts agree on, without personal data. */
  text: string;
  /** The first transcript as it came, and after personal data was cut out of it. */
  spoken: string;
  primary: string;
  removed: string[];
  /** A part of a name may have stayed. */
  unsure: boolean;
  /** The other transcripts that differ from it and may be used. */
  variants: string[];
  /** Another transcript held personal data or was too long to check: neither transcripts nor sound may be sent. */
  unsafe: boolean;
  conflicts: VoiceConflicts;
}

function usableAlternate(alternate: string, patient: string): { text: string; unsafe: boolean } {
  if (alternate.length > MAX_ALTERNATE) return { text: '', unsafe: true };
  if (find(alternate, patient).length === 0) return { text: alternate, unsafe: false };
  const rest = joinSentences(transcriptSentences(alternate).filter((sentence) => !hasRecordLabel(sentence)));
  return { text: find(rest, patient).length === 0 ? rest : '', unsafe: true };
}

/** Null for a dictation that is too short or too long. `review` is the voice review that the request answers. */
export function* readDictation(request: CheckedRequest, review: VoiceReview | null): Steps<Dictation | null> {
  const spoken = withMarksWritten(review ? review[request.voiceChoice === 'cloud' ? 'cloud' : 'local'] : request.said);
  if (spoken.length > MAX_DICTATION) return null;
  const {
    text: primary,
    removed,
    unsure,
  } = request.local
    ? { ...withoutPatient(spoken, request.patient), unsure: false }
    : yield* scrubbing(spoken, request.patient);
  if (primary.length < 3) return null;

  const alternates = [request.alt, request.third]
    .filter(Boolean)
    .map((alternate) => usableAlternate(alternate, request.patient));
  const variants =
    request.fromSections || review ? [] : alternates.map(({ text }) => text).filter((text) => text && text !== primary);
  let agreement: VoiceAgreement = { text: primary, conflicts: [] };
  if (variants.length > 0) agreement = voiceAgreement(primary, ...variants);
  else if (review && request.voiceChoice === 'agreed') agreement = review.agreement;

  const { text, conflicts } = agreement;
  return {
    text,
    spoken,
    primary,
    removed,
    unsure,
    variants,
    unsafe: alternates.some(({ unsafe }) => unsafe),
    conflicts: conflicts.length > 0 ? { voiceConflicts: conflicts, agreedText: text } : {},
  };
}
