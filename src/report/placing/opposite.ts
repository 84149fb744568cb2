// no-i18n-file: Russian negations
/** «Печень не увеличена», and later «печень увеличена до 180 мм». */
import { distinct } from '../language/forms.ts';
import { wordsOf } from './words.ts';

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
