/** The free dictation: what was said in any order, a line for each phrase, until a draft is made of it. */
import { change, send } from '../document/changes.ts';
import { contentOf } from '../document/schema.ts';
import { ui } from '../elements/elements.ts';
import { appendPhrase } from './phrases.ts';
import type { Slot } from './slot.ts';
import { panel, shownReport } from './state.ts';

function showEnd(): void {
  const field = ui.sections.querySelector('.rep-raw')!;
  field.scrollTop = field.scrollHeight;
}

function setRaw(raw: string): void {
  panel.isAtCaret = false;
  change(panel.shown!, (report) => Object.assign(report, { raw }));
  showEnd();
}

export const addPhrase = (phrase: string): void => setRaw(appendPhrase(shownReport()!.raw, phrase));

/** False where a draft was made of it already, or nothing changes. */
export function changeRaw(change: (raw: string) => string | undefined): boolean {
  const { raw, asm } = shownReport()!;
  const changed = asm ? undefined : change(raw);
  if (changed !== undefined) setRaw(changed);
  return changed !== undefined;
}

/** A measured number, on the line of the last phrase. */
export function addToPhrase(size: Slot): void {
  const { doc, tr } = panel.shown!.state;
  const { raw } = shownReport()!;
  const end = doc.firstChild!.nodeSize - 1;
  // «Миома», a new paragraph, and then its size.
  const blanks = raw.length - raw.replace(/[\s.]+$/, '').length;
  send(panel.shown!, tr.replaceWith(end - blanks, end, contentOf([' ', size])));
  showEnd();
}

export function addMark(mark: string): void {
  const raw = shownReport()!.raw.trimEnd();
  if (raw && !raw.endsWith(mark)) setRaw(raw + mark);
}
