/** The templates that come with the program. */
import type { ReportTemplate, TemplateSection } from '../../base/records/report.ts';
import headings from './headings.json';
import templates from './templates.json';
import variants from './variants.json';

/** A study of one side, or of regions that are often examined together, says the same in a few other words. */
interface Variant extends Omit<ReportTemplate, 'sections'> {
  /** Ids. What the first one has no section for comes from the next. */
  of: string[];
  instead: [words: string, others: string][];
  /** What none of them has. */
  sections?: TemplateSection[];
}

const BASE = templates as ReportTemplate[];
const REST = /* no-i18n */ 'Дополнительно';

function made({ of, instead, sections: added = [], ...named }: Variant): ReportTemplate {
  const [first, ...others] = of.map((id) => BASE.find((one) => one.id === id)!.sections);
  const more = [...others.flat(), ...added].filter(({ t }) => !first!.some((one) => one.t === t));
  const sections = first!.flatMap((section) => (section.t === REST ? [...more, section] : section));
  const names = new Set(sections.map(({ t }) => t));
  /** Each leads to one section. */
  const isFree = (name: string) => !names.has(name) && names.add(name);
  const reworded = (text: string) => instead.reduce((now, [words, others]) => now.replace(words, others), text);
  return {
    ...named,
    sections: sections.map((one) => ({
      ...one,
      x: reworded(one.x),
      ...(one.aliases && { aliases: one.aliases.filter(isFree) }),
    })),
  };
}

const MADE = /* no-i18n */ ' выполнена';

/** «МРТ головного мозга и гипофиза»: the sections of the first tell of both, and the heading has to name both. */
function headed([id, name, more]: [id: string, name: string, more: string]): ReportTemplate {
  const { group } = BASE.find((one) => one.id === id)!;
  const own = `${id}${more.replaceAll(' ', '-').toLowerCase()}`;
  return made({ id: own, group, name, of: [id], instead: [[MADE, more + MADE]] });
}

export const builtInTemplates: ReportTemplate[] = [
  ...BASE,
  ...(variants as Variant[]).map(made),
  ...(headings as Parameters<typeof headed>[0][]).map(headed),
];
