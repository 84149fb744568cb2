/** Text into the active section. The caller takes the undo step and marks the change. */
import { panelDocument } from '../elements/elements.ts';
import { reportEvents } from './extensions.ts';
import { exactText, htmlOf, type Piece, piecesOf } from './markup.ts';
import { continueText, fitAfter } from './phrases.ts';
import { sectionView } from './sections.ts';
import { activeSection, draftEditor, panel, shownReport } from './state.ts';

export const inputTarget = (): HTMLElement | undefined => draftEditor() ?? sectionView()?.said;

/** The selection, when both of its ends lie in the element. */
export function selectionIn(element: Element): Range | undefined {
  const selection = panelDocument().getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  return range && element.contains(range.commonAncestorContainer) ? range : undefined;
}

export function endOf(element: Element): Range {
  const range = panelDocument().createRange();
  range.selectNodeContents(element);
  range.collapse(false);
  return range;
}

/** In place of what the range holds; the range ends up right after it. */
export function putPieces(range: Range, pieces: readonly Piece[]): void {
  range.deleteContents();
  range.insertNode(range.createContextualFragment(htmlOf(pieces)));
  range.collapse(false);
}

const textIn = (part: Range): string => exactText(piecesOf(part.cloneContents()));

function textBehind(range: Range, target: Element): string {
  const after = range.cloneRange();
  after.collapse(false);
  after.setEnd(target, target.childNodes.length);
  return textIn(after);
}

/** The doctor has put the caret before other words. */
export function isCaretInText(): boolean {
  const target = inputTarget();
  const range = target && selectionIn(target);
  return Boolean(range && textBehind(range, target).trim());
}

/** At the caret, or at the end when the caret is elsewhere. Gives the text as inserted; undefined without a section. */
export function insertText(text: string, raw = false): string | undefined {
  const target = inputTarget();
  if (!target) return undefined;
  const range = selectionIn(target) ?? endOf(target);
  const before = range.cloneRange();
  before.collapse(true);
  before.setStart(target, 0);
  const fit = textBehind(range, target).trim() ? fitAfter : continueText;
  const inserted = raw ? text : fit(textIn(before), text);
  putPieces(range, [inserted]);
  target.normalize();
  // Those who follow a draft or the conclusion hear of it as of typing.
  if (draftEditor() || activeSection()?.k === 'concl') target.dispatchEvent(new Event('input', { bubbles: true }));
  return inserted;
}

/** Adds an insertion to the history of what was said. */
export function logText(said: string, inserted: string | undefined, title?: string): void {
  const report = shownReport();
  if (!report || !inserted?.trim() || draftEditor()) return;
  report.log.push({ k: 'text', at: Date.now(), sec: panel.active, text: said, ins: inserted, ...(title && { title }) });
  reportEvents.emit('logged', report);
}
