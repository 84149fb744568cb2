/** What the doctor can decide about a draft. Each decision is one undo step. */
import type { DraftDoubt, EditSuggestion, KeptDraft } from '../../base/records/drafts.ts';
import { change } from '../document/changes.ts';
import { typeInto } from '../document/view.ts';
import { unfinishedTemplate } from '../editor/leaving.ts';
import { htmlOf } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { refreshPanel } from '../editor/reportEvents.ts';
import { sectionBlock } from '../editor/sections.ts';
import { panel, shownReport } from '../editor/state.ts';
import { panelDocument } from '../elements/elements.ts';
import { openReportMenu } from '../elements/menu.ts';
import { MENU_ICONS } from '../elements/menuIcons.ts';
import { asSentence } from '../language/forms.ts';
import { applyTemplate } from '../templates/startAnew.ts';
import { assemble } from './assemble.ts';
import { conclude, impressionOffer, noteEdit, putConclusion } from './conclusion.ts';
import { entered, isAssembling, isAtRest } from './draftState.ts';
import { conclusionAt, lines, openDoubts, suggestionOffset, swapVariant } from './keptDraft.ts';

/** The doctor looks there next. */
function lookAt(section: number): void {
  typeInto(section, 'draft');
  sectionBlock(section)?.querySelector('.rep-draft-editor')?.scrollIntoView({ block: 'nearest' });
}

/** Changes the draft under review, unless it is being extended. */
function review(edit: (draft: KeptDraft) => void, section?: number): void {
  const { shown } = panel;
  if (!shown?.report.asm || isAssembling()) return;
  change(shown, ({ asm }) => edit(asm!));
  if (section !== undefined) lookAt(section);
}

function placePhrase(report: OpenReport, index: number, phrase: string): void {
  const { asm, sections } = report;
  // The template's own text is no finding, and may contradict the phrase.
  const text = lines(asm?.secs[index] ?? entered(report, index), asSentence(phrase.trim(), '.!?…;'));
  if (asm) asm.secs[index] = text;
  else Object.assign(sections[index]!, { said: htmlOf([text]), off: true });
  noteEdit(report, index);
}

/** What waits for a section: a phrase, or the variants of one. */
export type Waiting = string | string[];

const allLike = (entry: Waiting, { asm, voiceConflicts }: OpenReport): Waiting[] =>
  typeof entry === 'string' ? (asm?.unclear ?? []) : voiceConflicts;

/** Asks where a phrase belongs, for which `entry` waits no longer. */
export function chooseSection(anchor: HTMLElement, phrase: string, entry: Waiting): void {
  const { shown } = panel;
  if (!shown) return;
  const rows = shown.report.sections.map(({ t }, i) => ({
    id: String(i),
    name: t,
    icon: MENU_ICONS.tpl,
    literal: true,
  }));
  openReportMenu(anchor, rows, (id) => {
    const index = Number(id);
    const at = allLike(entry, shown.report).indexOf(entry);
    if (panel.shown !== shown || !isAtRest() || !shown.report.sections[index]) return;
    if (at < 0 || unfinishedTemplate(index)) return;
    change(shown, (report) => {
      allLike(entry, report).splice(at, 1);
      placePhrase(report, index, phrase);
    });
    if (shown.report.asm) lookAt(index);
  });
}

export function skipVariants(group: string[]): void {
  change(panel.shown!, (report) => {
    report.voiceConflicts = report.voiceConflicts.filter((other) => other !== group);
  });
}

export function applySuggestion(suggestion: EditSuggestion): void {
  const { to, was, now } = suggestion;
  const draft = shownReport()?.asm;
  const at = draft ? suggestionOffset(draft, suggestion) : -1;
  if (at < 0) return;
  review((changed) => {
    changed.secs[to] = changed.secs[to]!.slice(0, at) + now + changed.secs[to]!.slice(at + was.length);
    changed.suggestions = changed.suggestions.filter((other) => other !== suggestion);
  }, to);
}

/** `swap` writes the variant and keeps the doubt, so that the next click brings the first words back. */
export function decideDoubt(doubt: DraftDoubt, decision: 'keep' | 'fix' | 'swap'): void {
  const report = shownReport();
  const at = report?.asm && openDoubts(report.asm).includes(doubt) ? report.asm.doubts.indexOf(doubt) : -1;
  if (!report || at < 0) return;
  review((draft) => {
    if (decision !== 'keep') {
      draft.doubts = structuredClone(draft.doubts);
      swapVariant(draft, draft.doubts[at]!);
      conclude(report, draft);
    }
    if (decision !== 'swap') draft.doubts.splice(at, 1);
  });
}

/** A click on a marked doubt. False for one elsewhere. */
export function swapDoubt({ target }: MouseEvent): boolean {
  const mark = (target as Element).closest<HTMLElement>('[data-doubt]');
  const doubt = mark && shownReport()?.asm?.doubts[Number(mark.dataset.doubt)];
  if (!doubt || panelDocument().getSelection()?.toString()) return false;
  decideDoubt(doubt, 'swap');
  return true;
}

/** The dictation had named another template; its words are drafted anew in the one before. */
export async function bringTemplateBack(id: string): Promise<void> {
  if (!isAtRest()) return;
  await applyTemplate(id, true);
  const { shown } = panel;
  if (shown?.report.tpl !== id) return;
  shown.keepTpl = true;
  void assemble();
}

/** The doctor inserts exactly what was shown. */
export function insertImpression(offered: string): void {
  const report = shownReport();
  if (!report?.asm || !isAtRest()) return;
  if (impressionOffer(report, report.asm) !== offered) refreshPanel();
  else review((draft) => putConclusion(report, draft, offered), conclusionAt(report.sections));
}
