/**
 * The automatic contour: the connected pixels around a click whose values are like the clicked one's, and the outline
 * around them. Holes inside count as taken.
 */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { areaOf } from './regions/area.ts';

/** Half the range of values at a plain click, as a share of the shown window width. */
const BASE = 0.15;
const NARROWEST = 0.01;
const WIDEST = 0.6;
/** Dragging as many pixels to the right doubles the range, to the left halves it. */
const PER_PX = 160;
/** A hand that shakes while clicking does not change it. */
const STILL = 6;
/** A region larger than this part of the image has run out of its structure. */
const MAX_SHARE = 0.25;

type Values = ArrayLike<number>;

export interface GrowContour {
  /** The line to draw: smooth, or the pixels' corners when the region ran out. */
  pts: ImagePoint[];
  /** The outline along the pixel edges. */
  edge: ImagePoint[];
  /** Pixels inside `edge`. */
  pixels: number;
  /** The region ran out of its structure. */
  ran: boolean;
  lo: number;
  hi: number;
  seed: number;
  share: number;
}

/** Half the range as a share of the window width, after a drag of `dx` screen pixels. */
function share(dx: number): number {
  const moved = Math.sign(dx) * Math.max(0, Math.abs(dx) - STILL);
  return Math.min(WIDEST, Math.max(NARROWEST, BASE * 2 ** (moved / PER_PX)));
}

/** The clicked value, averaged with its like around it, so that neither noise nor a thin structure's rim decides. */
function seedValue(px: Values, cols: number, rows: number, sx: number, sy: number, half: number): number {
  const clicked = px[sy * cols + sx]!;
  if (!Number.isFinite(clicked)) return Number.NaN;
  let [sum, count] = [0, 0];
  for (let y = Math.max(0, sy - 1); y <= Math.min(rows - 1, sy + 1); y++)
    for (let x = Math.max(0, sx - 1); x <= Math.min(cols - 1, sx + 1); x++) {
      const value = px[y * cols + x]!;
      if (!(Math.abs(value - clicked) <= half)) continue;
      sum += value;
      count++;
    }
  return sum / count;
}

const mostPixels = (cols: number, rows: number): number => Math.floor(cols * rows * MAX_SHARE);

/** Pixels that touch at a corner only are not connected. */
function region(
  px: Values,
  cols: number,
  rows: number,
  sx: number,
  sy: number,
  lo: number,
  hi: number,
  maxPx = mostPixels(cols, rows),
): { mask: Uint8Array; ran: boolean } {
  const mask = new Uint8Array(cols * rows);
  const stack: number[] = [];
  const take = (at: number) => {
    mask[at] = 1;
    stack.push(at);
  };
  const grow = (at: number) => {
    if (!mask[at] && px[at]! >= lo && px[at]! <= hi) take(at);
  };
  take(sy * cols + sx);
  for (let count = 1; stack.length; count++) {
    const at = stack.pop()!;
    if (count > maxPx) return { mask, ran: true };
    const x = at % cols;
    if (x > 0) grow(at - 1);
    if (x < cols - 1) grow(at + 1);
    if (at >= cols) grow(at - cols);
    if (at < cols * (rows - 1)) grow(at + cols);
  }
  return { mask, ran: false };
}

/**
 * Walks along the pixel edges with the region on the right. Gives the corners where the outline turns, or with `every`
 * each step of one pixel.
 */
function outline(mask: Uint8Array, cols: number, rows: number, sx: number, sy: number, every = false): ImagePoint[] {
  const first = mask.indexOf(1);
  if (first < 0 || !mask[sy * cols + sx]) return [];
  const taken = (x: number, y: number) => x >= 0 && y >= 0 && x < cols && y < rows && mask[y * cols + x] === 1;
  const start: ImagePoint = [first % cols, Math.floor(first / cols)];
  const corners: ImagePoint[] = [];
  let [x, y] = start;
  let [dx, dy] = [1, 0];
  for (let steps = 4 * cols * rows + 8; steps > 0; steps--) {
    const before = dx;
    if (!taken(x + Math.min(0, dx - dy), y + Math.min(0, dy + dx))) [dx, dy] = [-dy, dx];
    else if (taken(x + Math.min(0, dx + dy), y + Math.min(0, dy - dx))) [dx, dy] = [dy, -dx];
    // A turn always swaps the axes.
    if (every || !corners.length || dx !== before) corners.push([x, y]);
    x += dx;
    y += dy;
    if (x === start[0] && y === start[1]) break;
  }
  return corners;
}

/** Square pixels inside a closed line. */
const area = (pts: ImagePoint[]): number => areaOf({ type: 'polygon', pts });

const ROUNDS = 12;
/** The step outwards takes back what the step inwards shrinks. */
const SMOOTHING = [0.5, -0.53];
const TOLERANCE = 0.1;
const FEWEST_CORNERS = 8;

