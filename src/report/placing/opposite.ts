// no-i18n-file: Russian negations
/** «Печень не увеличена», and later «печень увеличена до 180 мм». */
import { wordsOf } from './words.ts';

const NEGATION = /^(?:не|нет|без|ни)$/;
const stemsOf = (words: readonly string[]) =>
  new Set(words.filter((word) => !NEGATION.test(word) && /^[а-яa-z]{3}/.test(word)).map((word) => word.slice(0, 5)));

/** Whether one of two remarks denies what the other says, in the same words. */
export function deniesSame(one: string, other: string): boolean {
  const [first, second] = [wordsOf(one), wordsOf(other)];
  if (first.some((word) => NEGATION.test(word)) === second.some((word) => NEGATION.test(word))) return false;
  const [shorter, longer] = [stemsOf(first), stemsOf(second)].sort((a, b) => a.size - b.size) as [
    Set<string>,
    Set<string>,
  ];
  return shorter.size > 0 && [...shorter].every((stem) => longer.has(stem));
}
