/**
 * A recurrent neural network that has read many dictations: two layers of gated units, which read from either end. `tell.wat` does
 * most of the arithmetic, and `scripts/learning/reading.py` learns the weights, which lie there as they do here.
 */
import code from './tell.wat';
import { placeOfPause } from './wordTraits.ts';

/** So many numbers stand for a word, and as many for what is known of a place from one end. */
export const SIZE = 192;
const BOTH = 2 * SIZE;
/** What to hear of what was known, how much of that to keep, and what is new. */
const GATES = 3 * SIZE;

/** The lines of weights: how much each number tells, and in the last one what always holds. */
interface Matrix {
  at: number;
  count: number;
  length: number;
}

export interface Reading {
  /** For each word how much speaks for each mark before it. */
  marks: readonly (readonly number[])[];
  /** What is said from one word to another: how much speaks for each answer. */
  answersTo(from: number, to: number): number[];
}

/** What the traits of the words tell stands last. */
export const traitsIn = (weights: Int8Array): Int8Array => weights.subarray(-SIZE * (placeOfPause(true) + 1));

const PAGE = 2 ** 16;
const sigmoid = (x: number): number => 1 / (1 + Math.exp(-x));

/**
 * `bytes`: the weights, in steps of `step`; then those of the traits, unless another network knows them already. So many marks there
 * are, and answers to what is said.
 */
export function networkOf(bytes: Int8Array, step: number, marks: number, answers = 0, known?: Int8Array) {
  let free = 0;
  const room = (length: number): number => {
    free += length;
    return free - length;
  };
  const matrix = (count: number, length: number): Matrix => ({ at: room((count + 1) * length), count, length });
  const layers = [SIZE, BOTH].map((size) => [0, 1].map(() => [matrix(size, GATES), matrix(SIZE, GATES)] as const));
  const ofMarks = [matrix(2 * BOTH, SIZE), matrix(SIZE, marks)] as const;
  const ofAnswers = answers ? ([matrix(2 * BOTH + SIZE, SIZE), matrix(SIZE, answers)] as const) : undefined;
  const traits = free;
  const ofTraits = known ?? bytes.subarray(traits);

  const memory = new WebAssembly.Memory({ initial: Math.ceil((4 * free) / PAGE) });
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(code), { page: { memory } });
  const tell = exports.tell as (sums: number, length: number, weights: number, numbers: number, count: number) => void;
  let all = new Float32Array(memory.buffer);
  for (let i = 0; i < traits; i++) all[i] = bytes[i]! * step;

  /** Writes to `to` what the numbers at `from` tell. */
  function write({ at, count, length }: Matrix, from: number, to: number): void {
    all.copyWithin(to, at + count * length, at + (count + 1) * length);
    tell(4 * to, length, 4 * at, 4 * from, count);
  }

  /** What the numbers that lie there tell of each answer. */
  function answer([units, last]: readonly [Matrix, Matrix], from: number, to: number): number[] {
    write(units, from, to);
    const active = all.slice(to, to + SIZE).map((unit) => Math.max(0, unit));
    return Array.from({ length: last.length }, (_, answer) =>
      active.reduce(
        (sum, unit, i) => sum + unit * all[last.at + i * last.length + answer]!,
        all[last.at + SIZE * last.length + answer]!,
      ),
    );
  }

  return (words: readonly (readonly number[])[]): Reading => {
    free = traits;
    const seen = room(words.length * SIZE);
    // Nothing is known before the first word.
    const known = [0, 1].map(() => room((words.length + 1) * BOTH) + BOTH);
    const [told, before, own] = [room(GATES), room(GATES), room(SIZE)];
    if (4 * free > all.byteLength) {
      memory.grow(Math.ceil((4 * free - all.byteLength) / PAGE));
      all = new Float32Array(memory.buffer);
    }
    all.fill(0, seen, free);
    for (const [n, places] of words.entries())
      for (const place of places)
        for (let i = 0; i < SIZE; i++) all[seen + n * SIZE + i]! += ofTraits[place * SIZE + i]! * step;

    for (const [n, ways] of layers.entries())
      for (const [way, [ofWord, ofKnown]] of ways.entries()) {
        const state = own;
        all.fill(0, state, state + SIZE);
        for (let i = 0; i < words.length; i++) {
          const at = way ? words.length - 1 - i : i;
          write(ofWord, n ? known[0]! + at * BOTH : seen + at * SIZE, told);
          write(ofKnown, state, before);
          for (let unit = 0; unit < SIZE; unit++) {
            const [hear, keep, fresh] = [unit, SIZE + unit, BOTH + unit];
            const heard = sigmoid(all[told + hear]! + all[before + hear]!);
            const kept = sigmoid(all[told + keep]! + all[before + keep]!);
            const found = Math.tanh(all[told + fresh]! + heard * all[before + fresh]!);
            all[state + unit] = found + kept * (all[state + unit]! - found);
          }
          all.copyWithin(known[n]! + at * BOTH + way * SIZE, state, state + SIZE);
        }
      }
    // What is known of the last word, and of this one.
    const marks = words.map((_, at) => answer(ofMarks, known[1]! + (at - 1) * BOTH, own));
    const [seenOf, knownOf] = [
      all.slice(seen, seen + words.length * SIZE),
      all.slice(known[1], known[1]! + words.length * BOTH),
    ];
    return {
      marks,
      answersTo(from, to) {
        // What is known of them on average, and the most of any; and the words themselves.
        const [mean, most, own, end] = [traits, traits + BOTH, traits + 2 * BOTH, traits + 2 * BOTH + SIZE];
        all.fill(0, mean, end).fill(-Infinity, most, own);
        for (let at = from * BOTH; at < to * BOTH; at++) {
          const i = at % BOTH;
          all[mean + i]! += knownOf[at]! / (to - from);
          all[most + i] = Math.max(all[most + i]!, knownOf[at]!);
        }
        for (let at = from * SIZE; at < to * SIZE; at++) all[own + (at % SIZE)]! += seenOf[at]! / (to - from);
        return ofAnswers ? answer(ofAnswers, traits, end) : [];
      },
    };
  };
}
