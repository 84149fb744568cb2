// The arithmetic by which recurrent networks learn, in AssemblyScript: JavaScript would need many times as long. The same network
// reads in `src/report/placing/recurrent.ts`, and its weights lie here as they do there. `network.mjs` puts in front how many answers
// there are, where the weights of traits lie, and how much there may be of each.

/** So many numbers stand for a step, which is a word or a remark, and as many for what is known after it. */
export const SIZE: i32 = 48;
export const UNITS: i32 = 48;

/**
 * A step's entry in `input`: how many answers it may have, and how many traits it shows; then these. An
 * answer is twice its number, and one more if it is right. Without any nothing is learned.
 */
const ANSWERS_AT: i32 = 2;
const TRAITS_AT: i32 = ANSWERS_AT + MOST_ANSWERS;
export const ENTRY: i32 = TRAITS_AT + MOST_TRAITS;

const BOTH: i32 = 2 * SIZE;
/** A step, and what is known from either side. */
const ALL: i32 = 3 * SIZE;
/** From a step, from what is known before it, and from what always holds, to how much of that is new, and what. */
const WAY: i32 = (BOTH + 1) * BOTH;

// Where each part begins in `weights`.
const TRAITS: i32 = 0;
const WAYS: i32 = TRAITS + TRAIT_PLACES * SIZE;
const OF_UNITS: i32 = WAYS + 2 * WAY;
const TELLS: i32 = OF_UNITS + (ALL + 1) * UNITS;
const TOLD: i32 = UNITS + 1;
/** In fours, in which all is reckoned. */
const OF_ANSWERS: i32 = (ANSWERS * TOLD + 3) & ~3;
export const WEIGHTS: i32 = (TELLS + OF_ANSWERS + 3) & ~3;

export const weights: usize = memory.data(WEIGHTS * 4, 16);
/** The squares of all slopes so far, for AdaGrad. */
export const squares: usize = memory.data(WEIGHTS * 4, 16);
export const input: usize = memory.data(LONGEST * ENTRY * 4, 16);

/** Matrices are multiplied by four lines at once; the last ones may go beyond the end. */
const LINES: i32 = LONGEST + 4;
const steps: usize = memory.data(LINES * SIZE * 4, 16);
const stepSlopes: usize = memory.data(LINES * SIZE * 4, 16);
/** What is known from the beginning up to each gap, and from the end back to it. */
const known: usize = memory.data(2 * LINES * SIZE * 4, 16);
const knownSlopes: usize = memory.data(2 * LINES * SIZE * 4, 16);
/** For each step how much of what is known behind it is new, and what; then their slopes. */
const news: usize = memory.data(2 * LINES * BOTH * 4, 16);

/** The steps that something is learned from: what is known of them, and what the units make of it. */
const taught: usize = memory.data(LINES * 4, 16);
const heard: usize = memory.data(LINES * ALL * 4, 16);
const active: usize = memory.data(LINES * UNITS * 4, 16);
const tellSlopes: usize = memory.data(OF_ANSWERS * 4, 16);
const scores: usize = memory.data(MOST_ANSWERS * 4, 16);

