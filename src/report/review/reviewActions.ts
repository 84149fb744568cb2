/** What the doctor can decide about a draft. Each decision is one undo step. */
import type { DraftDoubt, EditSuggestion, KeptDraft } from '../../base/records/drafts.ts';
import { extensions } from '../editor/extensions.ts';
import { unfinishedTemplate } from '../editor/leaving.ts';
import { htmlOf } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { changed } from '../editor/saving.ts';
import { collect, renderSections } from '../editor/sections.ts';
import { shownReport } from '../editor/state.ts';
import { snapshot } from '../editor/undo.ts';
import { openReportMenu } from '../elements/menu.ts';
import { MENU_ICONS } from '../elements/menuIcons.ts';
import { asSentence } from '../language/forms.ts';
import { applyTemplate } from '../templates/startAnew.ts';
import { conclude, impressionOffer, noteEdit, putConclusion } from './conclusion.ts';
import { drafting, entered, isAssembling, isAtRest } from './draftState.ts';
import { editorOf } from './draftView.ts';
import { asmCheck, conclusionAt, lines, openDoubts, suggestionOffset, swapVariant } from './keptDraft.ts';

/** The shown draft with the doctor's edits, unless it is being extended. */
function underReview(): { report: OpenReport; draft: KeptDraft } | null {
  const report = shownReport();
  collect();
  return report?.asm && !isAssembling() ? { report, draft: report.asm } : null;
}

function redraw(): void {
  drafting.confirmation = null;
  renderSections();
  changed();
}

function showDraftChange(draft: KeptDraft, index: number): void {
  asmCheck(draft);
  redraw();
  editorOf(index)?.focus({ preventScroll: true });
  editorOf(index)?.scrollIntoView({ block: 'nearest' });
}

function placePhrase(report: OpenReport, index: number, phrase: string): void {
  const [draft, section] = [report.asm, report.sections[index]!];
  // The template's own text is no finding, and may contradict the phrase.
  const text = lines(draft?.secs[index] ?? entered(report, index), asSentence(phrase.trim(), '.!?…;'));
  if (draft) {
    draft.secs[index] = text;
    noteEdit(report, draft, index);
    showDraftChange(draft, index);
    return;
  }
  Object.assign(section, { said: htmlOf([text]), off: true });
  if (section.impressionInput) section.impressionEdited = true;
  redraw();
}

/** Asks where a phrase belongs. `entry` is what leaves `list` for it: the phrase, or its group of variants. */
export function chooseSection<T>(anchor: HTMLElement, phrase: string, list: () => T[] | undefined, entry: T): void {
  const report = shownReport();
  if (!report) return;
  const draft = report.asm;
  const rows = report.sections.map(({ t }, i) => ({ id: String(i), name: t, icon: MENU_ICONS.tpl, literal: true }));
  openReportMenu(anchor, rows, (id) => {
    const index = Number(id);
    const at = list()?.indexOf(entry) ?? -1;
    if (shownReport() !== report || report.asm !== draft || !isAtRest() || !report.sections[index]) return;
    if (at < 0 || unfinishedTemplate(index)) return;
    snapshot();
    list()!.splice(at, 1);
    placePhrase(report, index, phrase);
  });
}

export function skipVariants(group: string[]): void {
  const report = shownReport();
  if (!report?.voiceConflicts.includes(group) || !isAtRest()) return;
  snapshot();
  report.voiceConflicts = report.voiceConflicts.filter((other) => other !== group);
  changed();
}

export function applySuggestion(suggestion: EditSuggestion): void {
  const { report, draft } = underReview() ?? {};
  const at = draft ? suggestionOffset(draft, suggestion) : -1;
  if (!report || !draft || at < 0) return;
  const { to, was, now } = suggestion;
  snapshot();
  draft.secs[to] = draft.secs[to]!.slice(0, at) + now + draft.secs[to]!.slice(at + was.length);
  draft.suggestions = draft.suggestions.filter((other) => other !== suggestion);
  showDraftChange(draft, to);
}

/** `swap` writes the variant and keeps the doubt, so that the next click brings the first words back. */
export function decideDoubt(doubt: DraftDoubt, decision: 'keep' | 'fix' | 'swap'): void {
  const { report, draft } = underReview() ?? {};
  if (!report || !draft || !openDoubts(draft).includes(doubt)) return;
  snapshot();
  if (decision !== 'keep') {
    swapVariant(draft, doubt);
    asmCheck(draft);
    conclude(report);
  }
  if (decision !== 'swap') draft.doubts = draft.doubts.filter((other) => other !== doubt);
  redraw();
}

/** The dictation had named another template; its words are drafted anew in the one before. */
export async function bringTemplateBack(id: string): Promise<void> {
  if (!isAtRest()) return;
  await applyTemplate(id, true);
  const report = shownReport();
  if (report?.tpl !== id) return;
  report.keepTpl = true;
  extensions.drafts?.assemble();
}

/** The doctor inserts exactly what was shown. */
export function insertImpression(shown: string): void {
  const { report, draft } = underReview() ?? {};
  if (!report || !draft || !isAtRest()) return;
  if (impressionOffer(report, draft) !== shown) {
    redraw();
    return;
  }
  snapshot();
  putConclusion(report, draft, shown);
  showDraftChange(draft, conclusionAt(report.sections));
}
