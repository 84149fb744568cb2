/** What tells whether words are one whole remark: how many they are, what they may do in a sentence, and in which order. */
import { PLACES } from './features.ts';

/** What a remark is counted for having: each of these once, twice or not at all. */
export const COUNTED = { finding: 1, predicate: 2, structure: 3, denial: 4, absent: 5, number: 6 } as const;
/** No remark is longer. */
export const LONGEST = 45;
const MOST_COUNTED = 6;
/** The order of so many words is a trait of its own. */
const FEW = 6;

const withValue = (hash: number, value: number): number => {
  const mixed = Math.imul(hash ^ (value + 0x9e37), 0x01000193);
  return mixed ^ (mixed >>> 13);
};
/** Called for every stretch of words, so without a list of its values. */
const mixed = (kind: number, a: number, b = 0, c = 0, d = 0): number => {
  const hash = withValue(withValue(withValue(withValue(withValue(0x811c9dc5, kind), a), b), c), d);
  return (hash ^ (hash >>> 15)) & (PLACES - 1);
};

export interface ShapedWord {
  /** What it may do in a sentence. */
  kind: number;
  /** A number for its beginning. */
  stem: number;
}

/** All counts are one number: once, twice or not at all are the digits of a power of three. */
const countIn = (counts: number, kind: number): number => Math.floor(counts / 3 ** kind) % 3;

/** Where the weights of all that tells it stand, for the words from one to before another. */
export function shapeOf(words: readonly ShapedWord[], from: number, to: number): number[] {
  let [counts, order] = [0, 1];
  const length = to - from;
  for (let i = from; i < to; i++) {
    const { kind } = words[i]!;
    if (kind <= MOST_COUNTED && countIn(counts, kind) < 2) counts += 3 ** kind;
    if (length <= FEW) order = Math.imul(order, 31) + kind;
  }
  const kindAt = (i: number) => (i < from || i >= to ? -1 : words[i]!.kind);
  const stemAt = (i: number) => words[i]?.stem ?? 0;
  const [first, second, last] = [kindAt(from), kindAt(from + 1), kindAt(to - 1)];
  const denies = countIn(counts, COUNTED.denial);
  const states = countIn(counts, COUNTED.finding) + 3 * countIn(counts, COUNTED.predicate);
  const size = Math.min(length, 8);
  return [
    mixed(1, Math.min(length, 20)),
    mixed(2, counts),
    mixed(3, counts, first),
    mixed(4, counts, last),
    mixed(5, size, states, denies),
    mixed(6, first, second, denies, states),
    mixed(7, first, last, size),
    mixed(10, stemAt(from), denies, states),
    mixed(11, stemAt(to - 1), denies, states),
    mixed(12, kindAt(to - 2), last, size),
    mixed(13, first, second, kindAt(from + 2)),
    length <= FEW ? mixed(8, order) : mixed(9, size),
    mixed(14, stemAt(from), stemAt(from + 1)),
    mixed(15, stemAt(to - 2), stemAt(to - 1)),
    mixed(16, stemAt(from), stemAt(to - 1)),
  ];
}
