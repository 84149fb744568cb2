// The arithmetic by which `marks.mjs` learns, in AssemblyScript: JavaScript would need many times as long. The same network reads in
// `src/report/placing/recurrent.ts`, and its weights lie here as they do there.

/** So many numbers stand for a word, and as many for what is known after it. */
export const SIZE: i32 = 32;
export const UNITS: i32 = 32;
/** Nothing, a comma or a full stop. */
export const MARKS: i32 = 3;
export const TRAIT_PLACES: i32 = 1 << 15;
export const GAP_PLACES: i32 = 1 << 19;
export const LONGEST: i32 = 1000;

/** A word's entry in `input`: which marks may stand before it, how many traits and gap traits follow, and their places. */
export const MOST_TRAITS: i32 = 12;
export const MOST_GAPS: i32 = 28;
export const ENTRY: i32 = 3 + MOST_TRAITS + MOST_GAPS;

const BOTH: i32 = 2 * SIZE;
/** From a word, from what is known before it, and from what always holds, to how much of that is new, and what. */
const WAY: i32 = (BOTH + 1) * BOTH;

// Where each part begins in `weights`.
const TRAITS: i32 = 0;
const GAPS: i32 = TRAITS + TRAIT_PLACES * SIZE;
const WAYS: i32 = GAPS + MARKS * GAP_PLACES;
const OF_UNITS: i32 = WAYS + 2 * WAY;
const TELLS: i32 = OF_UNITS + (BOTH + 1) * UNITS;
const TOLD: i32 = UNITS + 1;
/** In fours, in which all is reckoned. */
export const WEIGHTS: i32 = (TELLS + MARKS * TOLD + 3) & ~3;

export const weights: usize = memory.data(WEIGHTS * 4, 16);
/** The squares of all slopes so far, for AdaGrad. */
export const squares: usize = memory.data(WEIGHTS * 4, 16);
export const input: usize = memory.data(LONGEST * ENTRY * 4, 16);

/** What each dictation uses for every word changes once, by the sum of its slopes. */
const DENSE: i32 = WEIGHTS - WAYS;
const slopes: usize = memory.data(DENSE * 4, 16);

const words: usize = memory.data(LONGEST * SIZE * 4, 16);
const wordSlopes: usize = memory.data(LONGEST * SIZE * 4, 16);
const LINES: i32 = (LONGEST + 1) * SIZE;
/** For both ways: what is known before each word and behind the last, how much of it is new, and what. */
const known: usize = memory.data(2 * LINES * 4, 16);
const knownSlopes: usize = memory.data(2 * LINES * 4, 16);
const shares: usize = memory.data(2 * LINES * 4, 16);
const news: usize = memory.data(2 * LINES * 4, 16);

const sumsOfWay: usize = memory.data(BOTH * 4, 16);
const active: usize = memory.data(UNITS * 4, 16);
const unitSlopes: usize = memory.data(UNITS * 4, 16);
const scoresOfGap: usize = memory.data(MARKS * 4, 16);

// @ts-ignore: decorators of AssemblyScript
@inline function get(part: usize, at: i32): f32 {
  return load<f32>(part + (<usize>at << 2));
}
// @ts-ignore
@inline function set(part: usize, at: i32, value: f32): void {
  store<f32>(part + (<usize>at << 2), value);
}
// @ts-ignore
@inline function four(part: usize, at: i32): v128 {
  return v128.load(part + (<usize>at << 2));
}
// @ts-ignore
@inline function setFour(part: usize, at: i32, value: v128): void {
  v128.store(part + (<usize>at << 2), value);
}
// @ts-ignore
@inline function sumOf(value: v128): f32 {
  return (
    f32x4.extract_lane(value, 0) + f32x4.extract_lane(value, 1) + f32x4.extract_lane(value, 2) + f32x4.extract_lane(value, 3)
  );
}

