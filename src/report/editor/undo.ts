/** Undo and redo, for each study's report by itself. Whoever changes a report takes a snapshot before. */
import { tell } from '../elements/elements.ts';
import { reportEvents } from './extensions.ts';
import { firstSection, type OpenReport } from './openReport.ts';
import { changed } from './saving.ts';
import { collect, renderSections, renderTemplateName } from './sections.ts';
import { panel, type StudyReport } from './state.ts';

const MOST_STEPS = 60;

interface Step {
  active: number;
  report: OpenReport;
}

interface Steps {
  done: Step[];
  undone: Step[];
}

const stepsOf = new WeakMap<StudyReport, Steps>();

/** What the panel shows now. */
function present({ report }: StudyReport): Step {
  collect();
  return { active: panel.active, report: structuredClone(report) };
}

export function snapshot(of = panel.shown): void {
  if (!of) return;
  const step =
    of === panel.shown ? present(of) : { active: firstSection(of.report), report: structuredClone(of.report) };
  const done = [...(stepsOf.get(of)?.done ?? []), step].slice(-MOST_STEPS);
  stepsOf.set(of, { done, undone: [] });
}

/** Changes with every step, so that whoever groups several changes into one knows whether theirs is still the last. */
export const lastStep = (): unknown => panel.shown && stepsOf.get(panel.shown)?.done.at(-1);

export const forgetSteps = (of: StudyReport): boolean => stepsOf.delete(of);

/** Draws the shown report after it got other content as a whole. */
export function drawReplaced(report: OpenReport): void {
  renderSections();
  renderTemplateName();
  reportEvents.emit('replaced', report);
}

/** The present state goes onto the other list, so that the way back is always open. */
function go(from: keyof Steps, onto: keyof Steps): boolean {
  const { shown } = panel;
  const steps = shown && stepsOf.get(shown);
  const step = steps?.[from].pop();
  if (!shown || !steps || !step) return false;
  steps[onto].push(present(shown));
  // The recordings no longer belong to the text. The record stays the same one: dictation may be writing into it.
  const { report } = shown;
  Object.assign(report, step.report, { takes: [], voiceRaw: undefined, keepTpl: report.keepTpl });
  panel.active = step.active;
  drawReplaced(report);
  changed();
  return true;
}

export const undoLast = (): void =>
  tell(go('done', 'undone') ? 'Последнее действие в описании отменено' : 'Отменять в описании нечего');

export const redoLast = (): void =>
  tell(go('undone', 'done') ? 'Отменённое действие возвращено' : 'Возвращать в описании нечего');
