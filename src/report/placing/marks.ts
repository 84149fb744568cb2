/**
 * Tells of full stops and commas in what was said by the whole of it. A recurrent network with gates reads the words from both
 * sides; what it has read up to a gap from either side tells the mark there.
 */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { Steps } from '../../base/yielding.ts';
import { NETWORK, rowsOf } from './features.ts';
import learned from './learned.json';
import { bytesIn } from './learned.ts';

type Name = keyof typeof learned.marks;

interface Program {
  addRows(sum: number, row: number, by: number, rows: number, width: number): void;
}

/** In its memory lie the row that it makes, the numbers for it, and the matrices. */
const [SUM, BY, FIRST] = [0, 512, 1024];
const prepared = lazily(() => {
  const matrices = Object.entries(learned.marks).map(([name, { step, bytes }]) => ({
    name,
    step,
    values: bytesIn(bytes),
  }));
  const count = matrices.reduce((sum, { values }) => sum + values.length, FIRST);
  const pages = Math.ceil((4 * count) / 65536);
  const memory = new WebAssembly.Memory({ initial: pages, maximum: pages, shared: true });
  const numbers = new Float32Array(memory.buffer);
  const places = new Map<string, number>();
  let at = FIRST;
  for (const { name, step, values } of matrices) {
    places.set(name, at);
    for (const value of values) numbers[at++] = value * step;
  }
  const program = new WebAssembly.Module(bytesIn(learned.rowsProgram));
  const { exports } = new WebAssembly.Instance(program, { shared: { memory } });
  return { numbers, places, program: exports as unknown as Program };
});

/** A matrix of one row, or some of its numbers. */
function numbersOf(name: Name, from: number, count: number): Float32Array {
  const { numbers, places } = prepared();
  const start = places.get(name)! + from;
  return numbers.slice(start, start + count);
}

/** Adds the rows of a matrix to a row, each times its number in `by`. The next call overwrites what it gives. */
function withRows(row: Float32Array, name: Name, by: Float32Array): Float32Array {
  const { numbers, places, program } = prepared();
  numbers.set(row, SUM);
  numbers.set(by, BY);
  program.addRows(4 * SUM, 4 * places.get(name)!, 4 * BY, by.length, row.length);
  return numbers.subarray(SUM, SUM + row.length);
}

const logistic = (x: number): number => 1 / (1 + Math.exp(-x));
/** Three times as fast as the browser's own. */
const tanh = (x: number): number => 2 * logistic(2 * x) - 1;

/** Reads in one direction. What it has read is kept or forgotten as each word tells. */
function reader(way: 'ahead' | 'back') {
  const { word: WORD, read: READ } = NETWORK;
  /** What a word tells the gates. */
  const toldBy = memoizeByText((word) => {
    const sum = new Float32Array(WORD);
    for (const row of rowsOf(word))
      numbersOf('words', row * WORD, WORD).forEach((value, j) => {
        sum[j]! += value;
      });
    return withRows(numbersOf(`${way}Bias`, 0, 3 * READ), `${way}Words`, sum).slice();
  });

  const nothing = new Float32Array(3 * READ);
  return function* read(words: readonly string[]): Steps<Float32Array[]> {
    let last = new Float32Array(READ);
    const states: Float32Array[] = [];
    for (const word of words) {
      yield;
      const told = toldBy(word);
      const past = withRows(nothing, `${way}Read`, last);
      const next = new Float32Array(READ);
      for (let j = 0; j < READ; j++) {
        const recalls = logistic(told[j]! + past[j]!);
        const keeps = logistic(told[READ + j]! + past[READ + j]!);
        const now = tanh(told[2 * READ + j]! + recalls * past[2 * READ + j]!);
        next[j] = (1 - keeps) * now + keeps * last[j]!;
      }
      last = next;
      states.push(next);
    }
    return states;
  };
}

const MARKS = 4;
/** It is never quite sure. */
const DOUBT = 0.01;

/** How much tells of a full stop before a word, and of any mark, as a logarithm. */
export interface Gap {
  stop: number;
  mark: number;
}

const readAhead = reader('ahead');
const readBack = reader('back');

function gapBefore(last: Float32Array, next: Float32Array): Gap {
  const gap = withRows(withRows(numbersOf('gapBias', 0, NETWORK.gap), 'before', last), 'behind', next);
  const marks = withRows(
    numbersOf('markBias', 0, MARKS),
    'marks',
    gap.map((value) => Math.max(0, value)),
  );
  const chances = Array.from(marks, Math.exp);
  const all = chances.reduce((sum, chance) => sum + chance);
  const [none, comma, stop] = chances.map((chance) => chance / all + DOUBT) as [number, number, number];
  return { stop: Math.log(stop / (none + comma / 2)), mark: Math.log((comma + stop) / none) };
}

/** Of a text that is being typed, most was read before. */
const known = new Map<string, readonly Gap[]>();
const MOST_KNOWN = 2000;

/** What the words tell of the gaps between them. */
export function* gapsBetween(words: readonly string[]): Steps<readonly Gap[]> {
  const key = words.join(' ');
  if (!known.has(key)) {
    const ahead = yield* readAhead(words);
    const back = (yield* readBack(words.toReversed())).toReversed();
    const states = ahead.map((state, i) => {
      const both = new Float32Array(2 * NETWORK.read);
      both.set(state);
      both.set(back[i]!, NETWORK.read);
      return both;
    });
    const gaps = states.map((state, i) => (i ? gapBefore(states[i - 1]!, state) : { stop: 0, mark: 0 }));
    if (known.size >= MOST_KNOWN) known.clear();
    known.set(key, gaps);
  }
  return known.get(key)!;
}
