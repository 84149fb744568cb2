/** What `npm run learn` has learned of dictations, as `learned.json` keeps it. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { placeOf } from './features.ts';
import learned from './learned.json';

export const { titles, begins: beginnings } = learned;
/** Behind the titles stands how much a word tells that its remark goes on about the section of the last one. */
export const AGAIN = titles.length;

const FIRST_TITLE = 'À'.charCodeAt(0);
const ZERO = 'O'.charCodeAt(0);
const { step } = learned;
/**
 * Where what a part of a word tells begins in `learned.words`; 0 for nothing. Its lines are sorted, and only those that are
 * asked for are read: an index of all would hold the window.
 */
export const startOf = memoizeByText((feature): number => {
  const { words } = learned;
  let [from, to] = [0, words.length];
  while (from < to) {
    const start = words.lastIndexOf('\n', (from + to) >> 1) + 1;
    const tab = words.indexOf('\t', start);
    const found = words.slice(start, tab);
    if (found === feature) return tab + 1;
    if (found < feature) from = words.indexOf('\n', tab) + 1 || to;
    else to = start - 1;
  }
  return 0;
});

/** The bytes that a text in base 64 holds. */
export function bytesIn(text: string): Int8Array {
  const letters = atob(text);
  const bytes = new Int8Array(letters.length);
  for (let i = 0; i < bytes.length; i++) bytes[i] = letters.charCodeAt(i);
  return bytes;
}

type Weights = 'gaps' | 'shapes' | 'holds' | 'normal' | 'advice';
/** Adds up what the traits at some places tell: there is a byte for each place. */
export function scorerOf(bytes: string, ofOne = step) {
  const weights = lazily(() => bytesIn(bytes));
  return (places: readonly number[]): number => {
    const known = weights();
    let sum = 0;
    for (const place of places) sum += known[place]!;
    return sum * ofOne;
  };
}

/** Adds what the part of a word at such a place tells of each title. */
export function addWhatTells(start: number, scores: Float64Array): void {
  const { words } = learned;
  for (let i = start; words.charCodeAt(i) >= FIRST_TITLE; i += 2)
    scores[words.charCodeAt(i) - FIRST_TITLE]! += (words.charCodeAt(i + 1) - ZERO) * step;
}

export const scorer = (part: Weights) => scorerOf(learned[part]);

const normalScore = scorer('normal');
/** Above 0 for what is normal. */
export const normality = (features: readonly string[]): number => normalScore(features.map(placeOf));

function isAmong(words: string) {
  const known = lazily(() => new Set(words.split(' ')));
  return (word: string): boolean => known().has(word);
}

/** «Киста» and «печень», of which remarks speak, but neither «почки» nor «мениска», which may belong to another noun. */
export const isNoun = isAmong(learned.nouns);

/** «Нет выпота» denies; «нет аденомиоз» and «нет латерального мениска» take something back. */
export const isSaidAbsent = isAmong(learned.absent);

/** «Киста» says something by itself, «печень» doesn't. */
export const isFinding = isAmong(learned.findings);

const isKnownStructure = isAmong(learned.structures);
/** «Печень», «почки»: something is said of it. */
export const isStructure = (word: string): boolean => isKnownStructure(word) && !isFinding(word);
