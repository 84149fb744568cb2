/**
 * A report that was handed out says the same when it is handed out again, whatever the program has learned since. So what
 * became of each ready sentence is kept with it. Of those that left, later changes strike what can't stand beside them; those
 * that stayed out may come back once something is no longer said.
 */
import type { HandedOut, ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { matching } from './joinReports.ts';
import { isSlot, type Piece, textOf } from './markup.ts';
import type { JudgedReport, TemplateSentence } from './readyText.ts';
import type { ConfirmedContent } from './sectionText.ts';
import { settleWith } from './unfilled.ts';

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
    x: template?.sections.find((section) => section.t === t)?.x ?? '',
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

/** `judge` decides as the program does now. */
export function judgeAgain(
  report: JudgedReport,
  handedOut: HandedOut,
  judge: (report: JudgedReport, confirmed?: ConfirmedContent) => TemplateSentence[][],
  confirmed?: ConfirmedContent,
): TemplateSentence[][] {
  const { sections } = report;
  const then = sections.map((section, i) => matching(handedOut.sections, section, i));
  const isUnchanged = sections.map(({ said }, i) => textOf(said) === then[i]?.said);
  const isSameBeside = besideSections(report, confirmed) === handedOut.beside;
  const isSame = isSameBeside && saysTheSame(sections, handedOut);
  const saidNow = (one: { t: string }, i: number) => textOf(matching(sections, one, i)?.said ?? '');
  const isAllStillSaid = isSameBeside && handedOut.sections.every((one, i) => saidNow(one, i).includes(one.said));
  // By itself, what was changed since tells which sentences can't stand beside it.
  const changed = {
    ...report,
    sections: sections.map((section, i) => (isUnchanged[i] ? { ...section, said: '' } : section)),
    ...(isSameBeside && { raw: '' }),
  };
  const since = isSame ? [] : judge(changed, isSameBeside ? undefined : confirmed);

  return judge(report, confirmed).map((sentences, i) => {
    const { said, stays } = sections[i]!;
    const isReplaced = isAllStillSaid || (isUnchanged[i] && textOf(said) !== '');
    return sentences.map((sentence, j) => {
      const cuts = then[i]?.ready[keyOf(sentence.pieces)];
      if (cuts === undefined) return sentence;
      const decided = stays?.[sentence.notation];
      const leaves = decided ?? cuts !== null;
      if (decided === undefined && (leaves ? since[i]?.[j]?.struck : !isReplaced)) return sentence;
      return { ...sentence, ...(cuts && settleWith(sentence.pieces, cuts)), struck: !leaves, asks: false };
    });
  });
}
