/**
 * Cuts what was said into remarks, and these into clauses. The words around a gap tell whether one begins there, and the words
 * between two gaps whether they look like a whole one.
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { Steps } from '../../base/yielding.ts';
import { gapFeatures, placeOf } from './features.ts';
import { scorer } from './learned.ts';
import { LONGEST, shapedWord, shapeOf } from './shape.ts';

/** The words from one to before another. */
export interface Part {
  from: number;
  to: number;
}

/** What else tells of the gap before a word: that a part begins there, or goes on. */
export interface Gap {
  begins: number;
  goesOn: number;
}

type Score = (places: readonly number[]) => number;

/** The words around a gap tell of it, four before it and as many behind. */
const AROUND = 4;

/** What it has read once it knows, so that a dictation that grows is read quickly. */
function cutter(gapScore: Score, shapeScore: Score) {
  /** How well the words from the one at `at` on suit being one part, by its length. */
  const rowOf = memoizeByText((key) => {
    const [at = '', ...words] = key.split(' ');
    const from = Number(at);
    const shaped = words.map(shapedWord);
    const begins = from ? gapScore(gapFeatures(words, from).map(placeOf)) : 0;
    const length = Math.min(LONGEST, words.length - from);
    return Float64Array.from({ length }, (_, n) => begins + shapeScore(shapeOf(shaped, from, from + n + 1)));
  });

  return function* partsOf(words: readonly string[], gaps: readonly Gap[]): Steps<Part[]> {
    /** The Viterbi algorithm: the best reading up to each word, by its last part. */
    const best = Array.from({ length: words.length + 1 }, (_, to) => ({ from: 0, score: to ? -Infinity : 0 }));
    for (const from of words.keys()) {
      yield;
      const start = Math.max(0, from - AROUND);
      let score = best[from]!.score + gaps[from]!.begins;
      rowOf([from - start, ...words.slice(start, from + LONGEST + AROUND)].join(' ')).forEach((suits, n) => {
        const to = from + n + 1;
        if (n) score += gaps[to - 1]!.goesOn;
        if (score + suits > best[to]!.score) best[to] = { from, score: score + suits };
      });
    }
    const parts: Part[] = [];
    for (let to = words.length; to > 0; to = best[to]!.from) parts.unshift({ from: best[to]!.from, to });
    return parts;
  };
}

export const cutIntoRemarks = cutter(scorer('gaps'), scorer('shapes'));
