/** How probable it is that a remark speaks of each subject. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { groupsOf, holdFeatures, pairOf, placeOf } from './features.ts';
import { AGAIN, addWhatTells, beginnings, scorer, startOf, titles } from './learned.ts';

export interface Subject {
  /** The title that it was learned under. */
  title: number;
  /** Whole dictations of such studies don't speak of it. */
  isForeign?: boolean;
}

/** The remark before. */
export interface Before {
  words: readonly string[];
  subject: number;
}

/** So much of what the remarks around one tell counts beside its own words. */
const AROUND = 2.5;
/** What reports have no section for was learned of single remarks alone. It is that probable. */
const UNLEARNED = 0.6;
const NEVER = 1e-6;

/** The places of what a word tells, by itself and with the one before: of «киста» in «почки киста», or in « киста» as the first. */
const tellingOf = memoizeByText((both): readonly number[] => {
  const [before, word] = both.split(' ') as [string, string];
  return [...groupsOf(word), ...(before ? pairOf(before, word) : [])].map(startOf).filter(Boolean);
});

/** What the words of a remark tell of each subject, and behind them of going on about the last one. */
function toldBy(words: readonly string[], subjects: readonly Subject[]): number[] {
  const scores = new Float64Array(AGAIN + 1);
  const telling = new Set(words.flatMap((word, i) => tellingOf(`${words[i - 1] ?? ''} ${word}`)));
  for (const start of telling) addWhatTells(start, scores);
  return [...subjects.map(({ title }) => scores[title]! + beginnings[title]!), scores[AGAIN]!];
}

/** How much tells that a remark goes on about the section of the last one. */
const holdScore = scorer('holds');
/** Reports go on about the last subject, dictations less surely so. */
const GOES_ON = 0.95;

function chancesOf(scores: readonly number[]): number[] {
  const most = Math.max(...scores);
  const chances = scores.map((score) => Math.exp(score - most));
  const all = chances.reduce((sum, chance) => sum + chance, 0);
  return chances.map((chance) => chance / all);
}

/** Tells for the subjects of one report. */
export function sharesOf(subjects: readonly Subject[]) {
  const told = memoizeByText((words) => toldBy(words.split(' '), subjects));
  /** `topics`: what the remarks around it tell. */
  return (words: readonly string[], before?: Before, topics?: ReadonlyMap<string, number>): number[] => {
    const scores = [...told(words.join(' '))];
    const again = scores.pop()!;
    if (before && before.subject >= 0) {
      const places = holdFeatures(before.words, titles[subjects[before.subject]!.title]!, words).map(placeOf);
      scores[before.subject]! += GOES_ON * (again + holdScore(places));
    }
    if (topics) {
      const told = subjects.map(({ title, isForeign }) => (isForeign ? undefined : topics.get(titles[title]!)));
      const around = chancesOf(told.map((tells) => tells ?? -Infinity));
      for (const [s, tells] of told.entries())
        scores[s]! += AROUND * Math.log(tells === undefined ? UNLEARNED : Math.max(around[s]!, NEVER));
    }
    return chancesOf(scores);
  };
}
