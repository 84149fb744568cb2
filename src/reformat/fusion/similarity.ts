/** How well two small grey pictures match, and the shift at which they match best. */

/** Grey levels from 0 to 255, row by row. */
export interface Grid {
  levels: Uint8Array;
  width: number;
  height: number;
}

export interface Match {
  score: number;
  x: number;
  y: number;
}

/** The score of pictures that say nothing about each other. */
export const NO_SIMILARITY = -1;
/** Where both pictures are darker than this, there is air. */
const BACKGROUND = 8;
const FEWEST_PAIRS = 50;
/** In grid points to each side. */
const REACH = 20;

/** The normalised cross-correlation of `a` with `b` moved right by `sx` and down by `sy`. */
export function ncc(a: Grid, b: Grid, sx: number, sy: number): number {
  const { width, height } = a;
  const right = Math.min(width, width + sx);
  const bottom = Math.min(height, height + sy);
  let [n, sumA, sumB, sumAA, sumBB, sumAB] = [0, 0, 0, 0, 0, 0];
  for (let y = Math.max(0, sy); y < bottom; y++) {
    for (let x = Math.max(0, sx); x < right; x++) {
      const va = a.levels[y * width + x]!;
      const vb = b.levels[(y - sy) * width + x - sx]!;
      if (va < BACKGROUND && vb < BACKGROUND) continue;
      n++;
      sumA += va;
      sumB += vb;
      sumAA += va * va;
      sumBB += vb * vb;
      sumAB += va * vb;
    }
  }
  const spreadA = sumAA - (sumA * sumA) / n;
  const spreadB = sumBB - (sumB * sumB) / n;
  if (n < FEWEST_PAIRS || spreadA <= 0 || spreadB <= 0) return NO_SIMILARITY;
  return (sumAB - (sumA * sumB) / n) / Math.sqrt(spreadA * spreadB);
}

/** The best of `held` and the shifts within `reach` of a centre, `step` apart. Of equal ones the earlier stays. */
export function bestAround(
  held: Match,
  centre: Pick<Match, 'x' | 'y'>,
  reach: number,
  step: number,
  scoreAt: (x: number, y: number) => number,
): Match {
  let best = held;
  for (let y = centre.y - reach; y <= centre.y + reach; y += step) {
    for (let x = centre.x - reach; x <= centre.x + reach; x += step) {
      const score = scoreAt(x, y);
      if (score > best.score) best = { score, x, y };
    }
  }
  return best;
}

/** In whole grid points: every second shift first, then the neighbours of the best. */
export function bestShift(a: Grid, b: Grid): Match {
  const scoreAt = (x: number, y: number) => ncc(a, b, x, y);
  const none = { score: NO_SIMILARITY, x: 0, y: 0 };
  const coarse = bestAround(none, none, REACH, 2, scoreAt);
  return bestAround(coarse, coarse, 1, 1, scoreAt);
}
