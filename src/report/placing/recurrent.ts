/**
 * A small recurrent neural network. It reads what was said from both ends, step by step, and answers at each by what it knows from
 * either side. `scripts/learning/network.as` learns its weights, which lie there as they do here.
 */
import { bytesIn } from './learned.ts';

/** So many numbers stand for a step, a word or a remark, and as many for what is known after it. */
const SIZE = 48;
const BOTH = 2 * SIZE;
/** What is known from both sides comes together in these. */
const UNITS = 48;

export interface Network {
  /** What each trait of a step adds to its numbers, in steps of `step`. */
  traits: Int8Array;
  step: number;
  /** From the beginning on and from the end back: how a step, what is known before it and what always holds tell of what is new. */
  ways: readonly ArrayLike<number>[];
  units: ArrayLike<number>;
  /** For each answer what each unit tells, and what always holds. */
  tells: readonly ArrayLike<number>[];
}

interface Learned {
  step: number;
  networks: readonly { traits: string; ways: readonly string[]; units: string; tells: readonly string[] }[];
}

const numbersIn = (text: string): Float64Array => Float64Array.from(text.split(' '), Number);

export const networksOf = ({ networks, step }: Learned): Network[] =>
  networks.map(({ traits, ways, units, tells }) => ({
    traits: bytesIn(traits),
    step,
    ways: ways.map(numbersIn),
    units: numbersIn(units),
    tells: tells.map(numbersIn),
  }));

/** Adds what a line of numbers tells, each by its own line of weights. Four at once take half the time. */
function add(sums: Float64Array, weights: ArrayLike<number>, from: number, numbers: Float64Array): void {
  const { length } = sums;
  for (let n = 0; n < numbers.length; n += 4) {
    const first = (from + n) * length;
    const [second, third, fourth] = [first + length, first + 2 * length, first + 3 * length];
    const [a, b, c, d] = [numbers[n]!, numbers[n + 1]!, numbers[n + 2]!, numbers[n + 3]!];
    for (let i = 0; i < length; i++)
      sums[i] =
        sums[i]! +
        weights[first + i]! * a +
        weights[second + i]! * b +
        weights[third + i]! * c +
        weights[fourth + i]! * d;
  }
}

/** What always holds stands behind what `size` numbers tell. */
const begun = (weights: ArrayLike<number>, size: number, length: number): Float64Array =>
  Float64Array.from({ length }, (_, i) => weights[size * length + i]!);

/** What a step tells: on the way from the beginning on, on the way back, and of its own answer, by the places of its traits. */
export function toldBy({ traits, step, ways, units }: Network, places: readonly number[]): Float64Array[] {
  const numbers = new Float64Array(SIZE);
  for (const place of places) for (let i = 0; i < SIZE; i++) numbers[i]! += traits[place * SIZE + i]! * step;
  return [
    ...ways.map((way) => [way, begun(way, BOTH, BOTH)] as const),
    [units, begun(units, BOTH + SIZE, UNITS)] as const,
  ].map(([weights, told]) => {
    add(told, weights, 0, numbers);
    return told;
  });
}

/** What is known after each step. */
function read(weights: ArrayLike<number>, steps: readonly Float64Array[]): Float64Array[] {
  let known = new Float64Array(SIZE);
  return steps.map((told) => {
    const sums = told.slice();
    add(sums, weights, SIZE, known);
    known = known.map((last, i) => last + (Math.tanh(sums[SIZE + i]!) - last) / (1 + Math.exp(-sums[i]!)));
    return known;
  });
}

/** For each step, by what it tells, how much speaks for each answer. */
export function answersTo({ ways, units, tells }: Network, steps: readonly Float64Array[][]): number[][] {
  const onward = read(
    ways[0]!,
    steps.map(([told]) => told!),
  );
  const back = read(ways[1]!, steps.map(([, told]) => told!).reverse()).reverse();
  return steps.map(([, , own], at) => {
    const active = own!.slice();
    add(active, units, SIZE, onward[at]!);
    add(active, units, BOTH, back[at]!);
    return tells.map((weights) =>
      active.reduce((sum, unit, i) => sum + Math.max(0, unit) * weights[i]!, weights[UNITS]!),
    );
  });
}
