// The network of `src/report/placing/marks.ts` while it learns. Several threads read dictations, and share one memory.
import { fileURLToPath } from 'node:url';
import { compile } from '../wat.mjs';
import { NETWORK } from './material.mjs';

const { rows: ROWS, word: WORD, read: READ, gap: GAP } = NETWORK;
/** What was read so far tells three gates of each of its numbers. */
const GATES = 3 * READ;
/** None, a comma and a full stop. Rows are as long as a multiple of four, so nothing ever suits the last one. */
const MARKS = 4;
export const LONGEST = 512;

/** How many numbers each matrix has. */
export const SIZES = {
  words: ROWS * WORD,
  aheadWords: WORD * GATES,
  aheadRead: READ * GATES,
  aheadBias: GATES,
  backWords: WORD * GATES,
  backRead: READ * GATES,
  backBias: GATES,
  before: 2 * READ * GAP,
  behind: 2 * READ * GAP,
  gapBias: GAP,
  marks: GAP * MARKS,
  markBias: MARKS,
};

/** Parts of a memory, one behind the other: where each begins, and where all end. */
function laidOut(sizes, from = 0) {
  let end = from;
  const starts = Object.fromEntries(
    Object.entries(sizes).map(([name, size]) => {
      const start = end;
      end += size;
      return [name, start];
    }),
  );
  return { starts, end };
}

const { starts: PLACES, end: COUNT } = laidOut(SIZES);

export { COUNT, PLACES };

/** What a thread keeps of a dictation, for each word, and how it should have been. */
const KEPT = {
  word: WORD,
  wordError: WORD,
  aheadGates: GATES,
  aheadPast: GATES,
  aheadState: READ,
  backGates: GATES,
  backPast: GATES,
  backState: READ,
  gateError: GATES,
  pastError: GATES,
  states: 2 * READ,
  stateError: 2 * READ,
  gap: GAP,
  gapError: GAP,
  marks: MARKS,
  markError: MARKS,
  turned: 2 * READ,
};
const ROOM = Object.values(KEPT).reduce((sum, size) => sum + size, 0) * LONGEST;

/**
 * The first numbers count threads, the next tell when each word was read last. Behind them lie the weights, what their steps depend
 * on, and what each thread wants to change.
 */
export function memoryFor(threads) {
  const sizes = {
    gate: 16,
    read: ROWS,
    weights: COUNT,
    means: COUNT,
    squares: COUNT,
    changes: threads * COUNT,
    kept: threads * ROOM,
  };
  const { starts, end } = laidOut(sizes);
  return { starts, bytes: 4 * end };
}

/** What adds up rows, here and where the report is read. */
export const rowsProgram = () => compile(fileURLToPath(new URL('rows.wat', import.meta.url)));

/** Of what it sees and has read, so much is hidden each time, so that no single word tells all. */
const HIDDEN = 0.2;
/** Of the parts of a word, so that others with the same ending are known by it. */
const HIDDEN_PARTS = 0.1;

const logistic = (x) => 1 / (1 + Math.exp(-x));

