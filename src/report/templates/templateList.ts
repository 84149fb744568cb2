/** The doctor's own part of the list of templates, and its changes. */
import type { ReportTemplate, TemplateSection } from '../../base/records/report.ts';
import { LONGEST_GROUP, LONGEST_NAME, OWN_GROUP } from './limits.ts';

export const ownOf = (templates: readonly ReportTemplate[]): ReportTemplate[] => templates.filter(({ user }) => user);

type Named = Pick<ReportTemplate, 'group' | 'name'>;

/** Group and name identify an own template. */
export const sameName = (a: Named, b: Named): boolean => a.group === b.group && a.name === b.name;

export interface NewTemplate {
  /** One from another computer has its own. */
  id?: string;
  name: string;
  sections: TemplateSection[];
  group?: string;
}

const newId = () => `user-${Date.now().toString(36)}${Math.random().toString(36).slice(2, 6)}`;

/** One of the same group and name is replaced and keeps its id. Either way the template is the last of the list. */
export function withTemplate(own: readonly ReportTemplate[], added: NewTemplate): ReportTemplate[] {
  const named = { name: added.name.slice(0, LONGEST_NAME), group: added.group?.slice(0, LONGEST_GROUP) || OWN_GROUP };
  const replaced = own.find((template) => sameName(template, named));
  return [
    ...own.filter((template) => template !== replaced),
    { id: replaced?.id ?? added.id ?? newId(), ...named, user: true, sections: added.sections },
  ];
}
