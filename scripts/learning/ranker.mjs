// Learns which of several options is meant, by their traits: a small neural network scores each, and a softmax compares them.
import { hashOf, random } from './random.mjs';

const [HIDDEN, ROUNDS, LAST] = [16, 16, 5];
const [RATE, FORGET] = [0.05, 2e-4];
/** So much of what is shown is hidden each time. */
const HIDE = 0.2;
/**
 * Trait weights are stored as whole steps from -127 to 127, so they reach about 4 either way; 0.4
 * becomes 13.
 */
const STEP = 1 / 32;
/** What shows in fewer items teaches nothing. */
const RARE = 5;
/** Behind this round only those options teach that somebody may take for the right one. */
const [PRUNED, LEAST] = [2, 3e-4];

/** The places of the traits of all options of an item stand one behind the other. */
function kept({ weight, options, places }, isKept) {
  const own = options.filter(isKept);
  const all = own.flatMap(({ from, to }) => [...places.subarray(from, to)]);
  let end = 0;
  const moved = own.map(({ from, to, isRight }) => {
    end += to - from;
    // By now end includes this option, so its new start is end less its length. Of options at 0-3,
    // 3-5 and 5-9, the first and third move to 0-3 and 3-7.
    return { isRight, from: end - to + from, to: end };
  });
  return { weight, options: moved, places: Int32Array.from(all) };
}

/** Each item has options, some of them right; where none is, none is meant. */
export function learnRanker(items) {
  const [known, times, read] = [new Map(), [], []];
  for (const { options, weight = 1 } of items) {
    const places = [];
    const own = options.map(({ traits, isRight }) => {
      const from = places.length;
      for (const trait of traits) {
        const place = known.get(trait) ?? known.size;
        if (place === known.size) known.set(trait, place);
        places.push(place);
      }
      return { isRight, from, to: places.length };
    });
    // The set counts a trait once for an item, however many of its options show it.
    for (const place of new Set(places)) times[place] = (times[place] ?? 0) + 1;
    read.push({ weight, options: own, places: Int32Array.from(places) });
  }
  const traits = [...known.keys()].filter((_, i) => times[i] >= RARE).sort();
  const placeOf = new Map(traits.map((trait, i) => [trait, i]));
  // Numbers given while reading become rows of the model; a rare trait gets -1, which isShown
  // passes over.
  const moved = Int32Array.from(known.keys(), (trait) => placeOf.get(trait) ?? -1);
  for (const { places } of read) for (const [i, place] of places.entries()) places[i] = moved[place];

  const draw = random(3);
  // For each trait what it tells the hidden units, and what it tells by itself.
  const size = HIDDEN + 1;
  // Each trait has a row of 17 weights: 16 for the hidden units and, last, the one it adds to the
  // score directly, which starts at 0.
  const model = {
    traits: Float32Array.from({ length: traits.length * size }, (_, i) => (i % size < HIDDEN ? (draw() - 0.5) / 5 : 0)),
    bias: new Float32Array(HIDDEN).fill(0.1),
    out: Float32Array.from({ length: HIDDEN }, () => (draw() - 0.5) * 0.6),
  };
  const perWeight = (start) =>
    Object.fromEntries(Object.entries(model).map(([part, { length }]) => [part, new Float32Array(length).fill(start)]));
  const [slopesSoFar, sums] = [perWeight(0.05), perWeight(0)];
  const change = (part, at, slope) => {
    const all = slope + FORGET * model[part][at];
    slopesSoFar[part][at] += all * all;
    model[part][at] -= (RATE * all) / Math.sqrt(slopesSoFar[part][at]);
  };

  const units = new Float32Array(HIDDEN);
  // Depends on place and by alone, so scoreOf and teach hide the same traits, and so do all
  // options of an item within a round.
  const isShown = (place, by) =>
    place >= 0 && (Math.imul(by ^ Math.imul(place, 0x9e3779b1), 0x85ebca6b) >>> 16) % 100 >= 100 * HIDE;
  function scoreOf(places, { from, to }, by) {
    units.set(model.bias);
    let score = 0;
    for (let at = from; at < to; at++) {
      const place = places[at];
      if (!isShown(place, by)) continue;
      for (let i = 0; i < HIDDEN; i++) units[i] += model.traits[place * size + i];
      score += model.traits[place * size + HIDDEN];
    }
    for (let i = 0; i < HIDDEN; i++) if (units[i] > 0) score += units[i] * model.out[i];
    return score;
  }
  function teach(places, option, by, slope) {
    // Fills units again: they are shared, and hold whatever option was scored last.
    scoreOf(places, option, by);
    // Taken before out changes below, so that the slopes belong to the score just made.
    const slopes = units.map((unit, i) => (unit > 0 ? slope * model.out[i] : 0));
    for (let i = 0; i < HIDDEN; i++) {
      if (units[i] <= 0) continue;
      change('out', i, slope * units[i]);
      change('bias', i, slopes[i]);
    }
    for (let at = option.from; at < option.to; at++) {
      const place = places[at];
      if (!isShown(place, by)) continue;
      for (let i = 0; i < HIDDEN; i++) if (slopes[i]) change('traits', place * size + i, slopes[i]);
      change('traits', place * size + HIDDEN, slope);
    }
  }

  for (let round = 0; round < ROUNDS; round++) {
    const order = read.map((_, i) => ({ i, by: hashOf(`${i} ${round}`) })).sort((a, b) => a.by - b.by);
    for (const { i, by } of order) {
      const { weight, options, places } = read[i];
      const odds = options.map((option) => Math.exp(Math.min(50, scoreOf(places, option, by))));
      // The 1 is for choosing none, with score 0. Odds of 1 and 3 make a sum of 5: 0.2, 0.6, and
      // 0.2 for none.
      const sum = odds.reduce((all, one) => all + one, 1);
      const right = odds.reduce((all, one, at) => all + (options[at].isRight ? one : 0), 0);
      for (const [at, option] of options.entries()) {
        // Probability less what it should be; several right options share the 1 by their odds. If
        // the second of two with odds 1 and 3 is right, the slopes are 0.2 and 0.6 - 1 = -0.4.
        const slope = weight * (odds[at] / sum - (option.isRight ? odds[at] / right : 0));
        if (Math.abs(slope) > 2e-3) teach(places, option, by, slope);
      }
      if (round === PRUNED) read[i] = kept(read[i], ({ isRight }, at) => isRight || odds[at] / sum > LEAST);
    }
    if (round >= ROUNDS - LAST)
      for (const [part, weights] of Object.entries(model))
        for (let i = 0; i < weights.length; i++) sums[part][i] += weights[i] / LAST;
  }
  // Only trait weights shrink by the hidden share, as only traits were hidden; bias and out keep
  // their size.
  const bytes = Int8Array.from(sums.traits, (weight) =>
    Math.max(-127, Math.min(127, Math.round((weight * (1 - HIDE)) / STEP))),
  );
  // Line k of traits belongs to the 17 bytes from k * 17 on, so both must keep the same order, and
  // no trait may hold a line break.
  return {
    traits: traits.join('\n'),
    step: STEP,
    weights: Buffer.from(bytes.buffer).toString('base64'),
    ...Object.fromEntries(['bias', 'out'].map((part) => [part, [...sums[part]].map((one) => Number(one.toFixed(4)))])),
  };
}
