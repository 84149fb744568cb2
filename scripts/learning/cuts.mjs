// Learns where remarks begin and end: a semi-Markov conditional random field, whose segments are remarks. It weighs what the words
// around a gap tell, and what a whole remark looks like.
import { gapFeatures, LONGEST, PLACES, placeOf, shapedWord, shapeOf } from './material.mjs';
import { adaGrad, averaged, hashOf, random } from './random.mjs';

const DROPOUT = { gaps: 0.1, shapes: 0.2 };
/** Smaller steps change nothing. */
const LEAST = 2e-3;
const SHAPES = 17;

/** The logarithm of the sum of the first so many numbers, whose logarithms these are. */
function sumOfLogs(logs, count) {
  let most = -Infinity;
  for (let i = 0; i < count; i++) most = Math.max(most, logs[i]);
  if (most === -Infinity) return most;
  let sum = 0;
  for (let i = 0; i < count; i++) sum += Math.exp(logs[i] - most);
  return most + Math.log(sum);
}

/**
 * The forward-backward algorithm: how probable it is that a remark begins at one word and ends before another, over all readings
 * of which `may` allows each part.
 */
function forwardBackward(length, weights, may) {
  const before = new Float64Array(length + 1).fill(-Infinity);
  const behind = new Float64Array(length + 1).fill(-Infinity);
  const shares = new Float64Array(length * LONGEST);
  const logs = new Float64Array(LONGEST);
  before[0] = 0;
  behind[length] = 0;
  for (let to = 1; to <= length; to++) {
    let count = 0;
    for (let from = Math.max(0, to - LONGEST); from < to; from++)
      if (before[from] > -Infinity && may(from, to))
        logs[count++] = before[from] + weights[from * LONGEST + to - from - 1];
    before[to] = sumOfLogs(logs, count);
  }
  if (before[length] === -Infinity) return undefined;
  for (let from = length - 1; from >= 0; from--) {
    if (before[from] === -Infinity) continue;
    let count = 0;
    for (let to = from + 1; to <= Math.min(length, from + LONGEST); to++) {
      if (behind[to] === -Infinity || !may(from, to)) continue;
      const at = from * LONGEST + to - from - 1;
      logs[count] = behind[to] + weights[at];
      shares[at] = Math.exp(before[from] + logs[count++] - before[length]);
    }
    behind[from] = sumOfLogs(logs, count);
  }
  return shares;
}

/**
 * `said`: the words of dictations, and whether a remark ends before each: 1, 0, or 2 for perhaps. What is known after the first
 * quarter of the rounds is averaged.
 */
export function learnCuts(said, rounds = 4) {
  const items = said.map(({ words, ends }) => ({
    shaped: words.map(shapedWord),
    gaps: words.map((_, i) => (i ? gapFeatures(words, i).map(placeOf) : [])),
    ends,
    key: hashOf(`${words.join(' ')} ${ends}`),
  }));
  const model = { gaps: new Float32Array(PLACES), shapes: new Float32Array(PLACES) };
  const adjust = adaGrad(model);
  const longest = Math.max(...items.map(({ ends }) => ends.length));
  /** The places of what tells of each stretch of words. */
  const shapes = new Int32Array(longest * LONGEST * SHAPES);

  function learn(item, draw) {
    const { shaped, ends } = item;
    const { length } = shaped;
    const gaps = item.gaps.map((places) => places.filter(() => draw() >= DROPOUT.gaps));
    const hidden = Array.from({ length: SHAPES }, () => draw() < DROPOUT.shapes);
    const cuts = gaps.map((places) => places.reduce((sum, place) => sum + model.gaps[place], 0));
    const shown = hidden.flatMap((isHidden, n) => (isHidden ? [] : n));
    // Nobody takes more than three remarks for one.
    const lastOf = ends.map((_, from) => {
      const [, , third = length] = ends.flatMap((end, i) => (i > from && end === 1 ? [i] : []));
      return Math.min(third, from + LONGEST);
    });
    const weights = new Float64Array(length * LONGEST);
    for (let from = 0; from < length; from++)
      for (let to = from + 1; to <= lastOf[from]; to++) {
        const at = from * LONGEST + to - from - 1;
        shapes.set(shapeOf(shaped, from, to), at * SHAPES);
        let score = cuts[from];
        for (const n of shown) score += model.shapes[shapes[at * SHAPES + n]];
        weights[at] = score;
      }
    const found = forwardBackward(length, weights, (from, to) => to <= lastOf[from]);
    // Of the readings that agree with the marks.
    const lastEnd = ends.map((end, i) => (end === 1 ? i : 0));
    for (let i = 1; i < length; i++) lastEnd[i] ||= lastEnd[i - 1];
    const wanted = forwardBackward(
      length,
      weights,
      (from, to) => (from === 0 || ends[from] > 0) && (to === length || ends[to] > 0) && lastEnd[to - 1] <= from,
    );
    if (!wanted) return;
    const begins = new Float64Array(length);
    for (let from = 0; from < length; from++)
      for (let to = from + 1; to <= lastOf[from]; to++) {
        const at = from * LONGEST + to - from - 1;
        const step = wanted[at] - found[at];
        begins[from] += step;
        if (Math.abs(step) < LEAST) continue;
        for (const n of shown) adjust.shapes(shapes[at * SHAPES + n], step);
      }
    for (let i = 1; i < length; i++)
      if (Math.abs(begins[i]) > LEAST) for (const place of gaps[i]) adjust.gaps(place, begins[i]);
  }

  const known = averaged(model, { rounds, last: 0.75 * rounds }, (round) => {
    const order = items.map((item) => ({ item, key: hashOf(`${item.key} ${round}`) })).sort((a, b) => a.key - b.key);
    for (const { item, key } of order) learn(item, random(key));
  });
  // All of it will be seen.
  for (const [part, hidden] of Object.entries(DROPOUT)) known[part] = known[part].map((value) => value * (1 - hidden));
  return known;
}
