/** How far a contrast slice lies from its mask in the plane: a search from coarse to fine, then one least-squares step. */
import { clamp } from '../../../base/numbers.ts';
import { percentile, type SubtractedSlice } from './statistics.ts';

/** In pixels of the quarter-size picture: 32 of the full one. */
const COARSE_REACH = 8;
/** A search leaves its centre only for a cost below this share of the centre's: in flat tissue noise would decide. */
const CLEARLY_BETTER = 0.95;

interface Picture {
  values: Float32Array;
  rows: number;
  cols: number;
}

type Shift = readonly [dx: number, dy: number];

/** Padding counts as air. */
function pictureOf(pixels: ArrayLike<number>, { rows, cols }: SubtractedSlice, factor = 1): Picture {
  const values = new Float32Array(pixels.length);
  for (let i = 0; i < values.length; i++) values[i] = pixels[i]! * factor || 0;
  return { values, rows, cols };
}

/** What brings the contrast slice to the mask's brightness. */
function brightnessFactor({ mask, contrast, body }: SubtractedSlice): number {
  const before: number[] = [];
  const after: number[] = [];
  for (let i = 0; i < mask.length; i += 5)
    if (mask[i]! > body && contrast[i]! > body) {
      before.push(mask[i]!);
      after.push(contrast[i]!);
    }
  return before.length > 50 ? percentile(before, 0.5) / percentile(after, 0.5) : 1;
}

function shrink(full: Picture, factor: number): Picture {
  const rows = Math.floor(full.rows / factor);
  const cols = Math.floor(full.cols / factor);
  const values = new Float32Array(rows * cols);
  for (let row = 0; row < rows * factor; row++)
    for (let col = 0; col < cols * factor; col++)
      values[Math.floor(row / factor) * cols + Math.floor(col / factor)]! +=
        full.values[row * full.cols + col]! / factor ** 2;
  return { values, rows, cols };
}

/** With a border all round: air, or the nearest pixel of the picture when `continued`. */
function bordered({ values, rows, cols }: Picture, border: number, continued: boolean): Picture {
  const wide = cols + 2 * border;
  const valueAt = (i: number) => {
    const [row, col] = [Math.floor(i / wide) - border, (i % wide) - border];
    const [nearRow, nearCol] = [clamp(row, 0, rows - 1), clamp(col, 0, cols - 1)];
    return continued || (row === nearRow && col === nearCol) ? values[nearRow * cols + nearCol]! : 0;
  };
  const high = rows + 2 * border;
  return { values: Float32Array.from({ length: wide * high }, (_, i) => valueAt(i)), rows: high, cols: wide };
}

/** Indices of the body's pixels that stay inside the picture when shifted by less than `margin`. */
function bodyPixels({ values, rows, cols }: Picture, body: number, margin: number, stride = 1): number[] {
  const found: number[] = [];
  for (let row = margin; row < rows - margin; row += stride)
    for (let col = margin; col < cols - margin; col += stride)
      if (values[row * cols + col]! > body) found.push(row * cols + col);
  return found;
}

/** Null when no pixel counts: all shifts would cost the same. */
function search(a: Picture, b: Picture, body: number, [cx, cy]: Shift, reach: number, stride: number): Shift | null {
  const counted = bodyPixels(a, body, Math.max(Math.abs(cx), Math.abs(cy)) + reach + 2, stride);
  if (!counted.length) return null;
  const costOf = (dx: number, dy: number) => {
    let cost = 0;
    for (const i of counted) cost += Math.abs(b.values[i + dy * a.cols + dx]! - a.values[i]!);
    return cost;
  };
  let best: Shift = [cx, cy];
  let least = CLEARLY_BETTER * costOf(cx, cy);
  for (let dy = cy - reach; dy <= cy + reach; dy++)
    for (let dx = cx - reach; dx <= cx + reach; dx++) {
      const cost = costOf(dx, dy);
      if (cost < least) [best, least] = [[dx, dy], cost];
    }
  return best;
}

function refine(a: Picture, b: Picture, body: number, [fx, fy]: Shift): Shift {
  const { values, cols } = a;
  let [xx, xy, yy, xd, yd] = [0, 0, 0, 0, 0];
  for (const i of bodyPixels(a, body, Math.max(Math.abs(fx), Math.abs(fy)) + 2)) {
    const ix = (values[i + 1]! - values[i - 1]!) / 2;
    const iy = (values[i + cols]! - values[i - cols]!) / 2;
    const d = b.values[i + fy * cols + fx]! - values[i]!;
    xx += ix * ix;
    xy += ix * iy;
    yy += iy * iy;
    xd += ix * d;
    yd += iy * d;
  }
  const determinant = xx * yy - xy * xy;
  // Gradients tell nothing that far off; nor does the NaN of a determinant of 0 pass.
  const trusted = (correction: number) => (Math.abs(correction) < 2 ? correction : 0);
  return [fx + trusted((xy * yd - yy * xd) / determinant), fy + trusted((xy * xd - xx * yd) / determinant)];
}

const doubled = ([dx, dy]: Shift): Shift => [2 * dx, 2 * dy];

/** In pixels; `hit`: the search reached its edge. Null when the slice has too little body to search in. */
export function shiftOf(slice: SubtractedSlice): { dx: number; dy: number; hit: boolean } | null {
  const { body } = slice;
  const a = pictureOf(slice.mask, slice);
  const b = pictureOf(slice.contrast, slice, brightnessFactor(slice));
  // Without a border the search's margin would hide the outline of the body, on a small matrix most of the slice.
  const quarter = (picture: Picture) => bordered(shrink(picture, 4), COARSE_REACH + 2, picture === b);
  const coarse = search(quarter(a), quarter(b), body, [0, 0], COARSE_REACH, 1);
  const medium = coarse && search(shrink(a, 2), shrink(b, 2), body, doubled(coarse), 2, 2);
  if (!medium) return null;
  const [dx, dy] = refine(a, b, body, doubled(medium));
  return { dx, dy, hit: coarse.some((part) => Math.abs(part) === COARSE_REACH) };
}
