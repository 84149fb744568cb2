/** The free dictation: what was said in any order, a line for each phrase, until a draft is made of it. */
import { reportEvents } from './extensions.ts';
import type { OpenReport } from './openReport.ts';
import { appendPhrase } from './phrases.ts';
import { changed } from './saving.ts';
import { snapshot } from './undo.ts';

function setRaw(report: OpenReport, raw: string): void {
  snapshot();
  report.raw = raw;
  reportEvents.emit('dictated', report);
  changed();
}

export const addPhrase = (report: OpenReport, phrase: string): void => setRaw(report, appendPhrase(report.raw, phrase));

/** On the line of the last phrase. */
export const addToPhrase = (report: OpenReport, words: string): void =>
  setRaw(report, `${report.raw.trimEnd()} ${words}`.trimStart());

export function addMark(report: OpenReport, mark: string): void {
  const raw = report.raw.trimEnd();
  if (raw && !raw.endsWith(mark)) setRaw(report, raw + mark);
}
