/** Titles, sections and number slots of the shown report, from which the doctor makes a template. */
import { confirmedContent } from '../assistant/column/inReport.ts';
import { setLive } from '../assistant/column/liveDraft.ts';
import { asOneStep, change, send } from '../document/changes.ts';
import { contentOf } from '../document/schema.ts';
import { caret, placeOf } from '../document/view.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';
import { TITLES } from '../plainReport.ts';
import type { OpenReport } from './openReport.ts';
import { drawSections, reveal, sectionBlock } from './sections.ts';
import { BLANK_SLOT } from './slot.ts';
import { isDrafted, panel, shownReport } from './state.ts';

export function setEditing(on: boolean): void {
  panel.editing = on;
  drawSections();
}

/** The history names sections by their place. */
function moveLog(report: OpenReport, from: number, by: number): void {
  report.log = report.log.map((entry) => (entry.sec >= from ? { ...entry, sec: entry.sec + by } : entry));
}

export function removeSection(index: number): void {
  asOneStep(() => {
    // The open finding would go on in another section.
    if (confirmedContent()?.section === index) setLive(null, 'restarted');
    if (panel.active > index) panel.active--;
    change(panel.shown!, (report) => {
      report.sections.splice(index, 1);
      report.log = report.log.filter(({ sec }) => sec !== index);
      moveLog(report, index, -1);
    });
  });
}

/** At the end of the description. */
export function addSection(): void {
  const report = shownReport();
  if (!report || report.asm) return;
  const closing = report.sections.findIndex(({ k }) => k);
  const index = closing < 0 ? report.sections.length : closing;
  change(panel.shown!, (changed) => {
    changed.sections.splice(index, 0, { t: TITLES.added, said: '', tpl: '', off: false });
    moveLog(changed, index, 1);
  });
  Object.assign(panel, { active: index, chosen: true });
  drawSections();
  reveal(sectionBlock());
}

export function addSlot(): void {
  const part = placeOf(panel.active, 'ready');
  if (isDrafted()) {
    tell(DRAFT_FIRST);
    return;
  }
  if (!part) return;
  const at = caret();
  const isIn = at && at.from >= part.from && at.to <= part.to;
  const { tr } = panel.shown!.state;
  send(panel.shown!, tr.insert(isIn ? at.to : part.to, contentOf(isIn ? [BLANK_SLOT] : [' ', BLANK_SLOT])));
}
