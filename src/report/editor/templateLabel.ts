import type { ReportTemplate } from '../../base/records/report.ts';
import { panel } from './state.ts';

/** As the list of templates names it. Folders of Word files may hold two of one name. */
export function templateLabel(template: ReportTemplate | undefined): string {
  if (!template) return 'не выбран';
  const { user, group, name } = template;
  const isAlone = panel.templates.filter((one) => one.user && one.name === name).length < 2;
  return user && isAlone ? name : `${group} · ${name}`;
}
