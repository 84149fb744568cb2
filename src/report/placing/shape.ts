/** What tells whether words are one whole remark: how many they are, what they may do in a sentence, and in which order. */
import { PLACES } from './features.ts';

/** What a remark is counted for having: each of these once, twice or not at all. */
export const COUNTED = { finding: 1, predicate: 2, structure: 3, denial: 4, absent: 5, number: 6 } as const;
/** No remark is longer. */
export const LONGEST = 45;
const MOST_COUNTED = 6;
/** The order of so many words is a trait of its own. */
const FEW = 6;

const mixed = (...values: number[]): number => {
  let hash = 0x811c9dc5;
  for (const value of values) hash = Math.imul(hash ^ (value + 0x9e37), 0x01000193) ^ (hash >>> 13);
  return (hash ^ (hash >>> 15)) & (PLACES - 1);
};

export interface ShapedWord {
  /** What it may do in a sentence. */
  kind: number;
  /** A number for its beginning. */
  stem: number;
}

/** Where the weights of all that tells it stand, for the words from one to before another. */
export function shapeOf(words: readonly ShapedWord[], from: number, to: number): number[] {
  let [counts, order] = [0, 1];
  const seen = new Uint8Array(MOST_COUNTED + 1);
  const length = to - from;
  for (let i = from; i < to; i++) {
    const { kind } = words[i]!;
    if (kind <= MOST_COUNTED && seen[kind]! < 2) {
      seen[kind]!++;
      counts += 3 ** (kind - 1);
    }
    if (length <= FEW) order = Math.imul(order, 31) + kind;
  }
  const kindAt = (i: number) => (i < from || i >= to ? -1 : words[i]!.kind);
  const [first, second, last] = [kindAt(from), kindAt(from + 1), kindAt(to - 1)];
  const denies = seen[COUNTED.denial]!;
  const states = seen[COUNTED.finding]! + 3 * seen[COUNTED.predicate]!;
  const size = Math.min(length, 8);
  return [
    mixed(1, Math.min(length, 20)),
    mixed(2, counts),
    mixed(3, counts, first),
    mixed(4, counts, last),
    mixed(5, size, states, denies),
    mixed(6, first, second, denies, states),
    mixed(7, first, last, size),
    mixed(10, words[from]!.stem, denies, states),
    mixed(11, words[to - 1]!.stem, denies, states),
    mixed(12, kindAt(to - 2), last, size),
    mixed(13, first, second, kindAt(from + 2)),
    length <= FEW ? mixed(8, order) : mixed(9, size),
  ];
}
