/** Titles, sections and number slots of the shown report, from which the doctor makes a template. */
import { DRAFT_FIRST, tell } from '../elements/elements.ts';
import { TITLES } from '../plainReport.ts';
import { endOf, putPieces, selectionIn } from './insertText.ts';
import { changed } from './saving.ts';
import { collect, renderSections, reveal, sectionView } from './sections.ts';
import { BLANK_SLOT } from './slot.ts';
import { draftEditor, panel, shownReport } from './state.ts';
import { snapshot } from './undo.ts';

export function setEditing(on: boolean): void {
  collect();
  panel.editing = on;
  renderSections();
}

export function removeSection(index: number): void {
  const report = shownReport();
  if (!report?.sections[index] || report.asm || !panel.editing) return;
  snapshot();
  report.sections.splice(index, 1);
  // The history names sections by their place.
  report.log = report.log
    .filter(({ sec }) => sec !== index)
    .map((entry) => (entry.sec > index ? { ...entry, sec: entry.sec - 1 } : entry));
  if (panel.active > index) panel.active--;
  renderSections();
  changed();
}

/** At the end of the description. */
export function addSection(): void {
  const report = shownReport();
  if (!report || report.asm) return;
  snapshot();
  const closing = report.sections.findIndex(({ k }) => k);
  const index = closing < 0 ? report.sections.length : closing;
  report.sections.splice(index, 0, { t: TITLES.added, said: '', tpl: '', off: false });
  for (const entry of report.log) if (entry.sec >= index) entry.sec++;
  Object.assign(panel, { active: index, chosen: true });
  renderSections();
  reveal(sectionView()?.block);
  changed();
}

export function addSlot(): void {
  const part = sectionView()?.tpl;
  if (draftEditor()) {
    tell(DRAFT_FIRST);
    return;
  }
  if (!part) return;
  snapshot();
  const caret = selectionIn(part);
  caret?.collapse(false);
  putPieces(caret ?? endOf(part), caret ? [BLANK_SLOT] : [' ', BLANK_SLOT]);
  part.classList.remove('unused');
  changed();
}
