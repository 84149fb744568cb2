/** How probable it is that a remark speaks of each subject. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { groupsOf, holdFeatures, pairOf, placeOf } from './features.ts';
import { AGAIN, addWhatTells, beginnings, holdScore, titles } from './learned.ts';

export interface Subject {
  /** The title that it was learned under. */
  title: number;
  /** Parts of words that tell of it, where no title does. */
  own?: ReadonlySet<string>;
}

/** The remark before. */
export interface Before {
  words: readonly string[];
  subject: number;
}

/** What the words of a remark tell of each subject, and behind them of going on about the last one. */
function toldBy(words: readonly string[], subjects: readonly Subject[]): Float64Array {
  const scores = new Float64Array(AGAIN + 1);
  const ofOwn = new Float64Array(subjects.length);
  const traits = new Set(words.flatMap((word, i) => [...groupsOf(word), ...(i ? pairOf(words[i - 1]!, word) : [])]));
  for (const trait of traits) {
    const before = subjects.some(({ own }) => own?.has(trait)) && scores.slice();
    addWhatTells(trait, scores);
    if (!before) continue;
    const gains = scores.map((score, title) => score - before[title]!);
    // What tells most of any other section tells as much of this one.
    const most = Math.max(...gains.subarray(0, AGAIN));
    for (const [s, { own, title }] of subjects.entries()) if (own?.has(trait)) ofOwn[s]! += most - gains[title]!;
  }
  return Float64Array.of(
    ...subjects.map(({ title }, s) => ofOwn[s]! + scores[title]! + beginnings[title]!),
    scores[AGAIN]!,
  );
}

/** Tells for the subjects of one report. */
export function sharesOf(subjects: readonly Subject[]) {
  const told = memoizeByText((words) => toldBy(words.split(' '), subjects));
  return (words: readonly string[], before?: Before): number[] => {
    const scores = Array.from(told(words.join(' ')));
    const again = scores.pop()!;
    if (before && before.subject >= 0)
      scores[before.subject]! +=
        again + holdScore(holdFeatures(before.words, titles[subjects[before.subject]!.title]!, words).map(placeOf));
    const chances = scores.map((score) => Math.exp(score - Math.max(...scores)));
    const all = chances.reduce((sum, chance) => sum + chance, 0);
    return chances.map((chance) => chance / all);
  };
}
