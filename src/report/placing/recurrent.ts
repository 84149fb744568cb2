/**
 * A small recurrent neural network. It reads what was said from both ends, and tells of the gap before a word by what it knows from
 * either side. `scripts/learning/marksNetwork.as` learns its weights, which lie there as they do here.
 */

/** So many numbers stand for a word, and as many for what is known after it. */
const SIZE = 48;
const BOTH = 2 * SIZE;
/** What is known from both sides comes together in these. */
const UNITS = 48;

export interface Network {
  /** What each trait of a word adds to its numbers. */
  traits: ArrayLike<number>;
  /** From the beginning on and from the end back: how a word, what is known before it and what always holds tell of what is new. */
  ways: readonly ArrayLike<number>[];
  units: ArrayLike<number>;
  /** For each answer what each unit tells, and what always holds. */
  tells: readonly ArrayLike<number>[];
}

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

/** What always holds stands behind the weights of all others. */
const begun = (weights: ArrayLike<number>, length: number): Float64Array =>
  Float64Array.from({ length }, (_, i) => weights[BOTH * length + i]!);

/** What a word tells on the way from the beginning on, and on the way back, by the places of its traits. */
export function toldBy({ traits, ways }: Network, places: readonly number[]): Float64Array[] {
  const numbers = new Float64Array(SIZE);
  for (const place of places) for (let i = 0; i < SIZE; i++) numbers[i]! += traits[place * SIZE + i]!;
  return ways.map((weights) => {
    const told = begun(weights, BOTH);
    add(told, weights, 0, numbers);
    return told;
  });
}

/** What is known before each word, and behind the last one. */
function* read(weights: ArrayLike<number>, words: Iterable<Float64Array>): Generator<Float64Array> {
  let known = new Float64Array(SIZE);
  yield known;
  for (const told of words) {
    const sums = told.slice();
    add(sums, weights, SIZE, known);
    known = known.map((last, i) => last + (Math.tanh(sums[SIZE + i]!) - last) / (1 + Math.exp(-sums[i]!)));
    yield known;
  }
}

/** For each word how much speaks for each answer to what stands before it. */
export function answersTo(network: Network, words: readonly Float64Array[][]): number[][] {
  const [onward, back] = network.ways.map((weights, way) => {
    const told = words.map((both) => both[way]!);
    return [...read(weights, way ? told.reverse() : told)];
  }) as [Float64Array[], Float64Array[]];
  return words.map((_, at) => {
    const units = begun(network.units, UNITS);
    add(units, network.units, 0, onward[at]!);
    add(units, network.units, SIZE, back[words.length - at]!);
    return network.tells.map((tells) =>
      units.reduce((sum, unit, i) => sum + Math.max(0, unit) * tells[i]!, tells[UNITS]!),
    );
  });
}
