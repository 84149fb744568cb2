import { isRecord } from '../../../base/isRecord.ts';
import type { KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import type { ReportTemplate } from '../../../base/records/report.ts';
import { distinct, dWords } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import templates from '../../templates/templates.json';
import { termsFor } from '../messages.ts';
import { isOrdinary } from '../ordinaryWords.ts';
import terms from '../terms.json';
import { stem, stemsOf } from './words.ts';

/** The medical words that the comparison of heard and mended words knows, as stems. */
export interface Dictionary {
  /** The terms of the template's region, and those of them that have five letters or more. */
  terms: ReadonlySet<string>;
  longTerms: string[];
  /** Whether a word stands anywhere in the shipped terms, templates or knowledge base. */
  known(word: string): boolean;
}

const longStems = (text: string): string[] =>
  distinct(dWords(text))
    .filter(({ length }) => length >= 5)
    .map(stem);

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return Array.isArray(value) || isRecord(value) ? Object.values(value).flatMap(textsIn) : [];
}

const lexicons = new WeakMap<KnowledgeBase, Set<string>>();

function lexiconOf(kb: KnowledgeBase): Set<string> {
  let lexicon = lexicons.get(kb);
  if (!lexicon) {
    const headings = (templates as ReportTemplate[]).map(({ name, sections }) => [
      name,
      sections.map(({ t, hint }) => [t, hint]),
    ]);
    lexicon = new Set(longStems(textsIn([terms, headings, kb.regions]).join(' ')));
    lexicons.set(kb, lexicon);
  }
  return lexicon;
}

/** «корень», «корни» and «корне» have less in common than longer words. */
const root = (word: string): string =>
  word.length > 6 ? stem(word) : word.replace(/(?<=...)(?:[аеиоуыюяьй]+|[ая][хм]|[оеё][мвй])$/, '');

let shippedWords: Set<string> | undefined;

/** Whether reports are written with a word, which so is hardly another one misheard. */
export function isTemplateWord(word: string): boolean {
  shippedWords ??= new Set(
    dWords(textsIn([terms, templates]).join(' '))
      .filter(({ length }) => length >= 4)
      .map(root),
  );
  return shippedWords.has(root(word)) || isOrdinary(word);
}

/** «почек» and «почках», «связок» and «связка». */
const withoutFleetingVowel = (word: string): string => word.replace(/[ео](?=[кнр]$)/, '');

/** Whether another word was written for one that is no misheard word, as it stands in the shipped templates. */
export function isOtherTerm(heard: string, written: string): boolean {
  const [one, other] = [stem(heard), stem(written)];
  const common = [...one].findIndex((letter, i) => letter !== other[i]);
  const isOneRoot = common < 0 || common >= Math.max(4, 0.6 * Math.min(one.length, other.length));
  return !isOneRoot && !isFormOf(withoutFleetingVowel(heard), withoutFleetingVowel(written)) && isTemplateWord(heard);
}

export function dictionaryOf(kb: KnowledgeBase, group: string): Dictionary {
  const line = termsFor(group);
  return {
    terms: new Set(stemsOf(line)),
    longTerms: distinct(longStems(line)),
    known: (word) => lexiconOf(kb).has(stem(word)),
  };
}
