/** What `npm run learn` has learned of dictations, as `learned.json` keeps it. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { PLACES, placeOf } from './features.ts';
import learned from './learned.json';

export const { titles, begins: beginnings, unity } = learned;
/** Behind the titles stands how much a word tells that its remark goes on about the section of the last one. */
export const AGAIN = titles.length;

const FIRST_TITLE = 'À'.charCodeAt(0);
const ZERO = 'O'.charCodeAt(0);
const { step } = learned;
/** The largest that is normal, in millimetres. */
export const sizes: Readonly<Record<string, number>> = learned.sizes;

const lazily = <T>(make: () => T): (() => T) => {
  let made: T | undefined;
  return () => (made ??= make());
};

/**
 * Where what a part of a word tells begins in `learned.words`; 0 for nothing. Its lines are sorted, and only those that are
 * asked for are read: an index of all would hold the window.
 */
const startOf = memoizeByText((feature): number => {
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

/** A byte for each place. */
const weights = (bytes: string) =>
  lazily(() => {
    const letters = atob(bytes);
    const values = new Int8Array(PLACES);
    for (let i = 0; i < PLACES; i++) values[i] = letters.charCodeAt(i);
    return values;
  });
const ofGaps = weights(learned.gaps);
const ofHolds = weights(learned.holds);
const ofShapes = weights(learned.shapes);
const ofNormal = weights(learned.normal);
const ofCommas = weights(learned.commas);
const ofClauseShapes = weights(learned.clauseShapes);
const ofClauses = weights(learned.clauses);
const ofReliance = weights(learned.reliance);

function sumOf(places: readonly number[], known: Int8Array): number {
  let sum = 0;
  for (const place of places) sum += known[place]!;
  return sum * step;
}

/** Adds what a part of a word tells of each title. */
export function addWhatTells(feature: string, scores: Float64Array): void {
  const start = startOf(feature);
  if (!start) return;
  for (let i = start; learned.words[i] && learned.words[i] !== '\n'; i += 2)
    scores[learned.words.charCodeAt(i) - FIRST_TITLE]! += (learned.words.charCodeAt(i + 1) - ZERO) * step;
}

/** How much the traits at some places tell that a remark begins at a gap. */
export const gapScore = (places: readonly number[]): number => sumOf(places, ofGaps());

/** How much they tell that it goes on about the section of the last one. */
export const holdScore = (places: readonly number[]): number => sumOf(places, ofHolds());

/** How much they tell that words are a whole remark. */
export const shapeScore = (places: readonly number[]): number => sumOf(places, ofShapes());

/** How much they tell that a comma stands at a gap. */
export const commaScore = (places: readonly number[]): number => sumOf(places, ofCommas());

/** How much they tell that words are a whole clause. */
export const clauseShapeScore = (places: readonly number[]): number => sumOf(places, ofClauseShapes());

/** Above 0 where a statement is a clause of the sentence before it. */
export const clauseScore = (places: readonly number[]): number => sumOf(places, ofClauses());

/** Above 0 for what makes sense only right behind the remark before it. */
export const reliance = (features: readonly string[]): number => sumOf(features.map(placeOf), ofReliance());

/** Above 0 for what is normal. */
export const normality = (features: readonly string[]): number => sumOf(features.map(placeOf), ofNormal());

const wordSet = (words: string) => lazily(() => new Set(words.split(' ')));
const nouns = wordSet(learned.nouns);
const findings = wordSet(learned.findings);
const structures = wordSet(learned.structures);
const absent = wordSet(learned.absent);

/** «Киста» and «печень», of which remarks speak, but neither «почки» nor «мениска», which may belong to another noun. */
export const isNoun = (word: string): boolean => nouns().has(word);

/** «Нет выпота» denies; «нет аденомиоз» and «нет латерального мениска» take something back. */
export const isSaidAbsent = (word: string): boolean => absent().has(word);

/** «Печень», «почки»: something is said of it. */
export const isStructure = (word: string): boolean => structures().has(word) && !isFinding(word);

/** «Киста» says something by itself, «печень» doesn't. */
export const isFinding = (word: string): boolean => findings().has(word);
