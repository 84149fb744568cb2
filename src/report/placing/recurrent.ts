/**
 * A small recurrent neural network. It reads a sentence from both ends, and tells of the gap before a word by what it knows from
 * either side. `scripts/learning/commas.mjs` learns with what the program reads with.
 */

/**
 * So many numbers stand for a word, and as many for what is known after it.
 * @public The learner reads it.
 */
export const SIZE = 24;
/**
 * A word, what is known before it, and 1 for what always holds.
 * @public The learner reads it.
 */
export const WIDTH = 2 * SIZE + 1;
/** What is known from both sides comes together in these. */
export const UNITS = 16;

export interface Network {
  /** What each trait of a word adds to its numbers. */
  traits: ArrayLike<number>;
  /** From the beginning on and from the end back: for each number that is known how much of it is new, and what. */
  onward: Float64Array;
  back: Float64Array;
  units: Float64Array;
  /** What each unit tells, and what always holds. */
  tells: Float64Array;
}

/** What it reads in one direction: a line of `WIDTH` numbers for each word, and one behind them. */
export interface Way {
  lines: Float64Array;
  /** How much of what is known after a word is new, and what that is. */
  shares: Float64Array;
  news: Float64Array;
}
export const wayFor = (length: number): Way => ({
  lines: new Float64Array((length + 1) * WIDTH).fill(1),
  shares: new Float64Array(length * SIZE),
  news: new Float64Array(length * SIZE),
});

/** Writes what stands for a word into its line. */
export function setWord(lines: Float64Array, at: number, traits: ArrayLike<number>, places: ArrayLike<number>): void {
  const line = at * WIDTH;
  lines.fill(0, line, line + SIZE);
  for (let n = 0; n < places.length; n++) {
    const from = places[n]! * SIZE;
    for (let i = 0; i < SIZE; i++) lines[line + i]! += traits[from + i]!;
  }
}

/** Finds what is known before each word, and behind the last one. */
export function read(weights: Float64Array, { lines, shares, news }: Way, length: number): void {
  lines.fill(0, SIZE, 2 * SIZE);
  for (let at = 0; at < length; at++) {
    const line = at * WIDTH;
    for (let i = 0; i < SIZE; i++) {
      const ofShare = i * WIDTH;
      const ofNews = (SIZE + i) * WIDTH;
      let share = 0;
      let found = 0;
      for (let n = 0; n < WIDTH; n++) {
        const value = lines[line + n]!;
        share += weights[ofShare + n]! * value;
        found += weights[ofNews + n]! * value;
      }
      share = 1 / (1 + Math.exp(-share));
      found = Math.tanh(found);
      shares[at * SIZE + i] = share;
      news[at * SIZE + i] = found;
      const known = lines[line + SIZE + i]!;
      lines[line + WIDTH + SIZE + i] = known + share * (found - known);
    }
  }
}

/** How much speaks for the gap between what is known before it, and behind it. Leaves in `active` what the units make of it. */
export function told(
  { units, tells }: Network,
  onward: Way,
  back: Way,
  from: number,
  to: number,
  active: Float64Array,
) {
  const [before, behind] = [from * WIDTH + SIZE, to * WIDTH + SIZE];
  let score = tells[UNITS]!;
  for (let unit = 0; unit < UNITS; unit++) {
    const own = unit * WIDTH;
    let sum = units[own + 2 * SIZE]!;
    for (let i = 0; i < SIZE; i++)
      sum += units[own + i]! * onward.lines[before + i]! + units[own + SIZE + i]! * back.lines[behind + i]!;
    active[unit] = Math.max(0, sum);
    score += active[unit]! * tells[unit]!;
  }
  return score;
}
