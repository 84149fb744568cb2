/** Which points lie inside a closed region. */
import type { MarkType } from '../mark.ts';
import { kindOf } from '../tools.ts';

export type InsideTest = (x: number, y: number) => boolean;
type Point = readonly [x: number, y: number];
export interface Shape {
  type: MarkType;
  pts: readonly Point[];
}

/** From here on looking up a row's crossings is faster than trying every edge for every pixel. */
const MANY_POINTS = 24;
const SMALLEST_RADIUS = 1e-6;

export function ellipseOf([p, q]: readonly Point[]) {
  return {
    cx: (p![0] + q![0]) / 2,
    cy: (p![1] + q![1]) / 2,
    rx: Math.abs(q![0] - p![0]) / 2 || SMALLEST_RADIUS,
    ry: Math.abs(q![1] - p![1]) / 2 || SMALLEST_RADIUS,
  };
}

export function insideTest({ type, pts }: Shape): InsideTest {
  const [p, q] = pts;
  if (!p || !q) return () => false;
  const { shape } = kindOf(type);
  if (shape === 'rectangle') {
    const [left, right] = p[0] < q[0] ? [p[0], q[0]] : [q[0], p[0]];
    const [top, bottom] = p[1] < q[1] ? [p[1], q[1]] : [q[1], p[1]];
    return (x, y) => x >= left && x <= right && y >= top && y <= bottom;
  }
  if (shape === 'ellipse') {
    const { cx, cy, rx, ry } = ellipseOf(pts);
    return (x, y) => ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 <= 1;
  }
  return pts.length > MANY_POINTS ? insideRows(pts) : (x, y) => pointInPolygon(pts, x, y);
}

/** Where an edge crosses a height that lies between its ends. */
const crossing = (a: Point, b: Point, y: number) => a[0] + ((y - a[1]) * (b[0] - a[0])) / (b[1] - a[1]);

/** The places where the outline crosses a height. */
function crossings(pts: readonly Point[], y: number): number[] {
  const found: number[] = [];
  let a = pts.at(-1)!;
  for (const b of pts) {
    if (a[1] > y !== b[1] > y) found.push(crossing(a, b, y));
    a = b;
  }
  return found;
}

export function pointInPolygon(pts: readonly Point[], x: number, y: number): boolean {
  return crossings(pts, y).filter((at) => at > x).length % 2 === 1;
}

/** Where the outline crosses the middles of the pixel rows, from left to right, gathered in one walk along it. */
export function rowCrossings(pts: readonly Point[]): Map<number, number[]> {
  const rows = new Map<number, number[]>();
  let a = pts.at(-1)!;
  for (const b of pts) {
    const [top, bottom] = a[1] < b[1] ? [a[1], b[1]] : [b[1], a[1]];
    for (let y = Math.ceil(top - 0.5) + 0.5; y < bottom; y++) {
      const row = rows.get(y);
      if (row) row.push(crossing(a, b, y));
      else rows.set(y, [crossing(a, b, y)]);
    }
    a = b;
  }
  for (const row of rows.values()) row.sort((p, q) => p - q);
  return rows;
}

/** The same answers as `pointInPolygon`. */
function insideRows(pts: readonly Point[]): InsideTest {
  const rows = rowCrossings(pts);
  return (x, y) => {
    let row = rows.get(y);
    if (!row) {
      row = crossings(pts, y).sort((p, q) => p - q);
      rows.set(y, row);
    }
    return (row.length - firstAfter(row, x)) % 2 === 1;
  };
}

/** Index of the first of ascending numbers that is greater. */
function firstAfter(sorted: readonly number[], x: number): number {
  let [from, to] = [0, sorted.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (sorted[middle]! > x) to = middle;
    else from = middle + 1;
  }
  return from;
}
