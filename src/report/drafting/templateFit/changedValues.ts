// no-i18n-file: spoken Russian, and the labels of doubts
/** Whether a sentence of a fitted template keeps the numbers, levels, sides and negations that it was made from. */

import { factText } from '../../language/factText.ts';
import { distinct, dWords, sameLists } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { corrected, facts, norm } from '../pieces/facts.ts';

const KINDS = [
  ['num', 'число'],
  ['lev', 'уровень'],
  ['side', 'сторона'],
] as const;

type Kind = (typeof KINDS)[number][0];
type Values = Record<Kind, string[]>;

/** The template's example numbers confirm nothing. */
export const withoutExamples = (text: string): string => text.replace(/\{[^}]*\}/g, ' ');

/** A unit that only one of two numbers has is the one that a chain of sizes shares. */
function same(a: string, b: string): boolean {
  const [[x, unitX], [y, unitY]] = [a, b].map((value) => value.replace('−', '-').split(/(?<=\d)(?=[^\d.])/)) as [
    string[],
    string[],
  ];
  return x === y && (!unitX || !unitY || unitX === unitY);
}

const without = (values: string[], ...others: string[][]): string[] =>
  values.filter((value) => !others.flat().some((other) => same(value, other)));

const hasUnit = (value: string): boolean => /[^\d.−-]/.test(value);

/** What else the section says vouches for a value only in the same unit: «позвонков пять» is no 5 mm. */
const unvouched = (values: string[], others: string[]): string[] =>
  values.filter((value) => !others.some((other) => same(value, other) && (!hasUnit(value) || hasUnit(other))));

export interface Setting {
  /** What the dictation offers for this sentence. */
  said: Values;
  /** Of what the section held before, its title, and the standard wordings that the doctor named. */
  given: Values;
  title: Values;
  /** Of the section's whole new text. */
  written: Values;
}

/** The labels of the kinds of value that have no source at all. */
export function unsaidValues(sentence: string, { said, given }: Setting): string[] {
  const written = facts(sentence);
  return KINDS.flatMap(([kind, label]) => (without(written[kind], said[kind], given[kind]).length > 0 ? [label] : []));
}

function differs(kind: Kind, heard: string[], written: string[], { given, title, written: section }: Setting): boolean {
  const missing = without(heard, written, title[kind]);
  // A value that is missing here may have gone into the next sentence, unless another stands in its place.
  const replaced = unvouched(without(written, heard), kind === 'num' ? given.num : title[kind]).length > 0;
  if (missing.length > 0 && (replaced || unvouched(missing, section[kind]).length > 0)) return true;
  const shared = (values: string[], others: string[]) => distinct(without(values, without(values, others)));
  return kind !== 'lev' && !sameLists(shared(heard, written), shared(written, heard), same);
}

/** «нет» and «не выявлено» deny the finding, not the word after them. */
const deniesAll = (negated: string): boolean => /^(?:\*|выявл|определя|обнаруж|визуализ|отмеча)/.test(negated);

/** `fresh` is the sentence without the clauses that it keeps from the section's earlier text. */
function negationDiffers(heard: string, sentence: string, fresh: string): boolean {
  const [said, written] = [facts(heard).neg, facts(sentence).neg];
  if (said.length > written.length || facts(fresh).neg.length > said.length) return true;
  const has = (words: string[], word: string) => words.some((other) => other.slice(0, 6) === word.slice(0, 6));
  const turned = (negated: string[], text: string, itsNegated: string[]) =>
    negated.some((word) => has(dWords(norm(text)), word) && !has(itsNegated, word) && !itsNegated.some(deniesAll));
  return turned(written, heard, said) || turned(said, sentence, written);
}

/** «4 конкремента» counts them; in «4 мм» and «4 × 3 мм» the number is a size. */
const COUNTED = /(?<![\d.,×a-z-]\s?)(\d+) (?!(?:мм|см|мл|на|х|x)(?![а-я]))([а-я]{4,})/g;
const countsIn = (text: string) =>
  [...factText(norm(text)).matchAll(COUNTED)].map(([, number, word]) => ({ number: number!, word: word! }));

/** A size has become a number of findings, or the other way round. */
function countBecameSize(one: string, other: string): boolean {
  const sizes = facts(other).num.filter(hasUnit);
  return countsIn(one).some(
    ({ number, word }) =>
      sizes.some((size) => Number.parseFloat(size) === Number(number)) &&
      !countsIn(other).some((count) => count.number === number) &&
      dWords(other).some((another) => isFormOf(another, word)),
  );
}

/** The labels of what a sentence has changed against the doctor's words. */
export function changedValues(heard: string, sentence: string, fresh: string, setting: Setting): string[] {
  const unsaid = unsaidValues(fresh, setting);
  if (unsaid.length === 0 && corrected(heard, `${setting.title.lev.join('-')}: ${fresh}`)) return [];
  const [before, after] = [facts(heard), facts(sentence)];
  return [
    ...KINDS.flatMap(([kind, label]) =>
      unsaid.includes(label) ||
      differs(kind, before[kind], after[kind], setting) ||
      (kind === 'num' && (countBecameSize(heard, fresh) || countBecameSize(fresh, heard)))
        ? [label]
        : [],
    ),
    ...(negationDiffers(heard, sentence, fresh) ? ['отрицание'] : []),
  ];
}
