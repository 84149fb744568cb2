/** Finding a vessel's lumen, following it through the heartbeat, and the line that is drawn around it. */
import { dilate, disc, fillHoles, flood, indicesOf, type Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';

export interface Grid {
  w: number;
  h: number;
}

/** A mask for each phase; several phases may share one. */
export interface Tracked {
  masks: Mask[];
  /** The phases on which the vessel was lost, so that their neighbour's mask stands. */
  kept: number[];
}

/** Half the side of the square that gives the background, in pixels. */
const REACH = 18;
/** A region larger than this share of the image has leaked into a chamber or the chest wall. */
const LARGEST_SHARE = 0.2;
const RAYS = 72;
const LONGEST_RAY = 100;

/** In column and row indices, so half a pixel from the centres. `n` counts the pixels. */
export function centre(mask: Mask, w: number): { x: number; y: number; n: number } | null {
  const indices = indicesOf(mask);
  const mean = (of: (at: number) => number) => indices.reduce((sum, at) => sum + of(at), 0) / indices.length;
  return indices.length ? { x: mean((at) => at % w), y: mean((at) => Math.floor(at / w)), n: indices.length } : null;
}

/** The pixels under a circle as it is drawn, whose centre is a point of the image. */
export function circle({ w, h }: Grid, [x, y]: Point, r: number): Mask {
  const mask = new Uint8Array(w * h);
  disc(mask, w, h, x, y, r, 1);
  return mask;
}

function valuesAround(image: ArrayLike<number>, { w, h }: Grid, x: number, y: number, reach: number): number[] {
  const values: number[] = [];
  for (let row = Math.max(0, y - reach); row <= Math.min(h - 1, y + reach); row++)
    for (let col = Math.max(0, x - reach); col <= Math.min(w - 1, x + reach); col++) values.push(image[row * w + col]!);
  return values;
}

/** `frac` places the threshold between the background (0) and the lumen (1). */
export function grow(image: ArrayLike<number>, grid: Grid, point: Point, frac = 0.5, allowed?: Mask): Mask | null {
  const { w, h } = grid;
  const [x, y] = point.map(Math.round) as Point;
  if (x < 1 || y < 1 || x > w - 2 || y > h - 2) return null;
  const inside = valuesAround(image, grid, x, y, 1).reduce((sum, value) => sum + value) / 9;
  const around = valuesAround(image, grid, x, y, REACH).sort((a, b) => a - b);
  const background = around[Math.floor(0.2 * around.length)]!;
  if (!(inside > background)) return null;
  const threshold = background + frac * (inside - background);
  const mask = new Uint8Array(w * h);
  let count = 0;
  flood([y * w + x], w, h, (at) => {
    if (mask[at] || !(image[at]! > threshold) || (allowed && !allowed[at])) return false;
    mask[at] = 1;
    count++;
    return true;
  });
  return count && count <= LARGEST_SHARE * w * h ? fillHoles(mask, w, h) : null;
}

/** From phase `t0` forwards and backwards. The outline moves by two pixels a phase at most. */
export function track(images: readonly ArrayLike<number>[], grid: Grid, point: Point, t0: number, frac = 0.5) {
  const first = grow(images[t0]!, grid, point, frac);
  if (!first) return null;
  const { w, h } = grid;
  const firstArea = indicesOf(first).length;
  const tracked: Tracked = { masks: images.map(() => first), kept: [] };
  for (const step of [1, -1])
    for (let t = t0 + step; t >= 0 && t < images.length; t += step) {
      const previous = tracked.masks[t - step]!;
      const { x, y, n } = centre(previous, w)!;
      const found = grow(images[t]!, grid, [x, y], frac, dilate(previous, w, h, 2));
      const area = found ? indicesOf(found).length : 0;
      const plausible = area / n > 0.75 && area / n < 1.35 && area / firstArea > 0.6 && area / firstArea < 1.6;
      tracked.masks[t] = plausible ? found! : previous;
      if (!plausible) tracked.kept.push(t);
    }
  tracked.kept.sort((a, b) => a - b);
  return tracked;
}

const smoothed = (radii: number[]) =>
  radii.map((_, k) => [-2, -1, 0, 1, 2].reduce((sum, by) => sum + radii.at((k + by) % RAYS)!, 0) / 5);

/** A smooth closed line in image coordinates. It is only a picture: the flow is summed over the mask. */
export function outline(mask: Mask, { w, h }: Grid): Point[] | null {
  const middle = centre(mask, w);
  if (!middle) return null;
  const directions = Array.from({ length: RAYS }, (_, k): Point => {
    const angle = (2 * Math.PI * k) / RAYS;
    return [Math.cos(angle), Math.sin(angle)];
  });
  const radii = directions.map(([dx, dy]) => {
    let reached = 0;
    for (let r = 0; r < LONGEST_RAY; r += 0.25) {
      const [x, y] = [Math.round(middle.x + dx * r), Math.round(middle.y + dy * r)];
      if (x < 0 || y < 0 || x >= w || y >= h) break;
      if (mask[y * w + x]) reached = r;
    }
    return reached + 0.5;
  });
  return smoothed(smoothed(radii)).map((r, k) => {
    const [dx, dy] = directions[k]!;
    return [middle.x + 0.5 + dx * r, middle.y + 0.5 + dy * r];
  });
}
