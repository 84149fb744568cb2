/** The shown report as it leaves the panel: without the template's sentences that contradict the doctor. */
import type { ReportSection } from '../../base/records/report.ts';
import { judgeTemplate, type TemplateSentence, withoutDenials } from './denials.ts';
import { confirmedContent } from './sections.ts';
import { shownReport, shownTemplate } from './state.ts';

/** For each section the sentences of its template part. */
export function judgedTemplate(): TemplateSentence[][] {
  const report = shownReport();
  return report ? judgeTemplate(report, shownTemplate(), confirmedContent()) : [];
}

export const leavingSections = (): ReportSection[] => withoutDenials(shownReport()?.sections ?? [], judgedTemplate());

/** Sentences that may contradict the doctor, and would leave with the report. */
export const hasDoubtfulSentences = (): boolean =>
  judgedTemplate().some((sentences) => sentences.some(({ state }) => state === 'doubtful'));

/** The doctor was asked about them and let them go, so nobody asks again. */
export function keepDoubtfulSentences(): void {
  judgedTemplate().forEach((sentences, i) => {
    const section = shownReport()!.sections[i]!;
    for (const { state, notation } of sentences)
      if (state === 'doubtful') section.stays = { ...section.stays, [notation]: true };
  });
}
