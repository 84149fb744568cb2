/** What sections are about, by their names: from all templates, the assistant's knowledge and the shipped examples. */
import type { KbRegion, KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import type { ReportTemplate } from '../../../base/records/report.ts';
import examples from '../routing-examples.json';
import { isNameless } from '../sections.ts';
import { stemsOf } from './cues.ts';

export interface Knowledge {
  text: string;
  /** A whole finding, as it is said; otherwise a text that names structures. */
  finding: boolean;
}

/** By the stems of the section's name. */
export type Vocabulary = ReadonlyMap<string, Knowledge[]>;

export const nameKey = (name: string): string => ` ${stemsOf(name).join(' ')} `;

/** What an option such as «икроножная мышца» says when it leads to another section than its finding. */
const optionsOf = ({ pathologies }: KbRegion): [section: string, text: string][] =>
  pathologies.flatMap(({ signs }) =>
    signs.flatMap(({ options }) =>
      options.flatMap(({ section, c, kw = [] }) =>
        section ? [c, ...kw].map((text): [string, string] => [section, text]) : [],
      ),
    ),
  );

export function vocabularyOf(
  templates: readonly ReportTemplate[],
  { regions }: Pick<KnowledgeBase, 'regions'>,
): Vocabulary {
  const known = new Map<string, Knowledge[]>();
  const add = (name: string, text: string, finding: boolean) => {
    const key = nameKey(name);
    if (!known.has(key)) known.set(key, []);
    if (text && !known.get(key)!.some((one) => one.text === text)) known.get(key)!.push({ text, finding });
  };
  for (const { group, sections } of templates)
    for (const { t, k, aliases = [], x } of sections) {
      if (k || isNameless(t)) continue;
      const names = [t, ...aliases];
      for (const name of names) for (const text of [...names, x]) add(name, text, false);
      // «Малый таз» of a whole body holds what the pelvis' own templates describe.
      for (const text of names) add(group, text, false);
    }
  for (const region of Object.values(regions)) {
    for (const { section, say } of region.pathologies) for (const text of say) add(section, text, true);
    for (const [section, text] of optionsOf(region)) add(section, text, false);
  }
  for (const [title, phrases] of Object.entries(examples)) for (const text of phrases) add(title, text, true);
  return known;
}
