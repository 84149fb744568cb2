/** What tells of the marks between words: what each word looks like, and those around a gap together. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

/** The traits of words have so many places. The last three are for what holds of all words, and for whether there was a pause before one. */
const TRAIT_PLACES = 2 ** 15;
const OF_WORDS = TRAIT_PLACES - 3;
const EACH = OF_WORDS;
export const placeOfPause = (isPaused: boolean): number => OF_WORDS + 1 + Number(isPaused);

const GAP_PLACES = 2 ** 19;

function hashOf(text: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return (hash ^ (hash >>> 15)) >>> 0;
}

export interface SeenWord {
  /** Where the weights of all that it shows stand. */
  places: readonly number[];
  /** Numbers for all of it, its beginning and its endings. */
  whole: number;
  start: number;
  ending: number;
  end: number;
}

export const seenWord = memoizeByText((word): SeenWord => {
  const known = /^\d/.test(word) ? '0' : word;
  const kind = [isPredicate, isAdjective, isPreposition].map((says) => Number(says(word))).join('');
  const [whole, start, ending, end, ...others] = [
    `=${known}`,
    ...[5, -3, -2, 3, 4, 7, -4].map((length) =>
      length > 0 ? `${length}${known.slice(0, length)}` : `${length}${known.slice(length)}`,
    ),
    kind,
  ].map(hashOf) as [number, number, number, number, ...number[]];
  const places = [whole, start, ending, end, ...others].map((hash) => hash % OF_WORDS);
  return { places: [EACH, ...places], whole, start, ending, end };
});

/** In front of the first word and behind the last one. */
const NONE: SeenWord = { places: [], whole: 1, start: 1, ending: 1, end: 1 };

const mixed = (kind: number, a: number, b = 0, c = 0): number => {
  let hash = Math.imul(Math.imul(kind, 0x9e3779b1) ^ a, 0x85ebca6b);
  hash = Math.imul(hash ^ (hash >>> 15) ^ b, 0xc2b2ae35);
  hash = Math.imul(hash ^ (hash >>> 13) ^ c, 0x27d4eb2f);
  return (hash ^ (hash >>> 16)) & (GAP_PLACES - 1);
};

/** Where the weights of all that the words around the gap before one tell together stand. */
export function gapPlaces(words: readonly SeenWord[], at: number): number[] {
  const word = (i: number) => words[at + i] ?? NONE;
  const [before, behind] = [word(-1), word(0)];
  const places = [
    0,
    mixed(1, before.whole),
    mixed(2, behind.whole),
    mixed(3, before.ending),
    mixed(4, behind.ending),
    mixed(5, before.start, behind.start),
    mixed(6, behind.start, word(1).start),
    mixed(7, before.end, behind.end, word(1).end),
  ];
  for (let i = -4; i < 4; i++) places.push(mixed(20 + i, word(i).start), mixed(30 + i, word(i).end));
  for (let i = -2; i < 2; i++) places.push(mixed(40 + i, word(i).end, word(i + 1).end));
  return places;
}
