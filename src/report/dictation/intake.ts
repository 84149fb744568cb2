/** Beside the free dictation grow two other transcripts of the same sound, which the draft request compares with it. */
import type { RecognisedText } from '../../base/records/speech.ts';
import { invalidateVoice, type OpenReport } from '../editor/openReport.ts';
import { cleanPhrase } from '../editor/phrases.ts';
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
  report: OpenReport,
  phrase: RecognisedText,
  heard: (text: string) => void,
  dictionary: string,
): void {
  const before = report.raw;
  const prefix = tail(report) ?? before;
  const onlyDictated = before === report.voiceRaw;
  heard(phrase.text);

  const grown = report.raw.startsWith(before);
  const appended = grown ? report.raw.slice(before.length) : '';
  // An autotext stands for other words than were heard.
  const asHeard = !appended || [cleanPhrase(phrase.text, dictionary), markAlone(phrase.text)].includes(appended.trim());
  report.voiceRaw = onlyDictated && grown && asHeard ? report.raw : undefined;
  if (!appended || report.alternatesOverflow) return;

  const separator = /^\s*/.exec(appended)![0];
  for (const field of ['alt', 'third'] as const) {
    if (!phrase[field] && !report[field]) continue;
    const other = cleanPhrase(phrase[field], dictionary);
    const fragment = phrase[field] && asHeard ? separator + (markAlone(other) ?? other) : appended;
    report[field] = ((report[field] || prefix) + fragment).trim();
  }
  if (Math.max(report.alt.length, report.third.length) > LONGEST_ALTERNATE) {
    report.alternatesOverflow = true;
    invalidateVoice(report);
  }
}
