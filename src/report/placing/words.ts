// no-i18n-file: Russian negations
import { low } from '../../base/wordEdges.ts';
import { distinct } from '../language/forms.ts';
import { tokensOf } from './features.ts';

/** The words of a text, in which all levels are alike. */
export const plainWords = (text: string): string[] => tokensOf(text).map(({ word }) => word);

/** In lower case, also numbers. */
export const wordsOf = (text: string): string[] => low(text).match(/[а-яa-z]+(?:-[а-яa-z]+)*|\d+(?:[.,]\d+)?/g) ?? [];

const NEGATION = /^(?:не|нет|без|ни)$/;
const stemsOf = (words: readonly string[]): string[] =>
  distinct(words.filter((word) => !NEGATION.test(word) && /^[а-яa-z]{3}/.test(word)).map((word) => word.slice(0, 5)));

/** Whether one of two remarks denies what the other says, in the same words. */
export function deniesSame(one: string, other: string): boolean {
  const [first, second] = [wordsOf(one), wordsOf(other)];
  if (first.some((word) => NEGATION.test(word)) === second.some((word) => NEGATION.test(word))) return false;
  const [shorter, longer] = [first, second].map(stemsOf).sort((a, b) => a.length - b.length);
  return shorter!.length > 0 && shorter!.every((stem) => longer!.includes(stem));
}
