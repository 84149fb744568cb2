// Learns where commas stand: a small recurrent neural network reads each sentence from both ends, and the words around a gap tell of
// it, too. By stochastic gradient descent, through all that was read.
import { reportCode } from './code.mjs';
import { gapFeatures, PLACES, placeOf, tokensOf } from './material.mjs';
import { bytes } from './packed.mjs';
import { averaged, hashOf, random, shownOf } from './random.mjs';
import { sourcesDigest } from './sources.mjs';

const CODE = `
  export * from './placing/commaTraits.ts';
  export * from './placing/recurrent.ts';
`;
const { EACH, read, SIZE, setWord, told, UNITS, WIDTH, WORD_PLACES, wayFor, wordPlaces } = await reportCode(CODE);

/** Behind the traits of words stands what tells of all words of a sentence that it was spoken. */
const SPOKEN = WORD_PLACES;

const [ROUNDS, LAST] = [5, 2];
/** Written reports are many: each round shows one in so many, and all that was spoken. */
const WRITTEN = 2;
/** So much of what is shown is hidden each time. */
const HIDE = 0.1;
const [RATE, START] = [0.1, 1e-3];
/** Whoever errs by less has nothing to learn from a gap, or from a whole sentence. */
const LEAST = { gap: 2e-3, sentence: 0.05 };
const TOGETHER = 4;
const LONGEST = 80;
const GAPS = gapFeatures([], 0).length;

function itemOf([text, isSpoken]) {
  const tokens = tokensOf(text);
  const words = tokens.map(({ word }) => word);
  const between = tokens.map(({ start }, i) => text.slice(tokens[i - 1]?.end ?? start, start));
  return {
    isSpoken,
    words: words.map(wordPlaces),
    commas: between.map((marks) => Number(/[,;–—]|[.:!?]\s/.test(marks))),
    gaps: Int32Array.from(words.flatMap((_, at) => gapFeatures(words, at).map(placeOf))),
    key: hashOf(text),
  };
}

/** `texts`: each with whether it was spoken. */
function learnCommas(texts) {
  const items = texts.map(itemOf).filter(({ words }) => words.length > 1 && words.length <= LONGEST);
  const draw = random(3);
  const about = (Numbers, length, most) => Numbers.from({ length }, () => (2 * draw() - 1) * most);
  const model = {
    traits: about(Float32Array, (WORD_PLACES + 1) * SIZE, 0.1),
    gaps: new Float32Array(PLACES),
    onward: about(Float64Array, 2 * SIZE * WIDTH, 1 / Math.sqrt(WIDTH)),
    back: about(Float64Array, 2 * SIZE * WIDTH, 1 / Math.sqrt(WIDTH)),
    units: about(Float64Array, UNITS * WIDTH, 1 / Math.sqrt(WIDTH)),
    tells: about(Float64Array, UNITS + 1, 0.2),
  };
  const squares = Object.fromEntries(
    Object.entries(model).map(([part, { length }]) => [part, new Float32Array(length).fill(START)]),
  );
  const change = (weights, known, at, slope) => {
    known[at] += slope * slope;
    weights[at] -= (RATE * slope) / Math.sqrt(known[at]);
  };
  /** What every sentence uses changes once for several of them, by the sum of their slopes. */
  const DENSE = ['onward', 'back', 'units', 'tells'];
  const slopes = Object.fromEntries(DENSE.map((part) => [part, new Float64Array(model[part].length)]));

  let taught = 0;
  function changeAll(weights, known, all) {
    for (let i = 0; i < all.length; i++) change(weights, known, i, all[i]);
    all.fill(0);
  }

  const ways = { onward: wayFor(LONGEST), back: wayFor(LONGEST) };
  /** The slopes of what is known before each word and behind the last one, and of the words. */
  const known = { onward: new Float64Array((LONGEST + 1) * SIZE), back: new Float64Array((LONGEST + 1) * SIZE) };
  const ofWords = new Float64Array(LONGEST * SIZE);
  const errors = new Float64Array(LONGEST);
  const active = new Float64Array(UNITS);
  const line = new Float64Array(WIDTH);

  function changeWord(weights, known, place, word) {
    for (let i = 0; i < SIZE; i++) change(weights, known, place + i, ofWords[word + i]);
  }

  /** What would have been better to know and to see, from the last word read to the first. */
  function teachReading(part, length, wordAt) {
    const { lines, shares, news } = ways[part];
    const [weights, own, wanted] = [model[part], slopes[part], known[part]];
    for (let at = length - 1; at >= 0; at--) {
      const start = at * WIDTH;
      line.fill(0);
      for (let i = 0; i < SIZE; i++) {
        const slope = wanted[(at + 1) * SIZE + i];
        const [share, found] = [shares[at * SIZE + i], news[at * SIZE + i]];
        const ofShare = slope * (found - lines[start + SIZE + i]) * share * (1 - share);
        const ofNews = slope * share * (1 - found * found);
        wanted[at * SIZE + i] += slope * (1 - share);
        const [a, b] = [i * WIDTH, (SIZE + i) * WIDTH];
        for (let n = 0; n < WIDTH; n++) {
          const value = lines[start + n];
          own[a + n] += ofShare * value;
          own[b + n] += ofNews * value;
          line[n] += weights[a + n] * ofShare + weights[b + n] * ofNews;
        }
      }
      const word = wordAt(at) * SIZE;
      for (let i = 0; i < SIZE; i++) {
        ofWords[word + i] += line[i];
        wanted[at * SIZE + i] += line[SIZE + i];
      }
    }
  }

  function teachGap(at, length, error) {
    const { units, tells } = model;
    told(model, ways.onward, ways.back, at, length - at, active);
    slopes.tells[UNITS] += error;
    const [before, behind] = [at * SIZE, (length - at) * SIZE];
    const [beforeLine, behindLine] = [at * WIDTH + SIZE, (length - at) * WIDTH + SIZE];
    for (let unit = 0; unit < UNITS; unit++) {
      if (!active[unit]) continue;
      slopes.tells[unit] += error * active[unit];
      const slope = error * tells[unit];
      const own = unit * WIDTH;
      for (let i = 0; i < SIZE; i++) {
        known.onward[before + i] += slope * units[own + i];
        known.back[behind + i] += slope * units[own + SIZE + i];
        slopes.units[own + i] += slope * ways.onward.lines[beforeLine + i];
        slopes.units[own + SIZE + i] += slope * ways.back.lines[behindLine + i];
      }
      slopes.units[own + 2 * SIZE] += slope;
    }
  }

  function learn({ words, gaps, commas, isSpoken }, hides) {
    const { length } = words;
    const shown = words.map((places) => {
      const own = shownOf(places, HIDE, hides);
      return isSpoken ? [...own, SPOKEN] : own;
    });
    for (const [i, places] of shown.entries()) {
      setWord(ways.onward.lines, i, model.traits, places);
      setWord(ways.back.lines, length - 1 - i, model.traits, places);
    }
    for (const part of ['onward', 'back']) read(model[part], ways[part], length);
    const around = [];
    let most = 0;
    for (let at = 1; at < length; at++) {
      around[at] = shownOf(gaps.subarray(at * GAPS, (at + 1) * GAPS), HIDE, hides);
      let score = told(model, ways.onward, ways.back, at, length - at, active);
      for (const place of around[at]) score += model.gaps[place];
      errors[at] = 1 / (1 + Math.exp(-score)) - commas[at];
      most = Math.max(most, Math.abs(errors[at]));
    }
    if (most < LEAST.sentence) return;

    for (const part of [known.onward, known.back]) part.fill(0, 0, (length + 1) * SIZE);
    ofWords.fill(0, 0, length * SIZE);
    for (let at = 1; at < length; at++) {
      if (Math.abs(errors[at]) < LEAST.gap) continue;
      teachGap(at, length, errors[at]);
      for (const place of around[at]) change(model.gaps, squares.gaps, place, errors[at]);
    }
    teachReading('onward', length, (at) => at);
    teachReading('back', length, (at) => length - 1 - at);
    if (++taught % TOGETHER === 0) for (const part of DENSE) changeAll(model[part], squares[part], slopes[part]);
    for (const [word, places] of shown.entries())
      for (const place of places) changeWord(model.traits, squares.traits, place * SIZE, word * SIZE);
  }

  const learnt = averaged(model, { rounds: ROUNDS, last: LAST }, (round) => {
    const order = items
      .filter(({ isSpoken, key }) => isSpoken || (key + round) % WRITTEN === 0)
      .map((item) => ({ item, key: hashOf(`${item.key} ${round}`) }))
      .sort((a, b) => a.key - b.key);
    for (const { item, key } of order) learn(item, random(key));
  });
  // All of it will be seen.
  for (const part of ['traits', 'gaps']) learnt[part] = learnt[part].map((value) => value * (1 - HIDE));
  return learnt;
}