/** e to the power of `x`: a polynomial gives the fraction of the power of two, and the exponent's bits the rest. */
// @ts-ignore
@inline function exp(x: v128): v128 {
  const power = f32x4.mul(f32x4.max(f32x4.min(x, f32x4.splat(80)), f32x4.splat(-80)), f32x4.splat(1.44269504));
  const whole = f32x4.floor(power);
  const rest = f32x4.sub(power, whole);
  let value = f32x4.splat(0.0018775767);
  value = f32x4.add(f32x4.mul(value, rest), f32x4.splat(0.0089893397));
  value = f32x4.add(f32x4.mul(value, rest), f32x4.splat(0.0558263180));
  value = f32x4.add(f32x4.mul(value, rest), f32x4.splat(0.2401536206));
  value = f32x4.add(f32x4.mul(value, rest), f32x4.splat(0.6931530732));
  value = f32x4.add(f32x4.mul(value, rest), f32x4.splat(0.9999999404));
  const exponent = i32x4.shl(i32x4.add(i32x4.trunc_sat_f32x4_s(whole), i32x4.splat(127)), 23);
  return f32x4.mul(value, exponent);
}
// @ts-ignore
@inline function sigmoid(x: v128): v128 {
  return f32x4.div(f32x4.splat(1), f32x4.add(f32x4.splat(1), exp(f32x4.neg(x))));
}
function exponential(x: f32): f32 {
  return f32x4.extract_lane(exp(f32x4.splat(x)), 0);
}

let rate: f32 = 0;

// @ts-ignore
@inline function change(at: i32, slope: f32): void {
  const square = get(squares, at) + slope * slope;
  set(squares, at, square);
  set(weights, at, get(weights, at) - (rate * slope) / sqrt<f32>(square));
}
// @ts-ignore
@inline function changeFour(at: i32, slope: v128): void {
  const square = f32x4.add(four(squares, at), f32x4.mul(slope, slope));
  setFour(squares, at, square);
  const step = f32x4.div(f32x4.mul(f32x4.splat(rate), slope), f32x4.sqrt(square));
  setFour(weights, at, f32x4.sub(four(weights, at), step));
}

// @ts-ignore
@inline function entry(word: i32, at: i32): i32 {
  return load<i32>(input + (<usize>(word * ENTRY + at) << 2));
}

function readWords(length: i32): void {
  for (let word = 0; word < length; word++) {
    const own = word * SIZE;
    memory.fill(words + (<usize>own << 2), 0, SIZE * 4);
    const count = entry(word, 1);
    for (let n = 0; n < count; n++) {
      const from = TRAITS + entry(word, 3 + n) * SIZE;
      for (let i = 0; i < SIZE; i += 4) setFour(words, own + i, f32x4.add(four(words, own + i), four(weights, from + i)));
    }
  }
}

function readWay(way: i32, length: i32): void {
  const own = WAYS + way * WAY;
  const lines = way * LINES;
  memory.fill(known + (<usize>lines << 2), 0, SIZE * 4);
  for (let at = 0; at < length; at++) {
    const word = (way ? length - 1 - at : at) * SIZE;
    const line = lines + at * SIZE;
    memory.copy(sumsOfWay, weights + (<usize>(own + BOTH * BOTH) << 2), BOTH * 4);
    for (let n = 0; n < SIZE; n++) {
      const value = f32x4.splat(get(words, word + n));
      const before = f32x4.splat(get(known, line + n));
      const ofWord = own + n * BOTH;
const ofKnown = own + (SIZE + n) * BOTH;
      for (let i = 0; i < BOTH; i += 4) {
        const told = f32x4.add(f32x4.mul(four(weights, ofWord + i), value), f32x4.mul(four(weights, ofKnown + i), before));
        setFour(sumsOfWay, i, f32x4.add(four(sumsOfWay, i), told));
      }
    }
    for (let i = 0; i < SIZE; i += 4) {
      const share = sigmoid(four(sumsOfWay, i));
      // The hyperbolic tangent
      const twice = f32x4.mul(f32x4.splat(2), four(sumsOfWay, SIZE + i));
      const found = f32x4.sub(f32x4.mul(f32x4.splat(2), sigmoid(twice)), f32x4.splat(1));
      const last = four(known, line + i);
      setFour(shares, line + i, share);
      setFour(news, line + i, found);
      setFour(known, line + SIZE + i, f32x4.add(last, f32x4.mul(share, f32x4.sub(found, last))));
    }
  }
}

