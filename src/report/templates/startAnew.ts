/** A report begun anew, from another template or from its own. */
import { extensions, isBusy } from '../editor/extensions.ts';
import { firstSection, newReport, type OpenReport } from '../editor/openReport.ts';
import { changed } from '../editor/saving.ts';
import { collect } from '../editor/sections.ts';
import { hasWork } from '../editor/sectionText.ts';
import { panel, shownReport, shownTemplate, templateById } from '../editor/state.ts';
import { drawReplaced, snapshot } from '../editor/undo.ts';
import { confirm } from '../elements/dialogs.ts';
import { tell, ui } from '../elements/elements.ts';

function replaceReport(report: OpenReport): void {
  snapshot();
  panel.shown!.report = report;
  Object.assign(panel, { active: firstSection(report), chosen: false });
  ui.sections.scrollTop = 0;
  drawReplaced(report);
  changed();
}

export function shownHasWork(): boolean {
  collect();
  const report = shownReport();
  return report !== undefined && hasWork(report, shownTemplate());
}

/** The free dictation stays. Unless forced, the doctor is asked before any work is lost. */
export async function applyTemplate(id: string, force = false): Promise<void> {
  const [template, before] = [templateById(id), shownReport()];
  if (!template || !before) return;
  const question = 'Начать описание заново по другому шаблону? Набранный текст и вставленные измерения будут стёрты.';
  if (!force && shownHasWork() && !(await confirm(question, 'Начать заново'))) return;
  if (shownReport() !== before) return;
  const { raw, voiceConflicts, alt, third } = before;
  replaceReport({ ...newReport(template), raw, voiceConflicts, alt, third });
}

export const canRestart = (): boolean => shownTemplate() !== undefined && !isBusy();

export async function restart(): Promise<void> {
  const before = shownReport();
  if (!canRestart() || extensions.drafts?.asking) return;
  const question =
    'Начать описание заново? Текст, черновик AI и вставленные в описание измерения будут очищены. Выбранный шаблон сохранится. Вернуть текст можно кнопкой «Отменить».';
  if (!(await confirm(question, 'Начать заново')) || shownReport() !== before || !canRestart()) return;
  replaceReport(newReport(shownTemplate()));
  tell('Описание начато заново. Вернуть прежнее можно кнопкой «Отменить»');
}
