/** Drafts from free dictation in the report panel: their assembly, their review, and taking them in. */
import './review.css';
import { canUseCloud, cloudEvents, refreshCloud } from '../cloud/availability.ts';
import { withoutPatient } from '../drafting/patientNamed.ts';
import { extensions, onPanelChange, refreshPanel, reportEvents } from '../editor/extensions.ts';
import { textOf } from '../editor/markup.ts';
import { sectionAt } from '../editor/sections.ts';
import { shownReport } from '../editor/state.ts';
import { panelDocument, ui } from '../elements/elements.ts';
import { assemble, tellFinished } from './assemble.ts';
import { drawAssemblyControls, startAssemblyControls } from './assemblyControls.ts';
import { impressionChanged, noteEdit } from './conclusion.ts';
import { drawBox, startBox } from './dictationBox.ts';
import { canAssemble, drafting, isAssembling, problems } from './draftState.ts';
import { collectEditors, drawIntoNewSections, editorOf } from './draftView.ts';
import { asmCheck } from './keptDraft.ts';
import { doubtOfMark, isSpineReport, markedText } from './marks.ts';
import { whyHeld } from './questions.ts';
import { decideDoubt } from './reviewActions.ts';
import { drawOriginal } from './sourceView.ts';
import { asmDone, takeDraft } from './takeDraft.ts';

/** Runs before the editor's own listener, which saves and redraws. */
function onInput({ target }: Event): void {
  const report = shownReport();
  const index = sectionAt(target as Node);
  const section = report?.sections[index];
  drafting.confirmation = null;
  if (!section) return;
  if (report.asm && editorOf(index) === target) {
    collectEditors(report);
    noteEdit(report, report.asm, index);
    asmCheck(report.asm);
  } else if (section.impressionInput && (target as Element).matches('.rep-part')) section.impressionEdited = true;
}

/** The marks of a spine report follow the text, but not under the caret. */
function markAnew({ target }: Event): void {
  const report = shownReport();
  const index = sectionAt(target as Node);
  const editor = editorOf(index);
  // An editor also loses the focus when its window does, or when it is taken out of the page.
  if (!report?.asm || editor !== target || !editor || !isSpineReport(report) || !panelDocument().hasFocus()) return;
  const marked = editor.cloneNode() as HTMLElement;
  marked.append(...markedText(report, report.asm, index, textOf(editor)));
  if (marked.innerHTML !== editor.innerHTML) editor.replaceChildren(...marked.childNodes);
}

function swapOnClick(click: MouseEvent): void {
  const doubt = doubtOfMark.get(click.target as Element);
  if (!doubt || panelDocument().getSelection()?.toString()) return;
  click.preventDefault();
  decideDoubt(doubt, 'swap');
}

export function startDrafts(): void {
  extensions.drafts = {
    get assembling() {
      return isAssembling();
    },
    get asking() {
      return drafting.asking;
    },
    get canAssemble() {
      return canAssemble();
    },
    assemble: () => void assemble(!canUseCloud()),
    assembleLocally: () => void assemble(true),
    drop: () => isAssembling() || asmDone(false),
    withoutPatient,
    editorOf,
    isStale: (report) => impressionChanged(report),
    whyHeld,
    takeDraft,
  };
  startAssemblyControls();
  startBox();
  for (const draw of [drawBox, drawOriginal, drawAssemblyControls]) onPanelChange(draw);

  reportEvents.on('sectionsDrawn', drawIntoNewSections);
  // Once the report is shown as a whole.
  reportEvents.on('sectionsDrawn', () => queueMicrotask(tellFinished));
  reportEvents.on('collecting', collectEditors);
  reportEvents.on('sectionClick', swapOnClick);
  reportEvents.on('dictated', (report) => problems.delete(report));
  reportEvents.on('loaded', ({ asm }) => asm && asm.warn.meaning === undefined && asmCheck(asm));
  reportEvents.on('panelShown', () => void refreshCloud());
  cloudEvents.on('answered', refreshPanel);
  ui.sections.addEventListener('input', onInput, true);
  ui.sections.addEventListener('focusout', markAnew);
}
