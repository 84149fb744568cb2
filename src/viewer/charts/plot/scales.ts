/** From a graph's values to the pixels of its plot. */
import type { ChartSpec } from '../records.ts';

const MARGIN = { left: 52, right: 14, top: 12, bottom: 34 };

export interface PlotMap {
  x0: number;
  x1: number;
  y0: number;
  y1: number;
  /** The plot area: left edge, width, top and bottom edge. */
  L: number;
  w: number;
  top: number;
  bottom: number;
  X(x: number): number;
  Y(y: number): number;
}

/** About `n` round values between `lo` and `hi`. */
export function nice(lo: number, hi: number, n: number): number[] {
  const raw = (hi - lo || 1) / n;
  const magnitude = 10 ** Math.floor(Math.log10(raw));
  const step = ([1, 2, 2.5, 5].find((factor) => factor * magnitude >= raw) ?? 10) * magnitude;
  const first = Math.ceil(lo / step);
  const count = Math.floor((hi + 1e-9) / step) - first + 1;
  // Adding 0 turns −0 into 0.
  return Array.from({ length: count }, (_, i) => Number(((first + i) * step).toFixed(10)) + 0);
}

const extent = (values: number[]): [number, number] => [
  values.reduce((a, b) => Math.min(a, b)),
  values.reduce((a, b) => Math.max(a, b)),
];

/** Null when there is nothing to plot. */
export function plotMap({ lines = [], bars, range, yFree }: ChartSpec, width: number, height: number): PlotMap | null {
  const points = lines.flatMap(({ pts }) => pts.filter(([, y]) => Number.isFinite(y)));
  const xs = [...points.map(([x]) => x), ...(bars ? [bars.lo, bars.lo + bars.w * bars.counts.length] : [])];
  if (!xs.length) return null;
  const ys = [...points.map(([, y]) => y), ...(bars?.counts ?? [])];
  const [x0, last] = range ?? extent(xs);
  const [y0, highest] = extent(yFree && ys.length ? ys : [0, ...ys]);
  const x1 = last === x0 ? x0 + 1 : last;
  const y1 = highest + ((highest - y0) * 0.08 || 1);
  const { left: L, top } = MARGIN;
  const w = width - L - MARGIN.right;
  const bottom = height - MARGIN.bottom;
  const X = (x: number) => L + ((x - x0) / (x1 - x0)) * w;
  const Y = (y: number) => bottom - ((y - y0) / (y1 - y0)) * (bottom - top);
  return { x0, x1, y0, y1, L, w, top, bottom, X, Y };
}
