/** What the networks see of a word: itself, its beginning and endings, and its kind. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

/** The traits have so many places. The last three are for what holds of all words, and for whether there was a pause before one. */
const PLACES = 2 ** 15;
const OF_WORDS = PLACES - 3;
export const placeOfPause = (isPaused: boolean): number => OF_WORDS + 1 + Number(isPaused);

function placeOf(trait: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < trait.length; i++) hash = Math.imul(hash ^ trait.charCodeAt(i), 0x01000193);
  return ((hash ^ (hash >>> 15)) >>> 0) % OF_WORDS;
}

/** Where the weights of all that a word shows stand. */
export const traitsOf = memoizeByText((word): readonly number[] => {
  const known = /^\d/.test(word) ? '0' : word;
  const parts = [5, -3, -2, 3, 4, 7, -4].map(
    (length) => `${length}${length > 0 ? known.slice(0, length) : known.slice(length)}`,
  );
  const kind = [isPredicate, isAdjective, isPreposition].map((says) => Number(says(word))).join('');
  return [OF_WORDS, ...[`=${known}`, ...parts, kind].map(placeOf)];
});
