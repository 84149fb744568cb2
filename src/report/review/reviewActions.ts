/** What the doctor can decide about a draft. Each decision is one undo step. Its button is drawn anew with each change. */
import type { DraftDoubt, EditSuggestion } from '../../base/records/drafts.ts';
import { asOneStep, change, documentEvents } from '../document/changes.ts';
import { typeInto } from '../document/view.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { unfinishedTemplate } from '../editor/leaving.ts';
import { htmlOf, textOf } from '../editor/markup.ts';
import type { Draft, OpenReport } from '../editor/openReport.ts';
import { writeDraft } from '../editor/savedDraft.ts';
import { reveal, sectionBlock } from '../editor/sections.ts';
import { lines } from '../editor/sectionText.ts';
import { panel, shownReport } from '../editor/state.ts';
import { panelDocument } from '../elements/elements.ts';
import { openReportMenu } from '../elements/menu.ts';
import { MENU_ICONS } from '../elements/menuIcons.ts';
import { asSentence } from '../language/forms.ts';
import { applyTemplate } from '../templates/startAnew.ts';
import { assemble } from './assemble.ts';
import { conclude, putConclusion } from './conclusion.ts';
import { entered } from './draftRequest.ts';
import { isAssembling } from './draftState.ts';
import { swapVariant } from './keptDraft.ts';

/** The doctor looks there next. */
function lookAt(section: number): void {
  typeInto(section, 'said');
  reveal(sectionBlock(section));
}

/** Changes the draft under review. */
const review = (edit: (report: OpenReport, draft: Draft) => void): void =>
  change(panel.shown!, (report) => edit(report, Object.assign(report.asm!, { warn: {} })));

function placePhrase(report: OpenReport, index: number, phrase: string): void {
  const { asm, sections } = report;
  // The template's own text is no finding, and may contradict the phrase.
  const text = lines(entered(report, index), asSentence(phrase.trim(), '.!?…;'));
  if (asm) writeDraft(sections[index]!, text);
  else Object.assign(sections[index]!, { said: htmlOf([text]), off: true });
}

/** Asks where a phrase belongs that waits for a section; `settle` takes it from there. */
export function chooseSection(anchor: HTMLElement, phrase: string, settle: (report: OpenReport) => void): void {
  const rows = shownReport()!.sections.map(({ t }, i) => ({
    id: String(i),
    name: t,
    icon: MENU_ICONS.tpl,
    literal: true,
  }));
  openReportMenu(anchor, rows, (id) => {
    if (unfinishedTemplate(Number(id))) return;
    asOneStep(() => {
      change(panel.shown!, (report) => {
        settle(report);
        placePhrase(report, Number(id), phrase);
      });
      documentEvents.emit('written', panel.shown!, Number(id));
    });
    if (shownReport()!.asm) lookAt(Number(id));
  });
}

export function applySuggestion(suggestion: EditSuggestion): void {
  const { to, was, now } = suggestion;
  review(({ sections }, draft) => {
    writeDraft(
      sections[to]!,
      textOf(sections[to]!.said).replace(was, () => now),
    );
    draft.suggestions = draft.suggestions.filter((other) => other !== suggestion);
  });
  lookAt(to);
}

/** `swap` writes the variant and keeps the doubt, so that the next click brings the first words back. */
export function decideDoubt(doubt: DraftDoubt, decision: 'keep' | 'fix' | 'swap'): void {
  const at = shownReport()!.asm!.doubts.indexOf(doubt);
  review((report, draft) => {
    if (decision !== 'keep') {
      swapVariant(report, doubt);
      conclude(report);
    }
    if (decision !== 'swap') draft.doubts.splice(at, 1);
  });
}

/** A click on a marked doubt. False for one elsewhere. */
export function swapDoubt({ target }: MouseEvent): boolean {
  const mark = (target as Element).closest<HTMLElement>('[data-doubt]');
  const doubt = mark && shownReport()?.asm?.doubts[Number(mark.dataset.doubt)];
  if (!doubt || isAssembling() || panelDocument().getSelection()?.toString()) return false;
  decideDoubt(doubt, 'swap');
  return true;
}

/** The dictation had named another template; its words are drafted anew in the one before. */
export async function bringTemplateBack(id: string): Promise<void> {
  await applyTemplate(id, true);
  const { shown } = panel;
  if (shown?.report.tpl !== id) return;
  shown.switchedFrom = id;
  void assemble();
}

export function insertImpression(offered: string): void {
  review((report) => putConclusion(report, offered));
  lookAt(conclusionIndex(shownReport()!.sections));
}