/** What would have been better to know and to see, from the last word read to the first. */
function teachWay(way: i32, length: i32): void {
  const own = WAYS + way * WAY;
  const ofSlopes = way * WAY;
  const lines = way * LINES;
  for (let at = length - 1; at >= 0; at--) {
    const word = (way ? length - 1 - at : at) * SIZE;
    const line = lines + at * SIZE;
    for (let i = 0; i < SIZE; i += 4) {
      const slope = four(knownSlopes, line + SIZE + i);
      const share = four(shares, line + i);
      const found = four(news, line + i);
      const rest = f32x4.sub(f32x4.splat(1), share);
      const ofShare = f32x4.mul(f32x4.mul(slope, f32x4.sub(found, four(known, line + i))), f32x4.mul(share, rest));
      const ofNews = f32x4.mul(f32x4.mul(slope, share), f32x4.sub(f32x4.splat(1), f32x4.mul(found, found)));
      setFour(sumsOfWay, i, ofShare);
      setFour(sumsOfWay, SIZE + i, ofNews);
      setFour(knownSlopes, line + i, f32x4.add(four(knownSlopes, line + i), f32x4.mul(slope, rest)));
    }
    for (let n = 0; n < SIZE; n++) {
      const value = f32x4.splat(get(words, word + n));
      const before = f32x4.splat(get(known, line + n));
      const ofWord = n * BOTH;
const ofKnown = (SIZE + n) * BOTH;
      let wordSlope = f32x4.splat(0);
      let knownSlope = f32x4.splat(0);
      for (let i = 0; i < BOTH; i += 4) {
        const slope = four(sumsOfWay, i);
        wordSlope = f32x4.add(wordSlope, f32x4.mul(four(weights, own + ofWord + i), slope));
        knownSlope = f32x4.add(knownSlope, f32x4.mul(four(weights, own + ofKnown + i), slope));
        const a = ofSlopes + ofWord + i;
const b = ofSlopes + ofKnown + i;
        setFour(slopes, a, f32x4.add(four(slopes, a), f32x4.mul(value, slope)));
        setFour(slopes, b, f32x4.add(four(slopes, b), f32x4.mul(before, slope)));
      }
      set(wordSlopes, word + n, get(wordSlopes, word + n) + sumOf(wordSlope));
      set(knownSlopes, line + n, get(knownSlopes, line + n) + sumOf(knownSlope));
    }
    const always = ofSlopes + BOTH * BOTH;
    for (let i = 0; i < BOTH; i += 4) setFour(slopes, always + i, f32x4.add(four(slopes, always + i), four(sumsOfWay, i)));
  }
}

/** Whoever is so sure of the marks that may stand has nothing to learn from a gap. */
const SURE: f32 = 0.995;

