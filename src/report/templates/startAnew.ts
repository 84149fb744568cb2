/** A report begun anew, from another template or from its own. */
import { change } from '../document/changes.ts';
import { firstSection, newReport, noVoice, type OpenReport } from '../editor/openReport.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { renderTemplateName } from '../editor/sections.ts';
import { hasWork } from '../editor/sectionText.ts';
import { panel, shownReport, shownTemplate, templateById } from '../editor/state.ts';
import { confirm } from '../elements/dialogs.ts';
import { tell, ui } from '../elements/elements.ts';
import { isAtRest } from '../review/draftState.ts';

/**
 * Puts a blank report in place of the shown one, built either on another template or on the same
 * one. applyTemplate asks only when work would be lost and it is not forced, while restart asks
 * each time. Both compare panel.shown with the study they began with once the answer is in,
 * because another may have come up during the wait. Only then do they pass a complete new report
 * to replaceReport, which needs a shown study.
 */
function replaceReport(report: OpenReport): void {
  panel.shown!.switchedFrom = undefined;
  Object.assign(panel, { active: firstSection(report), chosen: false });
  change(panel.shown!, (before) => {
    // Object.assign only adds or overwrites, so a field that the new report lacks would survive
    // from the old one without this.
    for (const name of Object.keys(before)) delete before[name as keyof OpenReport];
    Object.assign(before, report);
  });
  ui.sections.scrollTop = 0;
  renderTemplateName();
  reportEvents.emit('replaced');
}

export function shownHasWork(): boolean {
  const report = shownReport();
  return report !== undefined && hasWork(report, shownTemplate());
}

/** The free dictation stays. Unless forced, the doctor is asked before any work is lost. */
export async function applyTemplate(id: string, force = false): Promise<void> {
  const [template, held] = [templateById(id), panel.shown];
  if (!template || !held) return;
  const question = 'Начать описание заново по другому шаблону? Набранный текст и вставленные измерения будут стёрты.';
  if (!force && shownHasWork() && !(await confirm(question, 'Начать заново'))) return;
  if (panel.shown !== held) return;
  const { raw, rawMarkup, voiceConflicts, openOrders } = held.report;
  // The four kept fields come after the spread, so they win over the blank ones of newReport.
  replaceReport({ ...newReport(template), raw, rawMarkup, voiceConflicts, openOrders });
}

export const canRestart = (): boolean => shownTemplate() !== undefined && isAtRest();

export async function restart(): Promise<void> {
  const before = panel.shown;
  if (!canRestart()) return;
  const question =
    'Начать описание заново? Текст, черновик AI и вставленные в описание измерения будут очищены. Выбранный шаблон сохранится. Вернуть текст можно кнопкой «Отменить».';
  // The draft may have left its rest while the question was open, so canRestart is asked again.
  if (!(await confirm(question, 'Начать заново')) || panel.shown !== before || !canRestart()) return;
  // The voice state hangs on the study and not on its report, so replaceReport would leave it as
  // it was.
  before!.voice = noVoice();
  replaceReport(newReport(shownTemplate()));
  tell('Описание начато заново. Вернуть прежнее можно кнопкой «Отменить»');
}
