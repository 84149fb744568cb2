/** Results of the analysis programs on their way into the reports of this window. */
import type { StudyRecord } from '../../base/records/series.ts';
import type { FollowedResult, ResultOrigin } from '../addToReport.ts';
import { addResult, hasResult, replaceResult, sectionOfResult } from '../editor/results.ts';
import { saveNow } from '../editor/saving.ts';
import { setActive, templateTextOf } from '../editor/sections.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { tell } from '../elements/elements.ts';
import { reportOf } from './opening.ts';

/** A corrected result takes the place of the one that the same source gave before, however long ago. */
export function putResult(held: StudyReport, text: string, { section, about, source, finds }: ResultOrigin): void {
  const result = { source, finds, text: text.trim() };
  if (replaceResult(held, result)) return;
  const known = held.report.sections.map((one) => ({ ...one, x: templateTextOf(one) }));
  const at = sectionOfResult(known, about, section);
  if (at >= 0) setActive(at, { quiet: true, chosen: false });
  addResult(held, result, panel.active);
}

/** The report of a study goes on with a result that it holds as it `was`. */
export async function followResult(
  study: StudyRecord,
  was: string,
  text: string,
  { source, finds }: ResultOrigin,
): Promise<FollowedResult> {
  const held = await reportOf(study);
  const known = held.report.results.find((one) => one.source === source);
  if (!known) return 'none';
  if (!text) return hasResult(held, source) ? 'other' : 'none';
  const result = { source, finds, text: text.trim() };
  if (known.text === result.text) return 'same';
  if (known.text !== was.trim()) return 'other';
  if (!replaceResult(held, result)) return 'none';
  if (held === panel.shown) tell('Результат в описании изменён вслед за расчётом');
  // The window may be closing.
  await saveNow();
  return 'same';
}