/** Gives a function that adds to a thread's changes what a dictation teaches. */
export async function learner(memory, starts, thread) {
  const { instance } = await WebAssembly.instantiate(await rowsProgram(), { shared: { memory } });
  const { addRows, addProducts } = instance.exports;
  const all = new Float32Array(memory.buffer);
  const weights = Object.fromEntries(Object.entries(PLACES).map(([name, at]) => [name, starts.weights + at]));
  const toChange = starts.changes + thread * COUNT - starts.weights;
  const { starts: kept } = laidOut(
    Object.fromEntries(Object.entries(KEPT).map(([name, size]) => [name, size * LONGEST])),
    starts.kept + thread * ROOM,
  );

  const copy = (to, from, count) => all.copyWithin(to, from, from + count);
  function add(to, from, count) {
    for (let j = 0; j < count; j++) all[to + j] += all[from + j];
  }
  const rows = (sum, matrix, by, count, width) => addRows(4 * sum, 4 * matrix, 4 * by, count, width);
  const products = (sums, matrix, by, count, width) => addProducts(4 * sums, 4 * matrix, 4 * by, count, width);

  /** Each word's `errors` are due to its `inputs`, or to those `shift` words before it. */
  function changeMatrix(matrix, inputs, width, errors, columns, words, shift = 0) {
    const padded = (words + 3) & ~3;
    all.fill(0, errors + words * columns, errors + padded * columns);
    for (let j = 0; j < width; j++) {
      const row = kept.turned + j * padded;
      all.fill(0, row, row + padded);
      for (let i = Math.max(0, shift); i < Math.min(words, words + shift); i++)
        all[row + i] = all[inputs + (i - shift) * width + j];
      rows(matrix + toChange + j * columns, errors, row, padded, columns);
    }
  }

  /** Reads in one direction: `step` is 1 or -1. */
  function read(words, step, { matrix, past, bias, gates, pasts, states }) {
    for (let i = step > 0 ? 0 : words - 1, n = 0; n < words; n++, i += step) {
      const [gate, old, state] = [gates + i * GATES, pasts + i * GATES, states + i * READ];
      const last = state - step * READ;
      copy(gate, bias, GATES);
      rows(gate, matrix, kept.word + i * WORD, WORD, GATES);
      all.fill(0, old, old + GATES);
      if (n) rows(old, past, last, READ, GATES);
      for (let j = 0; j < READ; j++) {
        const recalls = logistic(all[gate + j] + all[old + j]);
        const keeps = logistic(all[gate + READ + j] + all[old + READ + j]);
        const now = Math.tanh(all[gate + 2 * READ + j] + recalls * all[old + 2 * READ + j]);
        all[gate + j] = recalls;
        all[gate + READ + j] = keeps;
        all[gate + 2 * READ + j] = now;
        all[state + j] = (1 - keeps) * now + (n ? keeps * all[last + j] : 0);
      }
    }
  }

  /** Back the way that it read: what should have been different, and which weights did it. */
  function readAnew(words, step, { matrix, past, bias, gates, pasts, states }, errorOf) {
    const error = new Float32Array(READ);
    for (let i = step > 0 ? words - 1 : 0, n = words - 1; n >= 0; n--, i -= step) {
      const [gate, old, state] = [gates + i * GATES, pasts + i * GATES, states + i * READ];
      const [ofGate, ofPast] = [kept.gateError + i * GATES, kept.pastError + i * GATES];
      const last = state - step * READ;
      for (let j = 0; j < READ; j++) {
        const [recalls, keeps, now] = [all[gate + j], all[gate + READ + j], all[gate + 2 * READ + j]];
        const before = n ? all[last + j] : 0;
        const wrong = error[j] + errorOf(i, j);
        const ofNow = wrong * (1 - keeps) * (1 - now * now);
        all[ofGate + j] = ofNow * all[old + 2 * READ + j] * recalls * (1 - recalls);
        all[ofGate + READ + j] = wrong * (before - now) * keeps * (1 - keeps);
        all[ofGate + 2 * READ + j] = ofNow;
        all[ofPast + j] = all[ofGate + j];
        all[ofPast + READ + j] = all[ofGate + READ + j];
        all[ofPast + 2 * READ + j] = ofNow * recalls;
        all[kept.turned + j] = wrong * keeps;
      }
      products(kept.turned, past, ofPast, READ, GATES);
      error.set(all.subarray(kept.turned, kept.turned + READ));
      products(kept.wordError + i * WORD, matrix, ofGate, WORD, GATES);
      add(bias + toChange, ofGate, GATES);
    }
    changeMatrix(matrix, kept.word, WORD, kept.gateError, GATES, words);
    changeMatrix(past, states, READ, kept.pastError, GATES, words, step);
  }

  const WAYS = ['ahead', 'back'].map((way) => ({
    matrix: weights[`${way}Words`],
    past: weights[`${way}Read`],
    bias: weights[`${way}Bias`],
    gates: kept[`${way}Gates`],
    pasts: kept[`${way}Past`],
    states: kept[`${way}State`],
  }));

  /** Finds marks, and which weights to change for the right ones. `share`: how much the dictation counts. */
  function findMarks(right, share) {
    for (let i = 1; i < right.length; i++) {
      const [gap, marks] = [kept.gap + i * GAP, kept.marks + i * MARKS];
      const [ofGap, ofMarks] = [kept.gapError + i * GAP, kept.markError + i * MARKS];
      const state = kept.states + i * 2 * READ;
      copy(gap, weights.gapBias, GAP);
      rows(gap, weights.before, state - 2 * READ, 2 * READ, GAP);
      rows(gap, weights.behind, state, 2 * READ, GAP);
      for (let j = 0; j < GAP; j++) all[gap + j] = Math.max(0, all[gap + j]);
      copy(marks, weights.markBias, MARKS);
      rows(marks, weights.marks, gap, GAP, MARKS);
      const chances = Array.from(all.subarray(marks, marks + MARKS), Math.exp);
      const sum = chances.reduce((known, chance) => known + chance);
      const suited = chances.reduce((known, chance, mark) => known + (right[i] & (1 << mark) ? chance : 0), 0);
      for (let mark = 0; mark < MARKS; mark++)
        all[ofMarks + mark] = share * chances[mark] * (1 / sum - (right[i] & (1 << mark) ? 1 / suited : 0));
      all.fill(0, ofGap, ofGap + GAP);
      products(ofGap, weights.marks, ofMarks, GAP, MARKS);
      for (let j = 0; j < GAP; j++) if (!all[gap + j]) all[ofGap + j] = 0;
      add(weights.markBias + toChange, ofMarks, MARKS);
      add(weights.gapBias + toChange, ofGap, GAP);
      const error = kept.stateError + i * 2 * READ;
      products(error - 2 * READ, weights.before, ofGap, 2 * READ, GAP);
      products(error, weights.behind, ofGap, 2 * READ, GAP);
    }
    changeMatrix(weights.marks, kept.gap, GAP, kept.markError, MARKS, right.length);
    changeMatrix(weights.before, kept.states, 2 * READ, kept.gapError, GAP, right.length, 1);
    changeMatrix(weights.behind, kept.states, 2 * READ, kept.gapError, GAP, right.length);
  }

  /**
   * `rowsOfWords`: for each word the rows that stand for it; `right`: for each gap the marks that suit, a bit for each. `draw`
   * gives chance.
   */
  return function learn(rowsOfWords, right, share, draw) {
    const words = rowsOfWords.length;
    const shown = (count, all = 1) =>
      Float32Array.from({ length: count }, () => (draw() < HIDDEN ? 0 : 1 / (1 - HIDDEN) / all));
    const [wordsShown, statesShown] = [shown(words * WORD, 1 - HIDDEN_PARTS), shown(words * 2 * READ)];
    const partsShown = rowsOfWords.map((known) => known.filter(() => draw() >= HIDDEN_PARTS));
    for (const name of ['word', 'wordError', 'stateError', 'gap', 'gapError', 'markError'])
      all.fill(0, kept[name], kept[name] + words * KEPT[name]);
    partsShown.forEach((known, i) => {
      for (const row of known) add(kept.word + i * WORD, weights.words + row * WORD, WORD);
    });
    for (let i = 0; i < wordsShown.length; i++) all[kept.word + i] *= wordsShown[i];
    for (const [w, way] of WAYS.entries()) {
      read(words, w ? -1 : 1, way);
      for (let i = 0; i < words; i++)
        for (let j = 0, at = i * 2 * READ + w * READ; j < READ; j++, at++)
          all[kept.states + at] = all[way.states + i * READ + j] * statesShown[at];
    }
    findMarks(right, share);
    for (const [w, way] of WAYS.entries())
      readAnew(words, w ? -1 : 1, way, (i, j) => {
        const at = i * 2 * READ + w * READ + j;
        return all[kept.stateError + at] * statesShown[at];
      });
    for (let i = 0; i < wordsShown.length; i++) all[kept.wordError + i] *= wordsShown[i];
    partsShown.forEach((known, i) => {
      for (const row of known) add(weights.words + toChange + row * WORD, kept.wordError + i * WORD, WORD);
    });
  };
}