// @ts-ignore: decorators of AssemblyScript
@inline function place(part: usize, at: i32): usize {
  return part + (<usize>at << 2);
}
// @ts-ignore
@inline function get(part: usize, at: i32): f32 {
  return load<f32>(place(part, at));
}
// @ts-ignore
@inline function set(part: usize, at: i32, value: f32): void {
  store<f32>(place(part, at), value);
}
// @ts-ignore
@inline function four(part: usize, at: i32): v128 {
  return v128.load(place(part, at));
}
// @ts-ignore
@inline function setFour(part: usize, at: i32, value: v128): void {
  v128.store(place(part, at), value);
}
/** One number four times. */
// @ts-ignore
@inline function each(part: usize, at: i32): v128 {
  return v128.load32_splat(place(part, at));
}
// @ts-ignore
@inline function plus(sum: v128, a: v128, b: v128): v128 {
  return f32x4.add(sum, f32x4.mul(a, b));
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

// A matrix of weights, from `size` numbers to `length` others, begins at `own`.

/** Writes what always holds into each of the lines `outs`, and adds what the lines `ins` tell. */
function tellAll(own: i32, always: i32, ins: usize, size: i32, outs: usize, length: i32, count: i32): void {
  for (let line = 0; line < count; line += 4) {
    for (let i = 0; i < length; i += 8) {
      let a0 = four(weights, always + i);
      let b0 = four(weights, always + i + 4);
      let a1 = a0;
      let b1 = b0;
      let a2 = a0;
      let b2 = b0;
      let a3 = a0;
      let b3 = b0;
      for (let n = 0; n < size; n++) {
        const a = four(weights, own + n * length + i);
        const b = four(weights, own + n * length + i + 4);
        const from = line * size + n;
        let value = each(ins, from);
        a0 = plus(a0, a, value);
        b0 = plus(b0, b, value);
        value = each(ins, from + size);
        a1 = plus(a1, a, value);
        b1 = plus(b1, b, value);
        value = each(ins, from + 2 * size);
        a2 = plus(a2, a, value);
        b2 = plus(b2, b, value);
        value = each(ins, from + 3 * size);
        a3 = plus(a3, a, value);
        b3 = plus(b3, b, value);
      }
      const to = line * length + i;
      setFour(outs, to, a0);
      setFour(outs, to + 4, b0);
      setFour(outs, to + length, a1);
      setFour(outs, to + length + 4, b1);
      setFour(outs, to + 2 * length, a2);
      setFour(outs, to + 2 * length + 4, b2);
      setFour(outs, to + 3 * length, a3);
      setFour(outs, to + 3 * length + 4, b3);
    }
  }
}

/** Adds to one line what another tells. */
function tell(own: i32, ins: usize, size: i32, outs: usize, length: i32): void {
  for (let i = 0; i < length; i += 32) {
    let a = four(outs, i);
    let b = four(outs, i + 4);
    let c = four(outs, i + 8);
    let d = four(outs, i + 12);
    let e = four(outs, i + 16);
    let f = four(outs, i + 20);
    let g = four(outs, i + 24);
    let h = four(outs, i + 28);
    for (let n = 0; n < size; n++) {
      const value = each(ins, n);
      const from = own + n * length + i;
      a = plus(a, four(weights, from), value);
      b = plus(b, four(weights, from + 4), value);
      c = plus(c, four(weights, from + 8), value);
      d = plus(d, four(weights, from + 12), value);
      e = plus(e, four(weights, from + 16), value);
      f = plus(f, four(weights, from + 20), value);
      g = plus(g, four(weights, from + 24), value);
      h = plus(h, four(weights, from + 28), value);
    }
    setFour(outs, i, a);
    setFour(outs, i + 4, b);
    setFour(outs, i + 8, c);
    setFour(outs, i + 12, d);
    setFour(outs, i + 16, e);
    setFour(outs, i + 20, f);
    setFour(outs, i + 24, g);
    setFour(outs, i + 28, h);
  }
}

/** Adds to the slopes of what told a line those that follow from the line's own. */
function tellBack(own: i32, ins: usize, size: i32, outs: usize, length: i32): void {
  for (let n = 0; n < size; n += 4) {
    const from = own + n * length;
    let a = f32x4.splat(0);
    let b = a;
    let c = a;
    let d = a;
    for (let i = 0; i < length; i += 4) {
      const slope = four(outs, i);
      a = plus(a, four(weights, from + i), slope);
      b = plus(b, four(weights, from + length + i), slope);
      c = plus(c, four(weights, from + 2 * length + i), slope);
      d = plus(d, four(weights, from + 3 * length + i), slope);
    }
    setFour(ins, n, f32x4.add(four(ins, n), f32x4(sumOf(a), sumOf(b), sumOf(c), sumOf(d))));
  }
}

/** Changes the weights by which the lines `ins` told the lines whose slopes are `outs`. */
function learnMatrix(own: i32, ins: usize, size: i32, outs: usize, length: i32, count: i32): void {
  for (let i = 0; i < length; i += 8) {
    for (let n = 0; n < size; n += 4) {
      let a0 = f32x4.splat(0);
      let b0 = a0;
      let a1 = a0;
      let b1 = a0;
      let a2 = a0;
      let b2 = a0;
      let a3 = a0;
      let b3 = a0;
      for (let line = 0; line < count; line++) {
        const a = four(outs, line * length + i);
        const b = four(outs, line * length + i + 4);
        const from = line * size + n;
        let value = each(ins, from);
        a0 = plus(a0, a, value);
        b0 = plus(b0, b, value);
        value = each(ins, from + 1);
        a1 = plus(a1, a, value);
        b1 = plus(b1, b, value);
        value = each(ins, from + 2);
        a2 = plus(a2, a, value);
        b2 = plus(b2, b, value);
        value = each(ins, from + 3);
        a3 = plus(a3, a, value);
        b3 = plus(b3, b, value);
      }
      const to = own + n * length + i;
      changeFour(to, a0);
      changeFour(to + 4, b0);
      changeFour(to + length, a1);
      changeFour(to + length + 4, b1);
      changeFour(to + 2 * length, a2);
      changeFour(to + 2 * length + 4, b2);
      changeFour(to + 3 * length, a3);
      changeFour(to + 3 * length + 4, b3);
    }
  }
}

/** What always holds has told each line. */
function learnAlways(always: i32, outs: usize, length: i32, count: i32): void {
  for (let i = 0; i < length; i += 4) {
    let sum = f32x4.splat(0);
    for (let line = 0; line < count; line++) sum = f32x4.add(sum, four(outs, line * length + i));
    changeFour(always + i, sum);
  }
}

// @ts-ignore
@inline function entry(step: i32, at: i32): i32 {
  return load<i32>(place(input, step * ENTRY + at));
}

function readSteps(length: i32): void {
  for (let step = 0; step < length; step++) {
    const own = step * SIZE;
    memory.fill(place(steps, own), 0, SIZE * 4);
    const count = entry(step, 1);
    for (let n = 0; n < count; n++) {
      const from = TRAITS + entry(step, TRAITS_AT + n) * SIZE;
      for (let i = 0; i < SIZE; i += 4) setFour(steps, own + i, f32x4.add(four(steps, own + i), four(weights, from + i)));
    }
  }
}

// From the beginning on, what is before a step is known before it, and the one behind it after it. On the way back it is the other
// way round.

function readWay(way: i32, length: i32): void {
  const own = WAYS + way * WAY;
  const ofKnown = own + SIZE * BOTH;
  const lines = way * LINES * SIZE;
  tellAll(own, own + BOTH * BOTH, steps, SIZE, place(news, way * LINES * BOTH), BOTH, length);
  memory.fill(place(known, lines + way * length * SIZE), 0, SIZE * 4);
  for (let at = 0; at < length; at++) {
    const step = way ? length - 1 - at : at;
    const last = lines + (step + way) * SIZE;
    const next = lines + (step + 1 - way) * SIZE;
    const line = place(news, (way * LINES + step) * BOTH);
    tell(ofKnown, place(known, last), SIZE, line, BOTH);
    for (let i = 0; i < SIZE; i += 4) {
      const share = sigmoid(four(line, i));
      // The hyperbolic tangent
      const found = f32x4.sub(f32x4.mul(f32x4.splat(2), sigmoid(f32x4.mul(f32x4.splat(2), four(line, SIZE + i)))), f32x4.splat(1));
      const before = four(known, last + i);
      setFour(line, i, share);
      setFour(line, SIZE + i, found);
      setFour(known, next + i, plus(before, share, f32x4.sub(found, before)));
    }
  }
}

/** What would have been better to know and to see, from the last step read to the first. */
function teachWay(way: i32, length: i32): void {
  const own = WAYS + way * WAY;
  const ofKnown = own + SIZE * BOTH;
  const lines = way * LINES * SIZE;
  const ofNews = place(news, way * LINES * BOTH);
  for (let at = length - 1; at >= 0; at--) {
    const step = way ? length - 1 - at : at;
    const last = lines + (step + way) * SIZE;
    const next = lines + (step + 1 - way) * SIZE;
    const line = place(ofNews, step * BOTH);
    for (let i = 0; i < SIZE; i += 4) {
      const slope = four(knownSlopes, next + i);
      const share = four(line, i);
      const found = four(line, SIZE + i);
      const rest = f32x4.sub(f32x4.splat(1), share);
      const change = f32x4.sub(found, four(known, last + i));
      setFour(line, i, f32x4.mul(f32x4.mul(slope, change), f32x4.mul(share, rest)));
      setFour(line, SIZE + i, f32x4.mul(f32x4.mul(slope, share), f32x4.sub(f32x4.splat(1), f32x4.mul(found, found))));
      setFour(knownSlopes, last + i, plus(four(knownSlopes, last + i), slope, rest));
    }
    tellBack(ofKnown, place(knownSlopes, last), SIZE, line, BOTH);
    tellBack(own, place(stepSlopes, step * SIZE), SIZE, line, BOTH);
  }
  learnMatrix(own, steps, SIZE, ofNews, BOTH, length);
  learnMatrix(ofKnown, place(known, lines + way * SIZE), SIZE, ofNews, BOTH, length);
  learnAlways(own + BOTH * BOTH, ofNews, BOTH, length);
}

/** Whoever is so sure of the right answers has nothing to learn from a step. */
const SURE: f32 = 0.995;

// @ts-ignore
@inline function answerAt(at: i32, n: i32): i32 {
  return entry(at, ANSWERS_AT + n) >> 1;
}
// @ts-ignore
@inline function isRight(at: i32, n: i32): bool {
  return (entry(at, ANSWERS_AT + n) & 1) == 1;
}

/** Writes the slopes of the step's units over what they told; false if there is nothing to learn. */
function teachUnits(at: i32, units: usize): bool {
  const answers = entry(at, 0);
  let most: f32 = -Infinity;
  for (let n = 0; n < answers; n++) {
    const answer = answerAt(at, n);
    const tells = TELLS + answer * TOLD;
    let score = get(weights, tells + UNITS);
    for (let unit = 0; unit < UNITS; unit++) score += get(weights, tells + unit) * max(get(units, unit), <f32>0);
    set(scores, n, score);
    most = max(most, score);
  }
  let all: f32 = 0;
  let right: f32 = 0;
  for (let n = 0; n < answers; n++) {
    const share = exponential(get(scores, n) - most);
    set(scores, n, share);
    all += share;
    if (isRight(at, n)) right += share;
  }
  if (right > SURE * all) return false;

  for (let n = 0; n < answers; n++) {
    const share = get(scores, n);
    const slope = share / all - (isRight(at, n) ? share / max(right, <f32>1e-6) : 0);
    set(scores, n, slope);
    const always = answerAt(at, n) * TOLD + UNITS;
    set(tellSlopes, always, get(tellSlopes, always) + slope);
  }
  for (let unit = 0; unit < UNITS; unit++) {
    const told = get(units, unit);
    let sum: f32 = 0;
    if (told > 0) {
      for (let n = 0; n < answers; n++) {
        const slope = get(scores, n);
        const own = answerAt(at, n) * TOLD + unit;
        sum += slope * get(weights, TELLS + own);
        set(tellSlopes, own, get(tellSlopes, own) + slope * told);
      }
    }
    set(units, unit, sum);
  }
  return true;
}

/** What is known of each step tells of its answers, against the right ones. False if there is nothing to learn. */
function teachAnswers(length: i32): bool {
  let asked = 0;
  for (let at = 0; at < length; at++) {
    if (!entry(at, 0)) continue;
    const line = place(heard, asked * ALL);
    memory.copy(line, place(steps, at * SIZE), SIZE * 4);
    memory.copy(place(line, SIZE), place(known, (at + 1) * SIZE), SIZE * 4);
    memory.copy(place(line, BOTH), place(known, (LINES + at) * SIZE), SIZE * 4);
    store<i32>(place(taught, asked), at);
    asked++;
  }
  tellAll(OF_UNITS, OF_UNITS + ALL * UNITS, heard, ALL, active, UNITS, asked);
  memory.fill(tellSlopes, 0, OF_ANSWERS * 4);
  let count = 0;
  for (let n = 0; n < asked; n++) {
    const at = load<i32>(place(taught, n));
    const units = place(active, n * UNITS);
    if (!teachUnits(at, units)) continue;
    // What is learned from moves up.
    memory.copy(place(active, count * UNITS), units, UNITS * 4);
    memory.copy(place(heard, count * ALL), place(heard, n * ALL), ALL * 4);
    store<i32>(place(taught, count), at);
    count++;
  }
  if (!count) return false;
  for (let n = 0; n < count; n++) {
    const at = load<i32>(place(taught, n));
    const units = place(active, n * UNITS);
    tellBack(OF_UNITS, place(stepSlopes, at * SIZE), SIZE, units, UNITS);
    tellBack(OF_UNITS + SIZE * UNITS, place(knownSlopes, (at + 1) * SIZE), SIZE, units, UNITS);
    tellBack(OF_UNITS + BOTH * UNITS, place(knownSlopes, (LINES + at) * SIZE), SIZE, units, UNITS);
  }
  learnMatrix(OF_UNITS, heard, ALL, active, UNITS, count);
  learnAlways(OF_UNITS + ALL * UNITS, active, UNITS, count);
  for (let i = 0; i < OF_ANSWERS; i += 4) changeFour(TELLS + i, four(tellSlopes, i));
  return true;
}

/** Learns from the dictation of so many steps in `input`. */
export function learn(length: i32, ownRate: f32): void {
  rate = ownRate;
  readSteps(length);
  for (let way = 0; way < 2; way++) {
    readWay(way, length);
    memory.fill(place(knownSlopes, way * LINES * SIZE), 0, (length + 1) * SIZE * 4);
  }
  memory.fill(stepSlopes, 0, length * SIZE * 4);
  if (!teachAnswers(length)) return;
  for (let way = 0; way < 2; way++) teachWay(way, length);
  for (let step = 0; step < length; step++) {
    const count = entry(step, 1);
    for (let n = 0; n < count; n++) {
      const at = TRAITS + entry(step, TRAITS_AT + n) * SIZE;
      for (let i = 0; i < SIZE; i += 4) changeFour(at + i, four(stepSlopes, step * SIZE + i));
    }
  }
}