/** The line that is drawn: without the pixels' steps, and around exactly as much area as the pixels have. */
function smooth(corners: ImagePoint[], pixels: number, rounds = ROUNDS): ImagePoint[] {
  if (corners.length < FEWEST_CORNERS) return corners;
  const count = corners.length;
  const middles = corners.map(([x, y], i) => {
    const [nextX, nextY] = corners[(i + 1) % count]!;
    return [(x + nextX) / 2, (y + nextY) / 2];
  });
  const [xs, ys] = [0, 1].map((axis) =>
    relaxed(
      Float64Array.from(middles, (point) => point[axis]!),
      rounds,
    ),
  );
  return withArea(thinned(Array.from(xs!, (x, i): ImagePoint => [x, ys![i]!])), pixels);
}

/** Moves every value of a closed line to and fro between its neighbours, which leaves the slow changes alone. */
function relaxed(values: Float64Array, rounds: number): Float64Array {
  const count = values.length;
  let line = values;
  let next: Float64Array = new Float64Array(count);
  for (let round = 0; round < rounds; round++)
    for (const k of SMOOTHING) {
      for (let i = 0; i < count; i++) {
        const mean = (line[(i || count) - 1]! + line[i + 1 < count ? i + 1 : 0]!) / 2;
        next[i] = line[i]! + k * (mean - line[i]!);
      }
      [line, next] = [next, line];
    }
  return line;
}

/** Leaves out the points of a closed line that hardly change it. */
function thinned(line: ImagePoint[]): ImagePoint[] {
  const [first] = line;
  const far = farthest(line, ([x, y]) => Math.hypot(x - first![0], y - first![1])).index;
  const there = thinnedPart(line.slice(0, far + 1));
  const back = thinnedPart([...line.slice(far), first!]);
  return [...there.slice(0, -1), ...back.slice(0, -1)];
}

function thinnedPart(part: ImagePoint[]): ImagePoint[] {
  const [a, b] = [part[0]!, part.at(-1)!];
  const [dx, dy] = [b[0] - a[0], b[1] - a[1]];
  const size = Math.hypot(dx, dy);
  const { index, distance } = farthest(part, ([x, y]) =>
    size ? Math.abs((x - a[0]) * dy - (y - a[1]) * dx) / size : Math.hypot(x - a[0], y - a[1]),
  );
  if (part.length < 3 || distance <= TOLERANCE) return [a, b];
  return [...thinnedPart(part.slice(0, index + 1)).slice(0, -1), ...thinnedPart(part.slice(index))];
}

/** Never the first point, nor the last unless there is no other. */
function farthest(points: ImagePoint[], distanceOf: (point: ImagePoint) => number) {
  let best = { index: 1, distance: -1 };
  points.forEach((point, index) => {
    const distance = distanceOf(point);
    if (index && distance > best.distance) best = { index, distance };
  });
  return best;
}

function withArea(line: ImagePoint[], pixels: number): ImagePoint[] {
  const own = area(line);
  if (!(own > 0 && pixels > 0)) return line;
  const scale = Math.sqrt(pixels / own);
  const cx = line.reduce((sum, [x]) => sum + x, 0) / line.length;
  const cy = line.reduce((sum, [, y]) => sum + y, 0) / line.length;
  return line.map(([x, y]) => [cx + (x - cx) * scale, cy + (y - cy) * scale]);
}

type Slice = Pick<ImageRecord, 'pixels' | 'cols' | 'rows'>;

/**
 * The clicked pixel and the values that count as its like. Null for a click outside the image or on a pixel without a
 * value. `ww` is the shown window width.
 */
function rangeAt({ pixels: px, cols, rows }: Slice, point: ImagePoint, ww: number, dx: number) {
  const [sx, sy] = [Math.floor(point[0]), Math.floor(point[1])];
  if (!px || !(sx >= 0 && sy >= 0 && sx < cols && sy < rows)) return null;
  const half = Math.max(1e-6, share(dx) * Math.abs(ww || 1));
  const seed = seedValue(px, cols, rows, sx, sy, half);
  return Number.isNaN(seed) ? null : { sx, sy, seed, lo: seed - half, hi: seed + half, share: share(dx) };
}

function contour(image: Slice, point: ImagePoint, ww: number, dx = 0): GrowContour | null {
  const range = rangeAt(image, point, ww, dx);
  if (!range) return null;
  const { cols, rows } = image;
  const { sx, sy, seed, lo, hi } = range;
  const { mask, ran } = region(image.pixels!, cols, rows, sx, sy, lo, hi);
  const edge = outline(mask, cols, rows, sx, sy);
  if (edge.length < 4) return null;
  const pixels = area(edge);
  // Not worth smoothing: the doctor narrows it or it is dropped.
  const pts = ran ? edge : smooth(outline(mask, cols, rows, sx, sy, true), pixels);
  return { pts, edge, pixels, ran, lo, hi, seed, share: share(dx) };
}

export const GrowCore = { BASE, share, seedValue, rangeAt, mostPixels, region, outline, smooth, area, contour };