/** So many of ten sentences go on with the next one, as long as both are no longer than this. */
const [JOINED, MOST] = [4, 300];
/**
 * What signed reports say, each text once. Somebody who dictates may say two sentences in one go, and a comma is the least that
 * belongs between them.
 */
function textsOf(dictations) {
  const known = new Map();
  for (const { remarks, isReport, isSpoken } of dictations) {
    if (!isReport) continue;
    let text = '';
    for (const { breaths } of remarks) {
      const next = breaths.join(' ');
      const both = `${text}. ${next}`;
      const isJoined = text && both.length < MOST && hashOf(both) % 10 < JOINED;
      if (!isJoined) known.set(text, isSpoken);
      text = isJoined ? both : next;
    }
    known.set(text, isSpoken);
  }
  return [...known];
}

/** Who dictates wants the commas of a signed report, but speaks in other sentences: he is taken for so much of a speaker. */
const SPEAKS = 0.2;
function withStyle(traits) {
  const own = traits.slice(0, WORD_PLACES * SIZE);
  for (let i = 0; i < SIZE; i++) own[EACH * SIZE + i] += SPEAKS * traits[SPOKEN * SIZE + i];
  return own;
}

const STEP = 1 / 64;
const fineBytes = (weights) =>
  Buffer.from(
    Int8Array.from(weights, (weight) => Math.max(-127, Math.min(127, Math.round(weight / STEP)))).buffer,
  ).toString('base64');

/** What `src/report/placing/learned-commas.json` holds. */
export async function commas(dictations) {
  const { traits, gaps, ...dense } = learnCommas(textsOf(dictations));
  const rounded = (weights) => Array.from(weights, (weight) => Number(weight.toFixed(3))).join(' ');
  return {
    of: await commasDigest(),
    step: STEP,
    traits: fineBytes(withStyle(traits)),
    gaps: bytes(gaps),
    ...Object.fromEntries(Object.entries(dense).map(([part, weights]) => [part, rounded(weights)])),
  };
}

export const commasDigest = () => sourcesDigest(CODE, 'commas.mjs');
