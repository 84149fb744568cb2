/** The end of a draft: it becomes the report's text, or it is dropped. Whatever is undecided takes a second press. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import { asOneStep, change } from '../document/changes.ts';
import { letTemplateGo, revealDoubt, withDraftText } from '../editor/leaving.ts';
import { noVoice, type OpenReport } from '../editor/openReport.ts';
import { refreshPanel } from '../editor/reportEvents.ts';
import { publishCurrent } from '../editor/saving.ts';
import { panel } from '../editor/state.ts';
import { tell, ui } from '../elements/elements.ts';
import { sameLists } from '../language/forms.ts';
import { noteWordWarning } from '../word/openInWord.ts';
import { impressionChanged, impressionSource } from './conclusion.ts';
import { type DraftAction, drafting, isAssembling, problems } from './draftState.ts';
import { conclusionAt, lines, tail } from './keptDraft.ts';
import { correctionsIn, keptCorrections, leftOut, questionBefore, takenAlong } from './questions.ts';

const CONFIRMATION_HOLDS_MS = 8000;

function takeIn(report: OpenReport, draft: KeptDraft): void {
  report.sections = report.sections.map((section, i) => withDraftText(section, draft, i));
  const conclusion = report.sections[conclusionAt(report.sections)];
  if (conclusion && draft.impressionInput !== undefined) {
    conclusion.impressionInput = draft.impressionInput || undefined;
    conclusion.impressionEdited = (draft.impressionInput && draft.impressionEdited) || undefined;
  } else if (conclusion?.impressionInput && draft.impressionEdited) conclusion.impressionEdited = true;
  report.raw = lines(...draft.unclear, tail(report) ?? '');
}

export function asmDone(accepted: boolean): void {
  const { shown } = panel;
  const draft = shown?.report.asm;
  if (!draft) return;
  // The other transcripts hold at most the words said after the draft, and would dispute the unplaced phrases. When it is
  // dropped they would dispute everything before it, as they began after it.
  if (!accepted || !tail(shown.report) || draft.unclear.length) shown.voice = noVoice();
  problems.delete(shown);
  change(shown, (report) => {
    if (accepted) takeIn(report, draft);
    report.asm = null;
  });
  tell(
    !accepted
      ? 'Черновик убран. Исходный текст сохранён'
      : shown.report.raw
        ? 'Принято: текст в описании. Неразобранные слова остались в «Надиктовано»'
        : 'Принято: текст в описании. Править его можно прямо в разделах',
  );
}

/** Before the report leaves the panel or the draft is accepted. False stops that; the doctor was told why. */
export function takeDraft(action: DraftAction): boolean {
  const held = panel.shown;
  if (isAssembling()) tell('Описание ещё собирается.');
  if (!held || isAssembling() || drafting.asking) return false;
  const { report } = held;
  const { asm: draft, raw } = report;
  const accepted = takenAlong(report, action);
  const stale = impressionChanged(report, accepted);
  const fingerprint = stale ? impressionSource(report, accepted) : '';
  const question = questionBefore(held, action);

  const asked = [held, draft, raw, action, fingerprint];
  const last = drafting.confirmation;
  const confirmed = last && Date.now() - last.at <= CONFIRMATION_HOLDS_MS && sameLists(asked, last.asked);
  if (question && (question.final || !confirmed)) {
    const sentences = question.sentences();
    drafting.confirmation = { asked, sentences, at: Date.now() };
    refreshPanel();
    ui.root.querySelector('.rep-notes')?.scrollIntoView({ block: 'start' });
    if (question.about === 'template') revealDoubt();
    tell(...sentences);
    return false;
  }

  drafting.confirmation = null;
  asOneStep(() => {
    if (action !== 'accept') letTemplateGo();
    // The doctor has now looked at the conclusion against the changed description.
    if (stale)
      change(held, ({ asm, sections }) => {
        (accepted ? asm! : sections[conclusionAt(sections)]!).impressionInput = fingerprint;
      });
    if (accepted) asmDone(true);
  });
  if (question?.about === 'words' && draft && !accepted && action === 'save') noteWordWarning();
  if (!accepted && !stale) refreshPanel();
  if (action !== 'accept') leftOut.set(held, held.report.raw);
  keptCorrections.set(held, correctionsIn(held.report));
  publishCurrent();
  return true;
}
