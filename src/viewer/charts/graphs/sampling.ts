/** The numbers behind the profile and the histogram. */
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';

type Pixels = Pick<ImageRecord, 'cols' | 'rows' | 'pixels'>;
type Point = readonly [x: number, y: number];

/** Pixel (i, j) lies at (i, j) here. NaN outside the image and beside a pixel without a value. */
export function bilinear({ cols, rows, pixels }: Pixels, x: number, y: number): number {
  const at = (i: number, j: number) =>
    i >= 0 && j >= 0 && i < cols && j < rows ? (pixels?.[j * cols + i] ?? Number.NaN) : Number.NaN;
  const i = Math.floor(x);
  const j = Math.floor(y);
  if (i < 0 || j < 0 || i + 1 >= cols || j + 1 >= rows) return at(Math.round(x), Math.round(y));
  const alongRow = (row: number) => at(i, row) + (at(i + 1, row) - at(i, row)) * (x - i);
  return alongRow(j) + (alongRow(j + 1) - alongRow(j)) * (y - j);
}

/** About two samples for each pixel between two image points: the share of the way, and the value there. */
export function samplesAlong(image: Pixels, [ax, ay]: Point, [bx, by]: Point): [t: number, value: number][] {
  const steps = Math.max(2, Math.ceil(Math.hypot(bx - ax, by - ay) * 2));
  return Array.from({ length: steps + 1 }, (_, k) => {
    const t = k / steps;
    return [t, bilinear(image, ax + (bx - ax) * t - 0.5, ay + (by - ay) * t - 0.5)];
  });
}

export interface Distribution {
  /** Left edge of the first bin, and the width of each. */
  lo: number;
  w: number;
  counts: number[];
  p10: number;
  median: number;
  p90: number;
}

function binsFor(sorted: Float64Array): { lo: number; w: number; count: number } {
  const least = sorted[0]!;
  const most = sorted.at(-1)!;
  const count = clamp(Math.round(Math.sqrt(sorted.length)), 8, 48);
  if (!sorted.every(Number.isInteger)) return { lo: least, w: (most + 1e-9 - least) / count, count };
  // Bins that held now two and now three whole values would look like a comb.
  const w = Math.ceil((most - least + 1) / count);
  return { lo: least - 0.5, w, count: Math.ceil((most - least + 1) / w) };
}

/** Of one value or more. */
export function distributionOf(values: readonly number[]): Distribution {
  const sorted = Float64Array.from(values).sort();
  const n = sorted.length;
  const { lo, w, count } = binsFor(sorted);
  const counts = new Array<number>(count).fill(0);
  for (const value of sorted) counts[Math.min(count - 1, Math.floor((value - lo) / w) || 0)]!++;
  const quantile = (share: number) => sorted[Math.floor(share * n)]!;
  const median = n % 2 ? quantile(0.5) : (sorted[n / 2 - 1]! + sorted[n / 2]!) / 2;
  return { lo, w, counts, p10: quantile(0.1), median, p90: quantile(0.9) };
}
