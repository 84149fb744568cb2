/** What tells of the commas in a sentence beside the words around a gap: what each word looks like, wherever it stands. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { placeOf } from './features.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

const PLACES = 2 ** 14;
/**
 * What holds of each word.
 * @public The learner reads it.
 */
export const EACH = PLACES;
/**
 * The traits of words have so many places.
 * @public The learner reads it.
 */
export const WORD_PLACES = PLACES + 1;

/** Where the weights of all that a word shows stand. */
export const wordPlaces = memoizeByText((word): readonly number[] => {
  const known = /^\d/.test(word) ? '0' : word;
  const kind = [isPredicate, isAdjective, isPreposition].map((says) => Number(says(word))).join('');
  const traits = [
    `<${known.slice(0, 5)}`,
    `<<${known.slice(0, 3)}`,
    `>${known.slice(-3)}`,
    `>>${known.slice(-2)}`,
    kind,
  ];
  return [EACH, ...traits.map((trait) => placeOf(trait) & (PLACES - 1))];
});
