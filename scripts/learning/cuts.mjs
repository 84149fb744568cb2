// Learns where remarks begin and end: a semi-Markov conditional random field, whose segments are remarks. It weighs what the words
// around a gap tell, and what a whole remark looks like.
import { gapFeatures, LONGEST, PLACES, placeOf, shapedWord, shapeOf } from './material.mjs';
import { adaGrad, averaged, eachOnce, hashOf, learnEach, sumOfLogs } from './random.mjs';

const ROUNDS = 3;
/** What it knows after the last rounds is averaged. */
const AVERAGED = 2;
const DROPOUT = { gaps: 0.1, shapes: 0.2 };
/** Smaller steps change nothing. */
const LEAST = 2e-3;
const SHAPES = 17;

/**
 * The forward-backward algorithm: gives the probabilities `shares` that a remark begins at one word and ends before another, from
 * the weights of these, which are -Infinity where none may be. False if there is no way to read the words.
 */
function forwardBackward(length, weights, shares, { before, behind, logs }) {
  before.fill(-Infinity, 1, length + 1);
  before[0] = 0;
  behind[length] = 0;
  shares.fill(0, 0, length * LONGEST);
  for (let to = 1; to <= length; to++) {
    let count = 0;
    for (let from = Math.max(0, to - LONGEST); from < to; from++) {
      const log = before[from] + weights[from * LONGEST + to - from - 1];
      if (log > -Infinity) logs[count++] = log;
    }
    before[to] = sumOfLogs(logs, count);
  }
  if (before[length] === -Infinity) return false;
  for (let from = length - 1; from >= 0; from--) {
    behind[from] = -Infinity;
    if (before[from] === -Infinity) continue;
    let count = 0;
    const most = Math.min(length, from + LONGEST);
    for (let to = from + 1; to <= most; to++) {
      const at = from * LONGEST + to - from - 1;
      const log = behind[to] + weights[at];
      if (log === -Infinity) continue;
      shares[at] = Math.exp(before[from] + log - before[length]);
      logs[count++] = log;
    }
    behind[from] = sumOfLogs(logs, count);
  }
  return true;
}

/** What tells of a gap, always of the same number. */
const GAPS = gapFeatures([], 0).length;

/** Where the second remark behind each word ends, or as far as one may go: nobody takes more than three remarks for one. */
function lastEnds(ends) {
  const { length } = ends;
  const last = new Int32Array(length);
  let [first, second, third] = [length, length, length];
  for (let from = length - 1; from >= 0; from--) {
    last[from] = Math.min(third, from + LONGEST);
    if (ends[from] === 1) [first, second, third] = [from, first, second];
  }
  return last;
}

function itemOf({ words, ends }) {
  const gaps = new Int32Array(words.length * GAPS);
  for (let i = 1; i < words.length; i++) gaps.set(gapFeatures(words, i).map(placeOf), i * GAPS);
  return {
    shaped: words.map(shapedWord),
    gaps,
    ends: Uint8Array.from(ends),
    last: lastEnds(ends),
    key: hashOf(`${words.join(' ')} ${ends}`),
  };
}

/** `said`: the words of dictations, and whether a remark ends before each: 1, 0, or 2 for perhaps. */
export function learnCuts(said) {
  const items = eachOnce(said, itemOf);
  const model = { gaps: new Float32Array(PLACES), shapes: new Float32Array(PLACES) };
  const adjust = adaGrad(model);
  const longest = items.reduce((most, { ends }) => Math.max(most, ends.length), 0);
  // What follows is used for each dictation anew.
  const gaps = new Int32Array(longest * GAPS);
  const gapsTo = new Int32Array(longest);
  /** The places of what tells of each stretch of words. */
  const shapes = new Int32Array(longest * LONGEST * SHAPES);
  const [weights, found, wanted] = [0, 1, 2].map(() => new Float64Array(longest * LONGEST));
  const [before, behind, logs] = [longest + 1, longest + 1, LONGEST].map((length) => new Float64Array(length));
  const room = { before, behind, logs };

  /** Hides a part of what tells of each gap, and gives what the rest weighs. */
  function weightOfGap(item, at, draw) {
    let to = at ? gapsTo[at - 1] : 0;
    let sum = 0;
    for (let i = at * GAPS; at && i < (at + 1) * GAPS; i++)
      if (draw() >= DROPOUT.gaps) {
        const place = item.gaps[i];
        gaps[to++] = place;
        sum += model.gaps[place];
      }
    gapsTo[at] = to;
    return sum;
  }

  function learn(item, draw) {
    const { shaped, ends, last } = item;
    const { length } = shaped;
    const cuts = Float64Array.from(ends, (_, at) => weightOfGap(item, at, draw));
    const shown = Int32Array.from(Array.from({ length: SHAPES }, (_, n) => (draw() < DROPOUT.shapes ? [] : n)).flat());
    weights.fill(-Infinity, 0, length * LONGEST);
    for (let from = 0; from < length; from++)
      for (let to = from + 1; to <= last[from]; to++) {
        const at = from * LONGEST + to - from - 1;
        const places = shapeOf(shaped, from, to);
        let score = cuts[from];
        for (let i = 0; i < shown.length; i++) {
          const place = places[shown[i]];
          shapes[at * SHAPES + i] = place;
          score += model.shapes[place];
        }
        weights[at] = score;
      }
    forwardBackward(length, weights, found, room);
    // Of the readings that agree with the marks.
    for (let from = 0; from < length; from++) {
      let isOne = from === 0 || ends[from] > 0;
      for (let to = from + 1; to <= last[from]; to++) {
        if (!isOne || (to < length && !ends[to])) weights[from * LONGEST + to - from - 1] = -Infinity;
        isOne &&= ends[to] !== 1;
      }
    }
    if (!forwardBackward(length, weights, wanted, room)) return;
    for (let from = 0; from < length; from++) {
      let begins = 0;
      for (let to = from + 1; to <= last[from]; to++) {
        const at = from * LONGEST + to - from - 1;
        const step = wanted[at] - found[at];
        begins += step;
        if (Math.abs(step) < LEAST) continue;
        for (let i = at * SHAPES; i < at * SHAPES + shown.length; i++) adjust.shapes(shapes[i], step);
      }
      if (from && Math.abs(begins) > LEAST)
        for (let i = gapsTo[from - 1]; i < gapsTo[from]; i++) adjust.gaps(gaps[i], begins);
    }
  }

  const known = averaged(model, { rounds: ROUNDS, last: AVERAGED }, (round) => learnEach(items, round, learn));
  // All of it will be seen.
  for (const [part, hidden] of Object.entries(DROPOUT)) known[part] = known[part].map((value) => value * (1 - hidden));
  return known;
}
