/**
 * The shown report as it leaves the panel, on every way out: without the template's sentences that contradict the doctor,
 * and without its example numbers and open choices.
 */
import type { ReportSection } from '../../base/records/report.ts';
import { tell } from '../elements/elements.ts';
import {
  besideText,
  type JudgedReport,
  judgeTemplate,
  laterDenied,
  type TemplateSentence,
  withoutDenials,
} from './denials.ts';
import { extensions, reportEvents } from './extensions.ts';
import { htmlOf } from './markup.ts';
import { collect, confirmedContent, reveal, sectionView, setActive } from './sections.ts';
import { editedTemplate } from './sectionText.ts';
import { draftEditor, isSimple, shownReport, shownTemplate } from './state.ts';

/** For each section the sentences of its template part. */
export function judgedTemplate(report: JudgedReport | undefined = shownReport()) {
  if (!report) return [];
  // What was not assembled yet was said all the same.
  const left = report.left ?? (report.asm ? undefined : extensions.drafts?.placedWords(report.raw));
  return judgeTemplate({ ...report, left }, shownTemplate(), confirmedContent());
}

/** A section once the draft's text for it was taken in. */
export const withDraftText = (section: ReportSection, text: string | undefined): ReportSection =>
  text === undefined ? section : { ...section, said: htmlOf([text]), ...besideText(section, text) };

/** The simple window takes the draft along, the detailed one leaves it until it is accepted. */
export function leavingSections(): ReportSection[] {
  const { sections = [], asm, raw = '' } = shownReport() ?? {};
  const taken = asm && isSimple() ? sections.map((section, i) => withDraftText(section, asm.secs[i])) : sections;
  // What stays behind was said all the same: the template may not leave with the opposite.
  const left = asm && !isSimple() ? asm.secs : undefined;
  const unplaced = asm ? asm.unclear.join('\n') : raw;
  return withoutDenials(taken, judgedTemplate({ sections: taken, asm: null, raw: unplaced, left }));
}

const leavesInDoubt = ({ state, asks }: TemplateSentence) => state === 'doubtful' || (asks && state !== 'struck');

/** Why the doctor has to look at the template's text before it leaves with the report; empty when nothing is open. */
export function templateDoubts(): string[] {
  const open = judgedTemplate().flat().filter(leavesInDoubt);
  // The second press answers all of it, so all of it is told.
  const gaps = open.some(({ asks }) => asks) ? ['В тексте остались пустые места и варианты шаблона.'] : [];
  if (open.some(({ state }) => state === 'doubtful') || shownReport()?.sections.some((one) => laterDenied(one).length))
    return [
      ...gaps,
      'Подчёркнутые фразы могут противоречить другим вашим словам. Уберите лишние или нажмите ещё раз, чтобы их оставить.',
    ];
  return gaps.length ? [...gaps, 'Заполните их или нажмите ещё раз, чтобы оставить.'] : [];
}

/** The first place of a section that needs a number or a choice. */
const openField = (index: number) =>
  sectionView(index)?.tpl.querySelector(
    ':is(.rslot:not(.filled), .rch:not(:has(.on))):not(:is(.rep-unsaid, .rep-struck) *)',
  ) ?? undefined;

export function revealDoubt(): void {
  const index = judgedTemplate().findIndex((sentences) => sentences.some(leavesInDoubt));
  reveal(sectionView(index)?.tpl.querySelector('.rep-doubtful') ?? openField(index));
}

/** The doctor was asked about them and let them go, so nobody asks again. */
export function letTemplateGo(): void {
  judgedTemplate().forEach((sentences, i) => {
    const section = shownReport()!.sections[i]!;
    for (const sentence of sentences)
      if (leavesInDoubt(sentence)) section.stays = { ...section.stays, [sentence.notation]: true };
    for (const text of laterDenied(section)) section.stays = { ...section.stays, [text]: true };
  });
}

/** Stops at the first gap in a template part that the doctor has begun to change. */
export function unfinishedTemplate(index: number): boolean {
  collect();
  const section = shownReport()?.sections[index];
  if (!section || draftEditor(index) || !editedTemplate(section, index, shownTemplate())) return false;
  if (!judgedTemplate()[index]!.some(({ asks, state }) => asks && state !== 'struck')) return false;
  const message = 'Заполните или удалите оставшиеся числа и варианты шаблона в этом разделе.';
  setActive(index, { quiet: true, scroll: false });
  reveal(openField(index));
  reportEvents.emit('unfinished', message);
  tell(message);
  return true;
}
