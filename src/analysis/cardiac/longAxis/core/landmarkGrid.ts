/** The way from a frame to the landmark model's square grid, and back. In that grid the column is the slower index. */
import { clamp } from '../../../../base/numbers.ts';
import type { LandmarkAnswer } from '../../../../base/records/cardiac.ts';
import type { Point } from '../../shared/view.ts';
import type { SpacedGrid } from './measure.ts';

/**
 * Converts a frame into the square input of the landmark model and turns the model's heat maps
 * back into points. prepare asks invert where each cell lies in the image and samples the pixels
 * there; decode returns points in cells, which need invert to become image positions. Both
 * directions must keep the same column-first cell order, or x and y would be swapped.
 */
export const CELLS = 256;

export const MODEL_FILES = { '2ch': 'lax_2c.onnx', '4ch': 'lax_4c.onnx' };

export const isModelView = (view: unknown): view is keyof typeof MODEL_FILES => view === '2ch' || view === '4ch';

/** The image position of a cell; 0 is the centre of the first pixel. The image's longer side fills the grid. */
export function invert([x, y]: Point, { w, h, rs, cs }: SpacedGrid): Point {
  // Both axes share one cell size, so proportions survive and the shorter side gets empty margins.
  // For 512 × 256 pixels of 1 mm a cell is 2 mm: column 0 lands at x = 0.5, and rows 64 to 191
  // cover the image.
  const mm = Math.max(w * cs, h * rs) / CELLS;
  const position = (cell: number, pixels: number, spacing: number) =>
    ((cell + 0.5 - CELLS / 2) * mm) / spacing + pixels / 2 - 0.5;
  // Pixel centres are whole numbers here but lie at 0.5 in pool.ts, so half a pixel must be added
  // before using these points with its masks.
  return [position(x, w, cs), position(y, h, rs)];
}

function sample(pixels: Float32Array, { w, h }: SpacedGrid, [column, row]: Point): number {
  // Clamping lets positions in the outer half of a border pixel take that pixel's value instead of
  // reading outside the row.
  const [c, r] = [clamp(column, 0, w - 1), clamp(row, 0, h - 1)];
  const [left, top] = [Math.floor(c), Math.floor(r)];
  const inRow = (y: number) =>
    pixels[y * w + left]! * (1 - (c - left)) + pixels[y * w + Math.min(w - 1, left + 1)]! * (c - left);
  return inRow(top) * (1 - (r - top)) + inRow(Math.min(h - 1, top + 1)) * (r - top);
}

const rangeOf = (values: Float32Array | Float64Array) => {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const value of values) [low, high] = [Math.min(low, value), Math.max(high, value)];
  return { low, high };
};

/** The frame as the model takes it, from 0 to 1. */
export function prepare(pixels: Float32Array, grid: SpacedGrid): Float32Array {
  const { w, h, rs, cs } = grid;
  const sized = [w, h].every((size) => Number.isInteger(size) && size >= 2) && pixels.length === w * h;
  if (!sized || ![rs, cs].every((mm) => mm > 0 && Number.isFinite(mm))) throw new Error('Некорректные размеры снимка');
  if (!pixels.every(Number.isFinite)) throw new Error('Некорректные пиксели');
  const { low, high } = rangeOf(pixels);
  // A flat picture would make the scaling below divide by zero.
  if (!(high > low)) throw new Error('Пустой снимок');
  return new Float32Array(CELLS * CELLS).map((_, cell) => {
    const [c, r] = invert([Math.floor(cell / CELLS), cell % CELLS], grid);
    if (c < -0.5 || r < -0.5 || c > w - 0.5 || r > h - 0.5) return 0;
    return clamp((sample(pixels, grid, [c, r]) - low) / (high - low), 0, 1);
  });
}

/** The soft peak of each of the model's three heat maps. */
export function decode(logits: Float32Array, size = CELLS): LandmarkAnswer {
  const n = size * size;
  if (logits.length !== 3 * n || !logits.every(Number.isFinite)) throw new Error('Invalid heatmaps');
  const answer: LandmarkAnswer = { points: [], peaks: [], ranges: [] };
  for (let start = 0; start < 3 * n; start += n) {
    const chances = Float64Array.from(logits.subarray(start, start + n), (logit) => 1 / (1 + Math.exp(-logit)));
    const { low, high } = rangeOf(chances);
    let [x, y, total] = [0, 0, 0];
    chances.forEach((chance, cell) => {
      // Subtracting the peak keeps every exponent at or below 0, so nothing overflows and total is
      // at least 1. A cell 0.001 below the peak weighs about 0.37, one 0.01 below almost nothing.
      // Two equal peaks at columns 10 and 20 would average to 15.
      const weight = Math.exp(1000 * (chance - high));
      x += Math.floor(cell / size) * weight;
      y += (cell % size) * weight;
      total += weight;
    });
    answer.points.push([x / total, y / total]);
    answer.peaks.push(high);
    answer.ranges.push(high - low);
  }
  return answer;
}
