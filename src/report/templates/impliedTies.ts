/**
 * What a finding says without words of its own: after a cholecystectomy there is no gallbladder, and a haematoma is a
 * haemorrhage. So ready sentences that deny it are tied to the finding, in whichever section and template they stand.
 */
import type { ReportTemplate, TemplateSection } from '../../base/records/report.ts';
import { escapePattern } from '../../base/wordEdges.ts';
import implied from './implied.json';

/** "Title: words": both are beginnings, of the section's title and anywhere in its text. Either may be missing. */
interface Place {
  title: string;
  words: string;
}

const placeOf = (text: string): Place => {
  const [title = '', words = ''] = text.includes(': ') ? text.split(': ') : ['', text];
  return { title, words };
};

/** Dictated words have е as well as ё. */
const spellings = (word: string): string[] => [...new Set([word, word.replaceAll('ё', /* no-i18n */ 'е')])];

const RULES = implied.map(({ said, denies }) => ({
  said: said.map(placeOf).flatMap(({ title, words }) => spellings(words).map((word) => `${title}: ${word}`)),
  denied: denies.map(placeOf).map(({ title, words }) => ({ title, words: new RegExp(escapePattern(words), 'gi') })),
}));

/** As the text has them: the first word of a sentence has a capital. */
const deniedIn = ({ t, x }: TemplateSection, { title, words }: { title: string; words: RegExp }): string[] =>
  t.startsWith(title) ? [...new Set(x.match(words) ?? [])] : [];

function impliedTies(section: TemplateSection): string[] {
  if (section.k || !section.x) return [];
  return RULES.flatMap(({ said, denied }) => {
    const words = denied.flatMap((place) => deniedIn(section, place));
    return said.flatMap((finding) => words.map((word) => (word ? `${finding}: ${word}` : finding)));
  });
}

export const withImpliedTies = (template: ReportTemplate): ReportTemplate => ({
  ...template,
  sections: template.sections.map((section) => {
    const ties = [...(section.ties ?? []), ...impliedTies(section)];
    return ties.length ? { ...section, ties } : section;
  }),
});
