/** Drafts inside the sections: the assistant's blocks, and an editor for each section that the assembled draft changes. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { type AssistantDraft, extensions, refreshPanel } from '../editor/extensions.ts';
import { textOf } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { sectionFor, sectionView } from '../editor/sections.ts';
import { shownReport } from '../editor/state.ts';
import { panelDocument, ui, words } from '../elements/elements.ts';
import { markedText } from './marks.ts';

/** The editors by section index, and the draft that they show: undo may have put another one in its place. */
const editors = new Map<number, HTMLElement>();
let drawn: KeptDraft | null = null;

export const editorOf = (index: number): HTMLElement | null => editors.get(index) ?? null;

export function collectEditors({ asm }: OpenReport): void {
  if (asm && asm === drawn) for (const [index, editor] of editors) asm.secs[index] = textOf(editor);
}

function addBlock(index: number, block: HTMLElement, ...marks: string[]): void {
  const view = sectionView(index);
  block.classList.add('rep-draft');
  view?.said.after(block);
  view?.block.classList.add(...marks);
}

export function insertDraftEditor(report: OpenReport, draft: KeptDraft, index: number): void {
  const editor = el(
    'div',
    {
      className: 'rep-part rep-draft-editor no-i18n',
      contentEditable: 'true',
      role: 'textbox',
      ariaMultiLine: 'true',
      ariaLabel: report.sections[index]!.t,
      lang: 'ru',
      spellcheck: true,
    },
    ...markedText(report, draft, index, draft.secs[index] ?? ''),
  );
  editor.dataset.placeholder = T('Вставьте или введите текст');
  editors.set(index, editor);
  addBlock(index, editor, 'assembled');
}

const link = (label: string, onclick: () => void) =>
  el('button', { type: 'button', className: 'link', onclick }, label);

function drawAssistant({ sections }: OpenReport, { names, view, concl }: AssistantDraft): void {
  addBlock(sectionFor(names), el('div', {}, view), 'has-draft');
  if (!concl) return;
  const { ok, accept, remove } = concl;
  for (const [kind, text] of Object.entries({ concl: concl.text, rec: concl.rec })) {
    const index = sections.findIndex(({ k }) => k === kind);
    if (index < 0 || !text) continue;
    const links = ok
      ? [link('убрать', remove)]
      : kind === 'concl'
        ? [link('принять', accept), link('убрать', remove)]
        : [];
    const label = el('header', {}, el('span', {}, ok ? 'Принято вами' : 'Вариант по вашему выбору'), ...links);
    const wording = ok
      ? words(text)
      : el('span', { className: 'rep-offered', title: 'Щелчок принимает этот вариант', onclick: accept }, words(text));
    addBlock(index, el('div', {}, label, wording), 'has-draft', ...(ok ? ['draft-covers'] : []));
  }
}

/** After the sections were built anew: whatever stood in them is gone, and the draft's text holds. */
export function drawIntoNewSections(): void {
  editors.clear();
  drawDraft();
}

/** With `keepFocused` the editor that the doctor is typing in stays as it is. */
export function drawDraft(keepFocused = false): void {
  const report = shownReport();
  const draft = report?.asm ?? null;
  if (report) collectEditors(report);
  const kept = keepFocused && draft === drawn ? panelDocument().activeElement : null;
  for (const [index, editor] of editors) if (editor !== kept) editors.delete(index);
  for (const block of ui.sections.querySelectorAll('.rep-draft'))
    if (![...editors.values()].includes(block as HTMLElement)) block.remove();
  for (const section of ui.sections.children) section.classList.remove('has-draft', 'draft-covers', 'assembled');
  drawn = draft;

  const assisted = report && extensions.assistant?.draft();
  if (assisted) drawAssistant(report, assisted);
  if (report && draft)
    for (const index of report.sections.keys()) {
      if (editors.has(index)) sectionView(index)?.block.classList.add('assembled');
      else if (index in draft.secs) insertDraftEditor(report, draft, index);
    }
  refreshPanel();
}
