/** Finding the blood pool of a chamber on one frame. Pixel (i, j) covers i to i + 1 and j to j + 1. */
import { dilate, fillHoles, flood, type Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';

export interface Grid {
  w: number;
  h: number;
}

export interface Growth {
  /** The threshold between the surroundings (0) and the blood (1). */
  frac?: number;
  allow?: Mask;
  /** No pixel lies further from the seed, in pixels. */
  maxR?: number;
}

export const countOf = (mask: Mask): number => mask.reduce((count, inside) => count + inside, 0);
export const intersect = (mask: Mask, other: Mask): Mask => mask.map((inside, at) => inside & other[at]!);
export const subtract = (mask: Mask, other: Mask | null): Mask => mask.map((inside, at) => (other?.[at] ? 0 : inside));

export const holds = (mask: Mask, { w, h }: Grid, [x, y]: Point): boolean =>
  x >= 0 && y >= 0 && x < w && y < h && mask[Math.floor(y) * w + Math.floor(x)] === 1;

export const pixelCentre = (at: number, w: number): Point => [(at % w) + 0.5, Math.floor(at / w) + 0.5];

/** +1 or −1, and 0 on the line. */
export const side = (a: Point, b: Point, q: Point): number =>
  Math.sign((b[0] - a[0]) * (q[1] - a[1]) - (b[1] - a[1]) * (q[0] - a[0]));

/** The pixels on the seed's side of the line through the annulus. */
export function halfPlane({ w, h }: Grid, [a, b]: readonly Point[], seed: Point): Mask {
  const wanted = side(a!, b!, seed);
  return new Uint8Array(w * h).map((_, at) => Number(side(a!, b!, pixelCentre(at, w)) === wanted));
}

export function centre(mask: Mask, w: number): Point | null {
  let [x, y, count] = [0, 0, 0];
  for (let at = mask.indexOf(1); at >= 0; at = mask.indexOf(1, at + 1)) {
    x += at % w;
    y += Math.floor(at / w);
    count++;
  }
  return count ? [x / count + 0.5, y / count + 0.5] : null;
}

function erode(mask: Mask, { w, h }: Grid, times = 1): Mask {
  let narrow = mask;
  for (let pass = 0; pass < times; pass++) {
    const before = narrow;
    narrow = new Uint8Array(w * h);
    for (let y = 1; y < h - 1; y++)
      for (let at = y * w + 1; at < (y + 1) * w - 1; at++)
        narrow[at] = before[at]! & before[at - 1]! & before[at + 1]! & before[at - w]! & before[at + w]!;
  }
  return narrow;
}

/** Of the 3 × 3 pixels around one that is not on the border. */
export function meanAround(picture: Float32Array, w: number, x: number, y: number): number {
  let sum = 0;
  for (let row = y - 1; row <= y + 1; row++) for (let col = x - 1; col <= x + 1; col++) sum += picture[row * w + col]!;
  return sum / 9;
}

/** The 20th percentile of a square around a pixel. */
function background(picture: Float32Array, { w, h }: Grid, [sx, sy]: Point, reach: number): number {
  const samples: number[] = [];
  for (let y = Math.max(0, sy - reach); y <= Math.min(h - 1, sy + reach); y += 2)
    for (let x = Math.max(0, sx - reach); x <= Math.min(w - 1, sx + reach); x += 2) samples.push(picture[y * w + x]!);
  return Float32Array.from(samples).sort()[Math.floor(0.2 * samples.length)]!;
}

export function connected({ w, h }: Grid, start: number, belongs: (at: number) => boolean): Mask {
  const piece = new Uint8Array(w * h);
  flood([start], w, h, (at) => {
    if (piece[at] || !belongs(at)) return false;
    piece[at] = 1;
    return true;
  });
  return piece;
}

/** The bright pool under the seed. Papillary muscles and trabeculae become part of it. */
export function grow(picture: Float32Array, grid: Grid, seed: Point, growth: Growth = {}): Mask | null {
  const { frac = 0.5, allow, maxR = Number.POSITIVE_INFINITY } = growth;
  const { w, h } = grid;
  const [sx, sy] = [Math.round(seed[0]), Math.round(seed[1])];
  if (!(sx >= 1 && sy >= 1 && sx <= w - 2 && sy <= h - 2)) return null;
  const blood = meanAround(picture, w, sx, sy);
  const ground = background(picture, grid, [sx, sy], Number.isFinite(maxR) ? Math.max(8, Math.round(maxR / 2)) : 60);
  const level = ground + frac * (blood - ground);
  const belongs = (at: number) =>
    picture[at]! > level && allow?.[at] !== 0 && ((at % w) - sx) ** 2 + (Math.floor(at / w) - sy) ** 2 <= maxR ** 2;
  if (!(blood > ground) || !belongs(sy * w + sx)) return null;
  const pool = fillHoles(connected(grid, sy * w + sx, belongs), w, h);
  return allow ? intersect(pool, allow) : pool;
}

/** The mask without what hangs on necks narrower than about 2 `r` pixels. */
export function trimNecks(mask: Mask, grid: Grid, seed: Point, r: number): Mask {
  if (r < 1) return mask;
  const { w, h } = grid;
  const core = erode(mask, grid, r);
  let nearest = { at: -1, distance: Number.POSITIVE_INFINITY };
  for (let at = core.indexOf(1); at >= 0; at = core.indexOf(1, at + 1)) {
    const [x, y] = pixelCentre(at, w);
    const distance = (x - seed[0]) ** 2 + (y - seed[1]) ** 2;
    if (distance < nearest.distance) nearest = { at, distance };
  }
  if (nearest.at < 0) return mask;
  const piece = connected(grid, nearest.at, (at) => core[at] === 1);
  return fillHoles(intersect(dilate(piece, w, h, r + 1), mask), w, h);
}

/** The pixels of a cavity in each frame, followed both ways from what it is in frame `t0`; NaN from where it was lost. */
export function areaCurve(pictures: Float32Array[], grid: Grid, first: Mask, growth: Growth, t0: number): number[] {
  const areas = pictures.map(() => Number.NaN);
  areas[t0] = countOf(first);
  for (const step of [1, -1]) {
    let last = first;
    for (let frame = t0 + step; pictures[frame]; frame += step) {
      const near = dilate(last, grid.w, grid.h, 3);
      const allow = growth.allow ? intersect(near, growth.allow) : near;
      const pool = grow(pictures[frame]!, grid, centre(last, grid.w)!, { ...growth, allow });
      if (!pool || countOf(pool) < 0.3 * areas[t0]) break;
      areas[frame] = countOf(pool);
      last = pool;
    }
  }
  return areas;
}
