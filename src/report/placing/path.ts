/**
 * The most probable reading of what was said: where each remark begins, and what it speaks of. Every word votes for sections,
 * every gap for or against a new remark, and within a remark the section stays the same.
 */
import type { Steps } from '../../base/yielding.ts';
import { gapFeatures, groupsOf, pairOf } from './features.ts';
import { AGAIN, addWhatTells, beginnings, gapScore, holdScore } from './learned.ts';

export interface SaidWord {
  word: string;
  /** The doctor drew breath before it. */
  paused: boolean;
  /** A remark begins here, or doesn't, whatever the words tell. */
  begins?: boolean;
  /** So much more than the words it tells that a remark begins. */
  bonus?: number;
}

export interface Subject {
  /** The title that it was learned under. */
  title: number;
  /** Parts of words that tell of it, where no title does. */
  own?: ReadonlySet<string>;
  /** So much it holds the remarks after the last one, where the doctor turned to it. */
  bonus?: number;
}

export interface Step {
  subject: number;
  begins: boolean;
  /** How much the words around it tell that a remark begins here. */
  cut: number;
  /** How well all that was said up to here suits its reading. */
  score: number;
}

/** What features tell of each subject, and of going on about the last one. */
function toldBy(features: readonly string[], subjects: readonly Subject[]): { of: number[]; again: number } {
  const scores = new Float64Array(AGAIN + 1);
  const ofOwn = subjects.map(() => 0);
  for (const feature of features) {
    const before = subjects.some(({ own }) => own?.has(feature)) && scores.slice();
    addWhatTells(feature, scores);
    if (!before) continue;
    const gains = scores.map((score, title) => score - before[title]!);
    // What tells most of any other section tells as much of this one.
    const most = Math.max(...gains.subarray(0, AGAIN));
    for (const [s, { own, title }] of subjects.entries()) if (own?.has(feature)) ofOwn[s]! += most - gains[title]!;
  }
  return { of: subjects.map(({ title }, s) => scores[title]! + ofOwn[s]!), again: scores[AGAIN]! };
}

/** A reading up to some word. */
interface Reading extends Step {
  before?: Reading;
}

const better = (one?: Reading, other?: Reading): Reading | undefined =>
  !other || (one && one.score >= other.score) ? one : other;

/** `last` is the subject that was spoken of before. */
function* readPath(said: readonly SaidWord[], subjects: readonly Subject[], last = -1): Steps<Step[]> {
  const words = said.map(({ word }) => word);
  const breaths = said.flatMap(({ paused }, i) => (paused ? [i] : []));
  const start = { score: 0, subject: last, begins: false, cut: 0 };
  /** The best ones whose last remark turned to a subject, and those where it goes on about the one before. */
  let turned: (Reading | undefined)[] = subjects.map((_, s) => (s === last ? start : undefined));
  let stayed: (Reading | undefined)[] = [];
  for (const [i, { word, ...known }] of said.entries()) {
    yield;
    const alone = toldBy(groupsOf(word), subjects);
    const joined = toldBy(i ? pairOf(words[i - 1]!, word) : [], subjects);
    const isStart = i === 0 && last < 0;
    const gap = i || last >= 0 ? gapFeatures(words, breaths, i) : [];
    const cut = i ? gapScore(gap) : 0;
    const hold = holdScore(gap);
    const soFar = subjects.map((_, s) => better(turned[s], stayed[s]));
    const first = soFar.reduce(better, undefined);
    const second = soFar.reduce((best, one) => (one === first ? best : better(best, one)), undefined);
    const after = (before: Reading | undefined, subject: number, begins: boolean, gain: number) =>
      before && { subject, begins, cut, before, score: before.score + gain };
    const next = subjects.map(({ title, bonus = 0 }, s) => {
      const begun = alone.of[s]! + beginnings[title]! + cut + (known.bonus ?? 0);
      const other = isStart ? start : soFar[s] === first ? second : first;
      const [turns, stays, goesOn, goesOnAgain] = [
        after(other, s, true, begun),
        after(soFar[s], s, true, begun + hold + alone.again + bonus),
        after(turned[s], s, false, alone.of[s]! + joined.of[s]!),
        after(stayed[s], s, false, alone.of[s]! + joined.of[s]! + alone.again),
      ];
      const mayBegin = known.begins !== false;
      const mayGoOn = !known.begins && i > 0;
      return {
        turned: better(mayBegin ? turns : undefined, mayGoOn ? goesOn : undefined),
        stayed: better(mayBegin ? stays : undefined, mayGoOn ? goesOnAgain : undefined),
      };
    });
    turned = next.map((one) => one.turned);
    stayed = next.map((one) => one.stayed);
  }
  const steps: Step[] = [];
  let reading = [...turned, ...stayed].reduce(better, undefined);
  for (let n = said.length; reading && n > 0; n--) {
    steps.unshift(reading);
    reading = reading.before;
  }
  return steps;
}

/**
 * The same, but no remark of which `isPart` says that it can't stand by itself: that belongs to the one before it or behind it,
 * whichever suits better.
 */
export function* readWhole(
  said: readonly SaidWord[],
  subjects: readonly Subject[],
  last: number,
  isPart: (start: number, end: number) => boolean,
): Steps<Step[]> {
  let words = said;
  let path = yield* readPath(words, subjects, last);
  for (let start = 0; start < said.length; ) {
    const next = path.findIndex(({ begins }, i) => i > start && begins);
    const end = next < 0 ? said.length : next;
    if (isPart(start, end)) {
      // «У хвоста» · «и в левом канале жидкость»
      const joints = (said[end]?.word === 'и' ? [end] : [start, end]).filter((at) => at > 0 && at < said.length);
      let best: { words: readonly SaidWord[]; path: Step[] } | undefined;
      for (const joint of joints) {
        const joined = words.map((word, i) => (i === joint ? { ...word, begins: false } : word));
        const other = yield* readPath(joined, subjects, last);
        if (!best || other.at(-1)!.score > best.path.at(-1)!.score) best = { words: joined, path: other };
      }
      ({ words, path } = best ?? { words, path });
    }
    start = end;
  }
  return path;
}

/** How well one remark suits each subject. */
export function scoresOf(words: readonly string[], subjects: readonly Subject[], last: number): number[] {
  const told = toldBy(
    words.flatMap((word, i) => [...groupsOf(word), ...(i ? pairOf(words[i - 1]!, word) : [])]),
    subjects,
  );
  const again = last < 0 ? 0 : holdScore(gapFeatures(words, [0], 0)) + told.again;
  return subjects.map(({ title, bonus = 0 }, s) => told.of[s]! + beginnings[title]! + (s === last ? again + bonus : 0));
}
