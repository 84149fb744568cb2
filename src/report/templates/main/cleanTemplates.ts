/*
 * Turns data of unknown shape into the doctor's own templates, with limits on counts and lengths.
 * The list is cut to its limit first, then each entry is rebuilt from known fields, its sections
 * through cleanSection. Incomplete templates are dropped last, so they still use up places within
 * the limit.
 */
import type { ReportTemplate, TemplateSection } from '../../../base/records/report.ts';
import { cut, fieldsOf, LONGEST_TEXT, listOf } from '../../main/cleanParts.ts';
import { LONGEST_GROUP, LONGEST_NAME, MOST_OWN_TEMPLATES, OWN_GROUP } from '../limits.ts';

const MOST_SECTIONS = 80;
const MOST_ALIASES = 8;
const LONGEST_HINT = 300;

function cleanSection(given: unknown): TemplateSection {
  const { t, x, k, hint, aliases } = fieldsOf(given);
  const section: TemplateSection = { t: cut(t, LONGEST_NAME), x: cut(x, LONGEST_TEXT) };
  // Any other kind is left out, and the section counts as an ordinary one.
  if (k === 'concl' || k === 'rec') section.k = k;
  if (typeof hint === 'string' && hint.trim()) section.hint = cut(hint.trim(), LONGEST_HINT);
  // Non-strings go before the slice, so they take no place among the aliases.
  if (Array.isArray(aliases))
    section.aliases = aliases
      .filter((alias) => typeof alias === 'string')
      .slice(0, MOST_ALIASES)
      .map((alias) => cut(alias, LONGEST_NAME));
  return section;
}

/** The doctor's own templates within their limits, without those that lack an id, a name or sections. */
export function cleanTemplates(list: unknown): ReportTemplate[] {
  return listOf(list, MOST_OWN_TEMPLATES)
    .map(fieldsOf)
    .map(({ id, group, name, sections }) => ({
      id: cut(id, LONGEST_NAME),
      group: cut(group, LONGEST_GROUP) || OWN_GROUP,
      name: cut(name, LONGEST_NAME),
      user: true as const,
      sections: listOf(sections, MOST_SECTIONS).map(cleanSection),
    }))
    .filter(({ id, name, sections }) => id && name && sections.length);
}
