/** The end of a draft: it becomes the report's text, or it is dropped. Whatever is undecided takes a second press. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import { refreshPanel } from '../editor/extensions.ts';
import { hasDoubtfulSentences, keepDoubtfulSentences } from '../editor/leaving.ts';
import { htmlOf } from '../editor/markup.ts';
import { invalidateVoice, type OpenReport } from '../editor/openReport.ts';
import { changed, publishCurrent } from '../editor/saving.ts';
import { collect, renderSections } from '../editor/sections.ts';
import { isSimple, shownReport } from '../editor/state.ts';
import { snapshot } from '../editor/undo.ts';
import { tell, ui } from '../elements/elements.ts';
import { noteWordWarning } from '../word/openInWord.ts';
import { impressionChanged, impressionSource, keepsNormalConclusion, STALE } from './conclusion.ts';
import { type DraftAction, drafting, isAssembling, problems } from './draftState.ts';
import { conclusionAt, holdsText, lines, openDoubts, tail } from './keptDraft.ts';

const CONFIRMATION_HOLDS_MS = 8000;

/** Every other reason to ask comes first, and the second press answers them all. */
const COMPARE_TEMPLATE =
  'Подчёркнутые фразы шаблона могут противоречить вашим словам. Уберите лишние или нажмите ещё раз, чтобы их оставить.';
const COMPARE_FIRST = 'Сверьте черновик с исходным текстом. Для принятия нажмите ещё раз.';

function takeIn(report: OpenReport, draft: KeptDraft): void {
  for (const [i, section] of report.sections.entries()) {
    const text = draft.secs[i];
    if (text !== undefined) Object.assign(section, { said: htmlOf([text]), off: true });
  }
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

/** On "accept" the doctor has the notes on numbers, words and sides right above the button. */
function needsReview(report: OpenReport, draft: KeptDraft, action: DraftAction): boolean {
  const { meaning, lost, extra, back, made, sides } = draft.warn;
  const listsDoubts = !(isSimple() && draft.checked) && openDoubts(draft).length > 0;
  if (meaning || draft.attention.length || listsDoubts) return true;
  return (
    action !== 'accept' &&
    (Boolean(sides) || keepsNormalConclusion(report, draft) || [lost, extra, back, made].some((list) => list?.length))
  );
}

/** Why something would stay out of the report; empty when nothing would. */
function pendingHint(report: OpenReport, accepting: boolean): string {
  const draft = report.asm;
  if (!draft)
    return (
      report.raw.trim() &&
      'В «Надиктовано» остался текст, который не войдёт в описание. Соберите черновик или нажмите ещё раз, чтобы продолжить без этого текста.'
    );
  if (!report.voiceConflicts.length && !draft.unclear.length && !tail(report)) return '';
  if (!accepting)
    return 'Черновик и фразы без раздела останутся в окне описания. Нажмите ещё раз, чтобы продолжить без них.';
  return report.voiceConflicts.length
    ? COMPARE_FIRST
    : 'Фразы без раздела останутся в «Надиктовано». Проверьте описание и нажмите ещё раз, чтобы продолжить без них.';
}

/** Before the report leaves the panel or the draft is accepted. False stops that; the doctor was told why. */
export function takeDraft(action: DraftAction): boolean {
  const report = shownReport();
  if (!report || isAssembling() || drafting.asking) return false;
  collect();
  const { asm: draft, raw } = report;
  // In the simple window copying, Word and the notes take the draft in.
  const accepted = action === 'accept' || isSimple() ? draft : null;
  const stale = impressionChanged(report, accepted);
  const fingerprint = stale ? impressionSource(report, accepted) : '';
  const pending = pendingHint(report, accepted !== null);
  const isEmpty = draft && !holdsText(draft) && draft.unclear.length + report.voiceConflicts.length > 0;
  const hint = isEmpty
    ? 'Выберите раздел хотя бы для одной фразы или нажмите «Вернуть как было».'
    : pending ||
      (stale
        ? 'Чтобы продолжить, нажмите ещё раз.'
        : (accepted && needsReview(report, accepted, action) && COMPARE_FIRST) ||
          (action !== 'accept' && hasDoubtfulSentences() && COMPARE_TEMPLATE));

  const asked = { report, draft, raw, action, fingerprint };
  const last = drafting.confirmation;
  const confirmed =
    last &&
    Date.now() - last.at <= CONFIRMATION_HOLDS_MS &&
    Object.entries(asked).every(([name, value]) => last[name as keyof typeof asked] === value);
  if (hint && (isEmpty || !confirmed)) {
    const sentences = stale ? [STALE, hint] : [hint];
    drafting.confirmation = { ...asked, sentences, at: Date.now() };
    refreshPanel();
    ui.root.querySelector('.rep-notes')?.scrollIntoView({ block: 'start' });
    tell(...sentences);
    return false;
  }

  drafting.confirmation = null;
  if (action !== 'accept') keepDoubtfulSentences();
  // The doctor has now looked at the conclusion against the changed description.
  if (stale) (accepted ?? report.sections[conclusionAt(report.sections)]!).impressionInput = fingerprint;
  if (pending && draft && !accepted && action === 'save') noteWordWarning();
  if (accepted) asmDone(true);
  else if (stale) changed();
  else refreshPanel();
  if (stale || accepted) publishCurrent();
  return true;
}
