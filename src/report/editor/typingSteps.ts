/**
 * Typing takes undo steps of its own, and the keys of undo and redo go through the panel's steps. The browser's own undo
 * knows only the elements on the screen, which are built anew with every step.
 */
import { commonEnds } from '../../base/commonEnds.ts';
import { panelDocument, ui } from '../elements/elements.ts';
import { selectionIn } from './insertText.ts';
import { sectionAt, sectionView } from './sections.ts';
import { draftEditor } from './state.ts';
import { lastStep, redoLast, snapshot, undoLast } from './undo.ts';

/** A pause after which typing begins a new step. */
const PAUSE_MS = 1500;

/** The fields that hold the report's text. */
const FIELDS = '.rep-part, .rep-title, .rep-raw';
const fieldAt = (target: EventTarget | null) => (target as Element | null)?.closest?.<HTMLElement>(FIELDS) ?? null;

let typing = { field: null as HTMLElement | null, deletes: false, at: 0, step: undefined as unknown };

/** Before the text changes. A run of letters is one step, and so is a run of deletions. */
function noteTyping(field: HTMLElement, inputType: string): void {
  const deletes = inputType.startsWith('delete');
  const goesOn =
    typing.field === field &&
    typing.deletes === deletes &&
    Date.now() - typing.at < PAUSE_MS &&
    typing.step === lastStep() &&
    /^(?:insertText|insertCompositionText|insertLineBreak|insertParagraph|deleteContent)/.test(inputType);
  if (!goesOn) snapshot();
  typing = { field, deletes, at: Date.now(), step: lastStep() };
}

/** Finds the field again after the sections were built anew. */
function finderOf(field: HTMLElement): () => HTMLElement | null | undefined {
  const index = sectionAt(field);
  if (index < 0) return () => field;
  if (field === draftEditor(index)) return () => draftEditor(index);
  const part = (['said', 'tpl', 'title'] as const).find((name) => sectionView(index)?.[name] === field);
  return () => part && sectionView(index)?.[part];
}

const textIn = (field: HTMLElement) => (field as HTMLTextAreaElement).value ?? field.textContent ?? '';

function placeCaret(field: HTMLElement, offset: number): void {
  field.focus({ preventScroll: true });
  if ('setSelectionRange' in field) {
    (field as HTMLTextAreaElement).setSelectionRange(offset, offset);
    return;
  }
  const walker = panelDocument().createTreeWalker(field, NodeFilter.SHOW_TEXT);
  let left = offset;
  while (walker.nextNode()) {
    const { length } = walker.currentNode as Text;
    const isEditable = !walker.currentNode.parentElement?.closest('.rslot, .rch');
    if (left <= length && isEditable) {
      panelDocument().getSelection()?.collapse(walker.currentNode, left);
      return;
    }
    left = Math.max(0, left - length);
  }
  panelDocument().getSelection()?.selectAllChildren(field);
  panelDocument().getSelection()?.collapseToEnd();
}

/** How many characters stand before the caret. */
function caretIn(field: HTMLElement): number {
  if ('selectionStart' in field) return Number(field.selectionStart);
  const caret = selectionIn(field)?.cloneRange();
  caret?.setStart(field, 0);
  return caret?.toString().length ?? 0;
}

/** The caret stays behind the same words: what comes was not written here. */
export function keepingPlace(draw: () => void): void {
  const field = fieldAt(panelDocument().activeElement);
  const find = field && finderOf(field);
  const [offset, before] = field ? [caretIn(field), textIn(field)] : [0, ''];
  draw();
  const now = find?.();
  if (!now?.isConnected) return;
  const after = textIn(now);
  const { head } = commonEnds(before, after);
  placeCaret(now, offset <= head ? offset : Math.max(head, after.length - before.length + offset));
}

/** The caret stays in the doctor's field, behind what came or went there. */
function keepingCaret(step: () => void): void {
  const field = fieldAt(panelDocument().activeElement);
  const find = field && finderOf(field);
  const before = field ? textIn(field) : '';
  step();
  if (!find) return;
  // With the draft its fields come and go. Outside the panel's fields the next key would be the viewer's.
  const others = [ui.root.querySelector<HTMLElement>('.rep-raw'), draftEditor(), sectionView()?.said];
  const now = [find(), ...others].find((one) => one?.isConnected && one.checkVisibility());
  if (!now) return;
  const after = textIn(now);
  placeCaret(now, after.length - commonEnds(before, after).end);
}

function beforeInput(event: InputEvent): void {
  const field = fieldAt(event.target);
  if (!field) return;
  const { inputType } = event;
  if (inputType === 'historyUndo' || inputType === 'historyRedo') {
    event.preventDefault();
    keepingCaret(inputType === 'historyUndo' ? undoLast : redoLast);
  } else if (!inputType.startsWith('format')) noteTyping(field, inputType);
}

/** By the key's place, as the letters of another keyboard layout differ. */
function keydown(event: KeyboardEvent): void {
  const { code, shiftKey, altKey } = event;
  if (altKey || !(event.ctrlKey || event.metaKey) || !['KeyZ', 'KeyY'].includes(code)) return;
  const target = event.target as HTMLElement;
  if (!fieldAt(target) && target.matches('input, textarea, select')) return;
  event.preventDefault();
  event.stopPropagation();
  keepingCaret(code === 'KeyZ' && !shiftKey ? undoLast : redoLast);
}

export function startTypingSteps(): void {
  // Before the sections' own listener, which may make the change itself.
  ui.root.addEventListener('beforeinput', beforeInput, true);
  ui.root.addEventListener('keydown', keydown);
}
