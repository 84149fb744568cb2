/** How well small grey pictures match, and the shift at which they match best. */

/** Grey levels from 0 to 255, row by row. */
export interface Grid {
  levels: Uint8Array;
  width: number;
  height: number;
  /** 0 where the picture doesn't reach; without it the picture fills the grid. */
  covered?: Uint8Array;
}

/** Pictures of one level of the body. Several levels are matched together: a single one resembles many others. */
export interface Pair {
  base: Grid;
  overlay: Grid;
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

/** The normalised cross-correlation of the bases with their overlays moved right by `sx` and down by `sy`. */
export function ncc(pairs: readonly Pair[], sx: number, sy: number): number {
  let [n, sumA, sumB, sumAA, sumBB, sumAB] = [0, 0, 0, 0, 0, 0];
  for (const { base, overlay } of pairs) {
    const { width, height, levels } = base;
    const { levels: others, covered } = overlay;
    const right = Math.min(width, width + sx);
    const bottom = Math.min(height, height + sy);
    for (let y = Math.max(0, sy); y < bottom; y++) {
      for (let x = Math.max(0, sx); x < right; x++) {
        const at = (y - sy) * width + x - sx;
        const va = levels[y * width + x]!;
        const vb = others[at]!;
        if ((va < BACKGROUND && vb < BACKGROUND) || covered?.[at] === 0) continue;
        n++;
        sumA += va;
        sumB += vb;
        sumAA += va * va;
        sumBB += vb * vb;
        sumAB += va * vb;
      }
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
export function bestShift(pairs: readonly Pair[]): Match {
  const scoreAt = (x: number, y: number) => ncc(pairs, x, y);
  const none = { score: NO_SIMILARITY, x: 0, y: 0 };
  const coarse = bestAround(none, none, REACH, 2, scoreAt);
  return bestAround(coarse, coarse, 1, 1, scoreAt);
}

/** The same picture on half as many points to each side. */
export function halved({ levels, width, height, covered }: Grid): Grid {
  const [columns, rows] = [Math.floor(width / 2), Math.floor(height / 2)];
  const half = { levels: new Uint8Array(columns * rows), covered: new Uint8Array(columns * rows) };
  for (let y = 0; y < rows; y++)
    for (let x = 0; x < columns; x++) {
      const from = [0, 1, width, width + 1].map((step) => 2 * y * width + 2 * x + step);
      half.levels[y * columns + x] = from.reduce((sum, at) => sum + levels[at]!, 0) / 4;
      half.covered[y * columns + x] = from.every((at) => covered?.[at] !== 0) ? 255 : 0;
    }
  return { ...half, width: columns, height: rows };
}
