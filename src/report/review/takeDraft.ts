/** The end of a draft: it becomes the report's text, or it is dropped. Whatever is undecided takes a second press. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import { refreshPanel } from '../editor/extensions.ts';
import { letTemplateGo, revealDoubt, withDraftText } from '../editor/leaving.ts';
import { invalidateVoice, type OpenReport } from '../editor/openReport.ts';
import { changed, publishCurrent } from '../editor/saving.ts';
import { collect, renderSections } from '../editor/sections.ts';
import { shownReport } from '../editor/state.ts';
import { snapshot } from '../editor/undo.ts';
import { tell, ui } from '../elements/elements.ts';
import { noteWordWarning } from '../word/openInWord.ts';
import { impressionChanged, impressionSource } from './conclusion.ts';
import { type DraftAction, drafting, isAssembling, problems } from './draftState.ts';
import { conclusionAt, lines, tail } from './keptDraft.ts';
import { correctionsIn, keptCorrections, leftOut, questionBefore, takenAlong } from './questions.ts';

const CONFIRMATION_HOLDS_MS = 8000;

function takeIn(report: OpenReport, draft: KeptDraft): void {
  for (const [i, section] of report.sections.entries()) Object.assign(section, withDraftText(section, draft.secs[i]));
  const conclusion = report.sections[conclusionAt(report.sections)];
  if (conclusion && draft.impressionInput !== undefined) {
    conclusion.impressionInput = draft.impressionInput || undefined;
    conclusion.impressionEdited = (draft.impressionInput && draft.impressionEdited) || undefined;
  } else if (conclusion?.impressionInput && draft.impressionEdited) conclusion.impressionEdited = true;

  const later = tail(report);
  report.raw = lines(...draft.unclear, later ?? '');
  // The other transcripts hold at most the words said after the draft, and would dispute the unplaced phrases.
  if (!later || draft.unclear.length) invalidateVoice(report);
  tell(
    report.raw
      ? 'Принято: текст в описании. Неразобранные слова остались в «Надиктовано»'
      : 'Принято: текст в описании. Править его можно прямо в разделах',
  );
}

export function asmDone(accepted: boolean): void {
  const report = shownReport();
  if (!report?.asm) return;
  snapshot();
  if (accepted) takeIn(report, report.asm);
  else {
    // As they began after the draft, they would dispute everything before it.
    invalidateVoice(report);
    tell('Черновик убран. Исходный текст сохранён');
  }
  report.asm = null;
  problems.delete(report);
  renderSections();
  changed();
}

/** Before the report leaves the panel or the draft is accepted. False stops that; the doctor was told why. */
export function takeDraft(action: DraftAction): boolean {
  const report = shownReport();
  if (isAssembling()) tell('Описание ещё собирается.');
  if (!report || isAssembling() || drafting.asking) return false;
  collect();
  const { asm: draft, raw } = report;
  const accepted = takenAlong(report, action);
  const stale = impressionChanged(report, accepted);
  const fingerprint = stale ? impressionSource(report, accepted) : '';
  const question = questionBefore(report, action);

  const asked = { report, draft, raw, action, fingerprint };
  const last = drafting.confirmation;
  const confirmed =
    last &&
    Date.now() - last.at <= CONFIRMATION_HOLDS_MS &&
    Object.entries(asked).every(([name, value]) => last[name as keyof typeof asked] === value);
  if (question && (question.final || !confirmed)) {
    const sentences = question.sentences();
    drafting.confirmation = { ...asked, sentences, at: Date.now() };
    refreshPanel();
    ui.root.querySelector('.rep-notes')?.scrollIntoView({ block: 'start' });
    if (question.about === 'template') revealDoubt();
    tell(...sentences);
    return false;
  }

  drafting.confirmation = null;
  if (action !== 'accept') letTemplateGo();
  // The doctor has now looked at the conclusion against the changed description.
  if (stale) (accepted ?? report.sections[conclusionAt(report.sections)]!).impressionInput = fingerprint;
  if (question?.about === 'words' && draft && !accepted && action === 'save') noteWordWarning();
  if (accepted) asmDone(true);
  else if (stale) changed();
  else refreshPanel();
  if (action !== 'accept') leftOut.set(report, report.raw);
  keptCorrections.set(report, correctionsIn(report));
  publishCurrent();
  return true;
}
