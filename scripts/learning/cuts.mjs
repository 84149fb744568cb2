// Learns where remarks begin and end: a semi-Markov conditional random field, whose segments are remarks. It weighs what the words
// around a gap tell, and what a whole remark looks like.
import { gapFeatures, LONGEST, PLACES, placeOf, shapedWord, shapeOf } from './material.mjs';
import { adaGrad, averaged, hashOf, random } from './random.mjs';

const DROPOUT = { gaps: 0.1, shapes: 0.2 };
/** Smaller steps change nothing. */
const LEAST = 2e-3;
const SHAPES = 17;

/**
 * The forward-backward algorithm: how probable it is that a remark begins at one word and ends before another, over all readings
 * of which `may` allows each part.
 */
function forwardBackward(length, weights, may) {
  const before = new Float64Array(length + 1).fill(-Infinity);
  const behind = new Float64Array(length + 1).fill(-Infinity);
  const parts = [];
  before[0] = 0;
  behind[length] = 0;
  const scores = [];
  const sumOfLogs = () => {
    const most = Math.max(...scores);
    return most === -Infinity ? most : most + Math.log(scores.reduce((sum, score) => sum + Math.exp(score - most), 0));
  };
  for (let to = 1; to <= length; to++) {
    scores.length = 0;
    for (let from = Math.max(0, to - LONGEST); from < to; from++) {
      if (before[from] === -Infinity || !may(from, to)) continue;
      parts.push([from, to]);
      scores.push(before[from] + weights[from * LONGEST + to - from - 1]);
    }
    before[to] = scores.length ? sumOfLogs() : -Infinity;
  }
  if (before[length] === -Infinity) return undefined;
  const shares = new Float64Array(length * LONGEST);
  const waiting = Array.from({ length: length + 1 }, () => []);
  for (const [from, to] of parts) waiting[from].push(to);
  for (let from = length - 1; from >= 0; from--) {
    scores.length = 0;
    for (const to of waiting[from]) scores.push(behind[to] + weights[from * LONGEST + to - from - 1]);
    if (scores.length) behind[from] = sumOfLogs();
    for (const [n, to] of waiting[from].entries())
      shares[from * LONGEST + to - from - 1] = Math.exp(before[from] + scores[n] - before[length]);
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

  function learn(item, draw) {
    const { shaped, ends } = item;
    const { length } = shaped;
    const gaps = item.gaps.map((places) => places.filter(() => draw() >= DROPOUT.gaps));
    const hidden = Array.from({ length: SHAPES }, () => draw() < DROPOUT.shapes);
    const cuts = gaps.map((places) => places.reduce((sum, place) => sum + model.gaps[place], 0));
    const shapeAt = (from, to) => shapeOf(shaped, from, to).filter((_, n) => !hidden[n]);
    // Nobody takes more than three remarks for one.
    const lastOf = ends.map((_, from) => {
      const [, , third = length] = ends.flatMap((end, i) => (i > from && end === 1 ? [i] : []));
      return Math.min(third, from + LONGEST);
    });
    const weights = new Float64Array(length * LONGEST);
    for (let from = 0; from < length; from++)
      for (let to = from + 1; to <= lastOf[from]; to++) {
        let score = cuts[from];
        const shape = shapeOf(shaped, from, to);
        for (let n = 0; n < SHAPES; n++) if (!hidden[n]) score += model.shapes[shape[n]];
        weights[from * LONGEST + to - from - 1] = score;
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
        for (const place of shapeAt(from, to)) adjust.shapes(place, step);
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
