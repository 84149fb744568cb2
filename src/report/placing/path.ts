/**
 * Reads what was said in two steps. First it is cut into remarks: the words around a gap tell whether one begins there, and the
 * words between two gaps whether they are a whole one that speaks of one thing. Then each remark finds its subject.
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { Steps } from '../../base/yielding.ts';
import { gapFeatures, groupsOf, pairOf, placeOf } from './features.ts';
import { AGAIN, addWhatTells, beginnings, gapScore, holdScore, shapeScore, unity } from './learned.ts';
import { gapsBetween } from './marks.ts';
import { bestParts, type Part } from './parts.ts';
import { LONGEST, shapeOf } from './shape.ts';
import { shapedWord } from './wordKinds.ts';

export interface SaidWord {
  word: string;
  /** The doctor drew breath before it. */
  paused: boolean;
  /** A remark begins here, whatever the words tell. */
  begins?: true;
}

export interface Subject {
  /** The title that it was learned under. */
  title: number;
  /** The report has no section for it. */
  isLacking?: boolean;
  /** Parts of words that tell of it, where no title does. */
  own?: ReadonlySet<string>;
}

/** What traits tell of each subject, and of going on about the last one. */
interface Told {
  of: Float64Array;
  again: number;
}

function toldBy(traits: readonly string[], subjects: readonly Subject[]): Told {
  const scores = new Float64Array(AGAIN + 1);
  const of = new Float64Array(subjects.length);
  for (const trait of traits) {
    const before = subjects.some(({ own }) => own?.has(trait)) && scores.slice();
    addWhatTells(trait, scores);
    if (!before) continue;
    const gains = scores.map((score, title) => score - before[title]!);
    // What tells most of any other section tells as much of this one.
    const most = Math.max(...gains.subarray(0, AGAIN));
    for (const [s, { own, title }] of subjects.entries()) if (own?.has(trait)) of[s]! += most - gains[title]!;
  }
  for (const [s, { title }] of subjects.entries()) of[s]! += scores[title]!;
  return { of, again: scores[AGAIN]! };
}

export const sumOfLogs = (scores: ArrayLike<number>): number => {
  let most = -Infinity;
  for (let i = 0; i < scores.length; i++) most = Math.max(most, scores[i]!);
  let sum = 0;
  for (let i = 0; i < scores.length; i++) sum += Math.exp(scores[i]! - most);
  return most + Math.log(sum);
};

/**
 * How often a doctor pauses between two remarks and within one. Whoever pauses like this tells by it where remarks end; of a
 * recogniser that cuts anywhere the pauses tell nothing.
 */
const PAUSES = { between: 0.75, within: 0.05 };
/** A few pauses tell little of a habit: so much more has to tell of it, the fewer there are. */
const FEW = 1.5;

/** What the whole dictation tells of a gap counts so much beside the words around it. */
const BY_ALL = 0.5;

const traitsOf = (words: readonly string[]): string[] => [
  ...new Set(words.flatMap((word, i) => [...groupsOf(word), ...(i ? pairOf(words[i - 1]!, word) : [])])),
];

/** The remark before. */
export interface Before {
  words: readonly string[];
  subject: number;
}

/** Reads for the subjects of one report. What it has read once it knows, so that a dictation that grows is read quickly. */
export function pathReader(subjects: readonly Subject[]) {
  const own = subjects.filter(({ isLacking }) => !isLacking);
  const toldByWord = memoizeByText((word) => toldBy(groupsOf(word), own).of);
  const toldByPair = memoizeByText((pair) => toldBy(pairOf(...(pair.split(' ') as [string, string])), own).of);
  const toldByRemark = memoizeByText((words) => toldBy(traitsOf(words.split(' ')), subjects));

  /** How well the words from one on suit being one remark, by its length. */
  function rowFrom(words: readonly string[], from: number): Float64Array {
    const shaped = words.map(shapedWord);
    const cut = from ? gapScore(gapFeatures(words, from).map(placeOf)) : 0;
    const row = new Float64Array(Math.min(LONGEST, words.length - from));
    const told = Float64Array.from(own, ({ title }) => beginnings[title]!);
    for (let n = 0; n < row.length; n++) {
      const alone = toldByWord(words[from + n]!);
      const joined = n ? toldByPair(`${words[from + n - 1]} ${words[from + n]}`) : undefined;
      for (let s = 0; s < told.length; s++) told[s]! += alone[s]! + (joined?.[s] ?? 0);
      const isOfOne = Math.max(...told) - sumOfLogs(told);
      row[n] = cut + shapeScore(shapeOf(shaped, from, from + n + 1)) + unity * isOfOne;
    }
    return row;
  }
  /** The words around a gap tell of it, three on each side. */
  const AROUND = 3;
  const rowOf = memoizeByText((key) => {
    const [from = '', ...words] = key.split(' ');
    return rowFrom(words, Number(from));
  });

  /** Where each remark begins and ends. `isByPauses`: the doctor is known to pause between two. */
  function* cut(said: readonly SaidWord[], isByPauses = false): Steps<Part[]> {
    const words = said.map(({ word }) => word);
    const rows: Float64Array[] = [];
    for (const from of words.keys()) {
      yield;
      const start = Math.max(0, from - AROUND);
      rows.push(rowOf([from - start, ...words.slice(start, from + LONGEST + AROUND)].join(' ')));
    }
    const gaps = yield* gapsBetween(words);
    const toldIf = (between: number, within: number) =>
      said.map(({ word, paused, begins }, i) => {
        if (!i) return { begins: 0, goesOn: 0 };
        const goesOn = begins ? -Infinity : Math.log(paused ? within : 1 - within);
        // «Хиазма не смещена и цистерна свободна» is one sentence, whatever it speaks of.
        const heard = paused ? Math.log(between) : word === 'и' ? -Infinity : Math.log(1 - between);
        return { begins: heard + BY_ALL * gaps[i]!.stop, goesOn };
      });
    const pauses = said.filter(({ paused }, i) => paused && i > 0).length;
    const often = (pauses + 1) / (said.length + 1);
    const [byPauses, byWords] = [
      bestParts(rows, toldIf(PAUSES.between, PAUSES.within)),
      bestParts(rows, toldIf(often, often)),
    ];
    return (isByPauses || byPauses.score + FEW / (pauses + 1) >= byWords.score ? byPauses : byWords).parts;
  }

  /** How probable each subject is for a remark, as a logarithm. */
  function shares(words: readonly string[], before?: Before): number[] {
    const { of, again } = toldByRemark(words.join(' '));
    const scores = Array.from(of, (score, s) => score + beginnings[subjects[s]!.title]!);
    if (before && before.subject >= 0)
      scores[before.subject]! +=
        again + holdScore(gapFeatures([...before.words, ...words], before.words.length).map(placeOf));
    const all = sumOfLogs(scores);
    return scores.map((score) => score - all);
  }
  return { cut, shares };
}
