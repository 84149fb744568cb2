/** One stack of steps for all studies of the window. Typing takes no step; every other change does, before it is made. */
import { tell } from '../elements/elements.ts';
import { reportEvents } from './extensions.ts';
import type { OpenReport } from './openReport.ts';
import { changed } from './saving.ts';
import { collect, renderSections, renderTemplateName } from './sections.ts';
import { panel, type StudyReport } from './state.ts';

const MOST_STEPS = 60;

interface Step {
  of: StudyReport;
  active: number;
  report: OpenReport;
}

let steps: Step[] = [];

export function snapshot(): void {
  const { shown, active } = panel;
  if (!shown) return;
  collect();
  steps = [...steps, { of: shown, active, report: structuredClone(shown.report) }].slice(-MOST_STEPS);
}

export function forgetSteps(of: StudyReport): void {
  steps = steps.filter((step) => step.of !== of);
}

/** Draws the shown report after it got other content as a whole. */
export function drawReplaced(report: OpenReport): void {
  renderTemplateName();
  renderSections();
  reportEvents.emit('replaced', report);
}

export function undoLast(): void {
  const step = steps.pop();
  if (!step || step.of !== panel.shown) {
    tell('Отменять в описании нечего');
    return;
  }
  // The recordings no longer belong to the text. The record stays the same one: dictation may be writing into it.
  const { report } = step.of;
  Object.assign(report, step.report, { takes: [], voiceRaw: undefined, keepTpl: report.keepTpl });
  panel.active = step.active;
  drawReplaced(report);
  changed();
  tell('Последнее действие в описании отменено');
}
