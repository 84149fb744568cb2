// no-i18n-file: spoken Russian
import type { VoiceAgreement } from '../../base/records/drafts.ts';
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { PLAIN_FIX } from '../language/corrections.ts';
import { distinct, trimmedPieces } from '../language/forms.ts';

const CORRECTION = new RegExp(
  `поправ|исправ|отмен|ошиб|вместо|не так|${WORD_START}нет[,;]|(?:^|[,;.!?])\\s*нет${WORD_END}`,
  'i',
);

export const transcriptSentences = (transcript: string): string[] => trimmedPieces(transcript, /\n+|(?<=[.!?])\s+/);

/** A phrase without a closing mark ends with its line. */
export const joinSentences = (sentences: string[]): string =>
  sentences.reduce((text, one) => (text && `${text}${/[.!?]$/.test(text) ? ' ' : '\n'}${one}`) || one, '');

const keyOf = (sentence: string): string =>
  low(sentence)
    .replace(/\s+/g, ' ')
    .replace(/[.!]+$/, '');

/** The sentences that all transcripts of one dictation share, and the wordings of those in which they differ. */
export function voiceAgreement(local: string, ...alternates: string[]): VoiceAgreement {
  const transcripts = distinct([local, ...alternates]);
  const nothingAgreed = { text: '', conflicts: [transcripts] };
  const versions = transcripts.map(transcriptSentences);
  if (versions.some(({ length }) => length !== versions[0]!.length)) return nothingAgreed;

  const wordings = versions[0]!.map((_, i) =>
    versions
      .map((sentences) => sentences[i]!)
      .filter((sentence, n, all) => all.findIndex((other) => keyOf(other) === keyOf(sentence)) === n),
  );
  const conflicts = wordings.filter(({ length }) => length > 1);
  // A correction in a disputed sentence may take back one on which all agreed.
  if (conflicts.flat().some((sentence) => CORRECTION.test(sentence) || PLAIN_FIX.test(sentence))) return nothingAgreed;
  return { text: joinSentences(wordings.flatMap((list) => (list.length === 1 ? list : []))), conflicts };
}
