/**
 * A report that was handed out says the same when it is handed out again, whatever the program has learned since. So what
 * became of each ready sentence is kept with it. Once something else is said, the program decides anew.
 */
import type { HandedOut, ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { matching } from './joinReports.ts';
import { isSlot, type Piece, textOf } from './markup.ts';
import type { JudgedReport, TemplateSentence } from './readyText.ts';
import { type ConfirmedContent, stockOf } from './sectionText.ts';

/** Without the measured values: a number follows its measurement, and its sentence stays what it was. */
const keyOf = (pieces: readonly Piece[]): string =>
  JSON.stringify(pieces.map((piece) => (isSlot(piece) ? [piece.tpl, piece.vals.length] : piece)));

/** Free dictation, and what the assistant has ready. */
const besideSections = ({ raw }: JudgedReport, confirmed?: ConfirmedContent) => JSON.stringify([raw, confirmed]);

export const handedOutOf = (
  report: JudgedReport,
  template: ReportTemplate | undefined,
  judged: TemplateSentence[][],
  confirmed?: ConfirmedContent,
): HandedOut => ({
  sections: report.sections.map(({ t, said }, i) => ({
    t,
    said: textOf(said),
    x: stockOf({ t }, template) ?? '',
    ready: Object.fromEntries(judged[i]!.map(({ pieces, struck, cuts }) => [keyOf(pieces), struck ? null : [...cuts]])),
  })),
  beside: besideSections(report, confirmed),
});

/** What an update took out of the template is still no text of the doctor's. */
export const withTextThen = (template: ReportTemplate, handedOut: HandedOut): ReportTemplate => ({
  ...template,
  sections: template.sections.map((section, i) => {
    const { x = section.x } = matching(handedOut.sections, section, i) ?? {};
    return { ...section, x: x.includes(section.x) ? x : `${x}\n${section.x}` };
  }),
});

/** Every section says what it said then. */
export const saysTheSame = (sections: readonly ReportSection[], handedOut: HandedOut): boolean =>
  sections.length === handedOut.sections.length &&
  sections.every((section, i) => matching(handedOut.sections, section, i)?.said === textOf(section.said));

/** As decided then, as long as nothing else is said; the doctor's own decisions hold in any case. */
export function judgedAsThen(
  report: JudgedReport,
  handedOut: HandedOut,
  judged: TemplateSentence[][],
  confirmed?: ConfirmedContent,
): TemplateSentence[][] {
  const { sections } = report;
  if (besideSections(report, confirmed) !== handedOut.beside || !saysTheSame(sections, handedOut)) return judged;
  return judged.map((sentences, i) => {
    const then = matching(handedOut.sections, sections[i]!, i)!;
    return sentences.map((sentence) => {
      const cuts = then.ready[keyOf(sentence.pieces)];
      if (cuts === undefined) return sentence;
      const leaves = sections[i]!.stays?.[sentence.notation] ?? cuts !== null;
      return { ...sentence, ...(cuts && { cuts }), struck: !leaves, asks: false };
    });
  });
}