function learnGap(at: i32, length: i32): void {
  const allowed = entry(at, 0);
  if (!allowed) return;
  const before = at * SIZE;
  const behind = LINES + (length - at) * SIZE;
  memory.copy(active, weights + (<usize>(OF_UNITS + BOTH * UNITS) << 2), UNITS * 4);
  for (let n = 0; n < SIZE; n++) {
    const first = f32x4.splat(get(known, before + n));
    const second = f32x4.splat(get(known, behind + n));
    const ofFirst = OF_UNITS + n * UNITS;
const ofSecond = OF_UNITS + (SIZE + n) * UNITS;
    for (let unit = 0; unit < UNITS; unit += 4) {
      const told = f32x4.add(f32x4.mul(four(weights, ofFirst + unit), first), f32x4.mul(four(weights, ofSecond + unit), second));
      setFour(active, unit, f32x4.add(four(active, unit), told));
    }
  }
  for (let unit = 0; unit < UNITS; unit += 4) setFour(active, unit, f32x4.max(four(active, unit), f32x4.splat(0)));

  const count = entry(at, 2);
  const gaps = 3 + MOST_TRAITS;
  let most: f32 = -Infinity;
  for (let mark = 0; mark < MARKS; mark++) {
    const tells = TELLS + mark * TOLD;
    let score = get(weights, tells + UNITS);
    for (let unit = 0; unit < UNITS; unit++) score += get(weights, tells + unit) * get(active, unit);
    for (let n = 0; n < count; n++) score += get(weights, GAPS + mark * GAP_PLACES + entry(at, gaps + n));
    set(scoresOfGap, mark, score);
    most = max(most, score);
  }
  let all: f32 = 0;
  let right: f32 = 0;
  for (let mark = 0; mark < MARKS; mark++) {
    const share = exponential(get(scoresOfGap, mark) - most);
    set(scoresOfGap, mark, share);
    all += share;
    if ((allowed >> mark) & 1) right += share;
  }
  if (right > SURE * all) return;

  memory.fill(unitSlopes, 0, UNITS * 4);
  for (let mark = 0; mark < MARKS; mark++) {
    const share = get(scoresOfGap, mark);
    const slope = share / all - ((allowed >> mark) & 1 ? share / max(right, <f32>1e-6) : 0);
    const tells = TELLS + mark * TOLD;
    const own = tells - WAYS;
    set(slopes, own + UNITS, get(slopes, own + UNITS) + slope);
    for (let unit = 0; unit < UNITS; unit++) {
      set(unitSlopes, unit, get(unitSlopes, unit) + slope * get(weights, tells + unit));
      set(slopes, own + unit, get(slopes, own + unit) + slope * get(active, unit));
    }
    for (let n = 0; n < count; n++) change(GAPS + mark * GAP_PLACES + entry(at, gaps + n), slope);
  }
  for (let unit = 0; unit < UNITS; unit++) if (get(active, unit) <= 0) set(unitSlopes, unit, 0);
  const ofUnits = OF_UNITS - WAYS;
  for (let n = 0; n < SIZE; n++) {
    const first = f32x4.splat(get(known, before + n));
    const second = f32x4.splat(get(known, behind + n));
    const ofFirst = n * UNITS;
const ofSecond = (SIZE + n) * UNITS;
    let firstSlope = f32x4.splat(0);
    let secondSlope = f32x4.splat(0);
    for (let unit = 0; unit < UNITS; unit += 4) {
      const slope = four(unitSlopes, unit);
      firstSlope = f32x4.add(firstSlope, f32x4.mul(four(weights, OF_UNITS + ofFirst + unit), slope));
      secondSlope = f32x4.add(secondSlope, f32x4.mul(four(weights, OF_UNITS + ofSecond + unit), slope));
      const a = ofUnits + ofFirst + unit;
const b = ofUnits + ofSecond + unit;
      setFour(slopes, a, f32x4.add(four(slopes, a), f32x4.mul(first, slope)));
      setFour(slopes, b, f32x4.add(four(slopes, b), f32x4.mul(second, slope)));
    }
    set(knownSlopes, before + n, get(knownSlopes, before + n) + sumOf(firstSlope));
    set(knownSlopes, behind + n, get(knownSlopes, behind + n) + sumOf(secondSlope));
  }
  const always = ofUnits + BOTH * UNITS;
  for (let unit = 0; unit < UNITS; unit += 4)
    setFour(slopes, always + unit, f32x4.add(four(slopes, always + unit), four(unitSlopes, unit)));
}

/** Learns from the dictation of so many words in `input`. */
export function learn(length: i32, ownRate: f32): void {
  rate = ownRate;
  readWords(length);
  for (let way = 0; way < 2; way++) {
    readWay(way, length);
    memory.fill(knownSlopes + (<usize>(way * LINES) << 2), 0, (length + 1) * SIZE * 4);
  }
  memory.fill(wordSlopes, 0, length * SIZE * 4);
  for (let at = 1; at < length; at++) learnGap(at, length);
  for (let way = 0; way < 2; way++) teachWay(way, length);
  for (let i = 0; i < DENSE; i += 4) changeFour(WAYS + i, four(slopes, i));
  memory.fill(slopes, 0, DENSE * 4);
  for (let word = 0; word < length; word++) {
    const count = entry(word, 1);
    for (let n = 0; n < count; n++) {
      const place = TRAITS + entry(word, 3 + n) * SIZE;
      for (let i = 0; i < SIZE; i += 4) changeFour(place + i, four(wordSlopes, word * SIZE + i));
    }
  }
}
