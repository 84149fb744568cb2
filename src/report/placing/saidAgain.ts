/** Whether words are said again: who corrects himself often repeats what was right. */
import { low } from '../../base/wordEdges.ts';

/** So many words before and behind one tell it. */
const NEAR = 10;
/** Neither, before, behind, or both. */
export const AGAIN = 4;

/** Short words tell nothing when they are said again, and endings differ. */
const keyOf = (word: string): string => (/\d/.test(word) ? word : word.length > 3 ? word.slice(0, 5) : '');

/** For each word 1 if it was said right before, 2 if it comes again, and 3 for both. */
export function againIn(words: readonly string[]): number[] {
  const keys = words.map((word) => keyOf(low(word)));
  const isIn = (key: string, from: number, to: number) => key !== '' && keys.slice(Math.max(0, from), to).includes(key);
  return keys.map((key, at) => Number(isIn(key, at - NEAR, at)) + 2 * Number(isIn(key, at + 1, at + 1 + NEAR)));
}
