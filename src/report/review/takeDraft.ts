/** The end of a draft: it becomes the report's text, or it is dropped. Whatever is undecided takes a second press. */
import { asOneStep, change } from '../document/changes.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { letTemplateGo, revealDoubt, templateDoubts } from '../editor/leaving.ts';
import { openOrdersIn } from '../editor/openOrders.ts';
import { noVoice, type OpenReport } from '../editor/openReport.ts';
import { refreshPanel } from '../editor/reportEvents.ts';
import { asTaken, withoutDraft } from '../editor/savedDraft.ts';
import { publishCurrent } from '../editor/saving.ts';
import { lines } from '../editor/sectionText.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { tell, ui } from '../elements/elements.ts';
import { noteWordWarning } from '../word/openInWord.ts';
import { impressionChanged, impressionSource, STALE } from './conclusion.ts';
import { assemblies, type DraftAction, isAssembling } from './draftState.ts';
import { tail } from './keptDraft.ts';
import {
  asked,
  asLeaving,
  correctionsIn,
  correctionsLeftOpen,
  ordersLeftOpen,
  questionBefore,
  settled,
} from './questions.ts';

const CONFIRMATION_HOLDS_MS = 8000;

function takeIn(report: OpenReport): void {
  const isUpToDate = !impressionChanged(report);
  const raw = lines(...report.asm!.unclear, tail(report) ?? '');
  Object.assign(report, { sections: report.sections.map(asTaken), raw, asm: null });
  // Beside the draft's text the ready one counts again.
  const conclusion = report.sections[conclusionIndex(report.sections)];
  if (conclusion?.impressionInput && isUpToDate) conclusion.impressionInput = impressionSource(report);
}

export function asmDone(accepted: boolean): void {
  const { shown } = panel;
  const draft = shown?.report.asm;
  if (!draft) return;
  // The other transcripts hold at most the words said after the draft, and would dispute the unplaced phrases. When it is
  // dropped they would dispute everything before it, as they began after it.
  if (!accepted || !tail(shown.report) || draft.unclear.length) shown.voice = noVoice();
  change(shown, (report) => (accepted ? takeIn(report) : Object.assign(report, withoutDraft(report))));
  tell(
    !accepted
      ? 'Черновик убран. Исходный текст сохранён'
      : shown.report.raw
        ? 'Принято: текст в описании. Неразобранные слова остались в «Надиктовано»'
        : 'Принято: текст в описании. Править его можно прямо в разделах',
  );
}

/** The doctor was asked about them, and nobody asks again. */
function letOrdersGo(held: StudyReport, leaving: OpenReport): void {
  const open = openOrdersIn(leaving);
  if (!open.length) return;
  const openOrders = leaving.openOrders.filter((order) => !open.includes(order));
  change(held, (report) => Object.assign(report, { openOrders }), 'program');
}

/** Before the report leaves the panel or the draft is accepted. False stops that; the doctor was told why. */
export function takeDraft(action: DraftAction): boolean {
  const held = panel.shown;
  if (isAssembling()) tell('Описание ещё собирается.');
  if (!held || assemblies.has(held)) return false;
  const { report } = held;
  const leaving = asLeaving(report, action);
  const accepted = leaving.asm !== null;
  const described = impressionChanged(leaving) ? impressionSource(leaving) : '';
  const question = questionBefore(held, action);
  const last = asked.get(report);
  const isAnswered =
    last?.action === action && last.described === described && Date.now() - last.at <= CONFIRMATION_HOLDS_MS;
  if (question && (question.about === 'all' || !isAnswered)) {
    const others = [
      described && STALE,
      ...correctionsLeftOpen(held, leaving),
      ...(action === 'accept' ? [] : [...ordersLeftOpen(leaving), ...templateDoubts()]),
    ];
    const sentences = [...(question.about === 'all' ? [] : others), ...question.sentences].filter(Boolean);
    asked.set(report, { action, described, at: Date.now(), sentences });
    refreshPanel();
    ui.root.querySelector('.rep-notes')?.scrollIntoView({ block: 'start' });
    if (question.about === 'template') revealDoubt();
    tell(...sentences);
    return false;
  }

  asked.delete(report);
  asOneStep(() => {
    if (action !== 'accept') {
      letTemplateGo();
      letOrdersGo(held, leaving);
    }
    // The doctor has now looked at the conclusion against the changed description.
    if (described)
      change(held, ({ sections }) => {
        const section = sections[conclusionIndex(sections)]!;
        if (accepted || !section.before) section.impressionInput = described;
        else section.before = { ...section.before, impressionInput: described };
      });
    if (accepted) asmDone(true);
  });
  if (question?.about === 'words' && report.asm && !accepted && action === 'save') noteWordWarning();
  settled.set(held, [correctionsIn(held.report), ...(action === 'accept' ? [] : [held.report.raw])]);
  refreshPanel();
  publishCurrent();
  return true;
}
