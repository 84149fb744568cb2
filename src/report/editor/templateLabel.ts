import type { ReportTemplate } from '../../base/records/report.ts';

/** As the list of templates names it. */
export function templateLabel(template: ReportTemplate | undefined): string {
  if (!template) return 'не выбран';
  return template.user ? template.name : `${template.group} · ${template.name}`;
}
