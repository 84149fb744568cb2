/** Beside the free dictation grow two other transcripts of the same sound, which the draft request compares with it. */
import type { RecognisedText } from '../../base/records/speech.ts';
import { noVoice } from '../editor/openReport.ts';
import { cleanPhrase } from '../editor/phrases.ts';
import type { StudyReport } from '../editor/state.ts';
import { leadingMark } from '../language/spokenMarks.ts';
import { tail } from '../review/keptDraft.ts';

const LONGEST_ALTERNATE = 9000;

/** The mark that a phrase says and nothing else. */
function markAlone(phrase: string): string | undefined {
  const leading = leadingMark(phrase);
  return leading?.rest === '' ? leading.mark : undefined;
}

/** `heard` puts the phrase where it belongs; `dictionary` holds the doctor's corrections. */
export function takePhrase(
  held: Pick<StudyReport, 'report' | 'voice'>,
  phrase: RecognisedText,
  heard: (text: string) => void,
  dictionary: string,
): void {
  const before = held.report.raw;
  const prefix = tail(held.report) ?? before;
  heard(phrase.text);

  const { voice } = held;
  const { raw } = held.report;
  const grown = raw.startsWith(before);
  const appended = grown ? raw.slice(before.length) : '';
  // An autotext stands for other words than were heard.
  const asHeard = !appended || [cleanPhrase(phrase.text, dictionary), markAlone(phrase.text)].includes(appended.trim());
  voice.raw = voice.raw === before && grown && asHeard ? raw : undefined;
  if (!appended || voice.alternatesOverflow) return;

  const separator = /^\s*/.exec(appended)![0];
  for (const field of ['alt', 'third'] as const) {
    if (!phrase[field] && !voice[field]) continue;
    const other = cleanPhrase(phrase[field], dictionary);
    const fragment = phrase[field] && asHeard ? separator + (markAlone(other) ?? other) : appended;
    voice[field] = ((voice[field] || prefix) + fragment).trim();
  }
  if (Math.max(voice.alt.length, voice.third.length) > LONGEST_ALTERNATE)
    held.voice = { ...noVoice(), alternatesOverflow: true };
}
