// no-i18n-file: Russian endings
/** What tells whether words are one whole remark: how many they are, what they may do in a sentence, and in which order. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { PLACES } from './features.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from './wordForms.ts';

/** What a remark is counted for having: each of these once, twice or not at all. */
const [NUMBER, DENIAL, PREDICATE] = [0, 1, 2];
const COUNTED = 3;
const [ADJECTIVE, OBLIQUE] = [3, 4];
/** Behind these a word stands for itself, or for all with its ending. */
const OTHERS = 16;
/** No remark is longer. */
export const LONGEST = 45;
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

const hashOf = (text: string): number => {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = withValue(hash, text.charCodeAt(i));
  return (hash ^ (hash >>> 15)) & 0xffff;
};

function kindOf(word: string): number {
  if (/^\d/.test(word)) return NUMBER;
  if (/^(?:нет|не|без|ни|отсутству[а-я]+)$/.test(word)) return DENIAL;
  if (isPreposition(word)) return OTHERS + hashOf(word);
  if (isPredicate(word)) return PREDICATE;
  if (isAdjective(word)) return ADJECTIVE;
  return isOblique(word) ? OBLIQUE : OTHERS + hashOf(word.slice(-2));
}

export interface ShapedWord {
  /** What it may do in a sentence. */
  kind: number;
  /** «В стенках аорты» has none, «мелкие бляшки» has one. */
  isSubject: boolean;
  /** A number for its beginning. */
  stem: number;
}
/** What is in the nominative, as far as endings tell. */
const SUBJECT = /(?:[нтж]ие|ция|зия|оз|ит|ость|ома)$/;
export const shapedWord = memoizeByText(
  (word): ShapedWord => ({
    kind: kindOf(word),
    isSubject: isAdjective(word) || SUBJECT.test(word),
    stem: hashOf(word.slice(0, 6)),
  }),
);

/** Where the weights of all that tells it stand, for the words from one to before another. */
export function shapeOf(words: readonly ShapedWord[], from: number, to: number): number[] {
  const length = to - from;
  const counts = [0, 0, 0];
  let order = 1;
  let subject = 0;
  for (let i = from; i < to; i++) {
    const { kind, isSubject } = words[i]!;
    if (isSubject) subject = 1;
    if (kind < COUNTED) counts[kind] = Math.min(counts[kind]! + 1, 2);
    if (length <= FEW) order = Math.imul(order, 31) + kind;
  }
  const kindAt = (i: number) => (i < from || i >= to ? -1 : words[i]!.kind);
  const stemAt = (i: number) => words[i]?.stem ?? 0;
  const [first, second, last] = [kindAt(from), kindAt(from + 1), kindAt(to - 1)];
  const [numbers, denials, predicates] = counts as [number, number, number];
  const says = 3 * denials + predicates;
  const size = Math.min(length, 8);
  return [
    mixed(1, Math.min(length, 20)),
    mixed(2, numbers, says),
    mixed(3, numbers, says, first),
    mixed(4, numbers, says, last),
    mixed(5, size, says),
    mixed(6, first, second, says),
    mixed(7, first, last, size),
    mixed(8, length <= FEW ? order : size),
    mixed(9, stemAt(from), says),
    mixed(10, stemAt(to - 1), says),
    mixed(11, kindAt(to - 2), last, size),
    mixed(12, first, second, kindAt(from + 2)),
    mixed(13, stemAt(from), stemAt(from + 1)),
    mixed(14, stemAt(to - 2), stemAt(to - 1)),
    mixed(15, stemAt(from), stemAt(to - 1)),
    mixed(16, first, subject, says),
    mixed(17, size, subject, says),
  ];
}
