/** The geometry of the contour tools: which line a gesture means, and what outline comes of it. */
import type { Point } from '../../shared/view.ts';
import { type ContourLine, gap, nearestLine, nearestOn } from './contourLines.ts';
import { cellAt, type Kind, REGION, type Slice } from './labels.ts';

/** Millimetres within which a stroke must begin and end at a line, and the ring finds one. */
export const START_REACH = 6;
const END_REACH = 12;
const GRIP_REACH = 14;
const LEAST_RING = 2;
/** The pull on a line fades to nothing this far along it. */
const PULL_REACH = 18;

export interface ContourGrip {
  kind: Kind;
  /** The pointer is inside the structure, which then grows under the ring. */
  grow: boolean;
  r: number;
  /** From the pointer to the ring's centre. */
  shift: Point;
}

export interface Circle {
  c: Point;
  r: number;
}

export const between = (a: Point, b: Point, share: number): Point => [
  a[0] + (b[0] - a[0]) * share,
  a[1] + (b[1] - a[1]) * share,
];

export const meanPoint = (points: readonly Point[]): Point =>
  points.reduce<Point>((sum, [x, y]) => [sum[0] + x / points.length, sum[1] + y / points.length], [0, 0]);

/** Points from `from` (left out) to `to`, at most `step` apart. */
export function stepsBetween(from: Point, to: Point, step: number): Point[] {
  const count = Math.max(1, Math.ceil(gap(from, to) / step));
  return Array.from({ length: count }, (_, i) => between(from, to, (i + 1) / count));
}

/** Cuts the corners and leaves both ends where they were. */
export function smoothOpen(points: Point[], passes: number): Point[] {
  if (!passes) return points;
  const cut = points.slice(1).flatMap((to, i) => [between(points[i]!, to, 0.25), between(points[i]!, to, 0.75)]);
  return smoothOpen([points[0]!, ...cut, points.at(-1)!], passes - 1);
}

/** The line with the stroke in place of the shorter stretch between its ends; nothing when it ends too far away. */
export function spliceStroke(pts: readonly Point[], stroke: readonly Point[]): Point[] | undefined {
  const first = nearestOn(pts, stroke[0]!).i;
  const last = nearestOn(pts, stroke.at(-1)!);
  if (last.d > END_REACH || last.i === first) return undefined;
  const n = pts.length;
  const forward = (first - last.i + n) % n;
  const [steps, way] = forward >= n - forward ? [forward, 1] : [n - forward, -1];
  return [...stroke, ...Array.from({ length: steps + 1 }, (_, k) => pts[(last.i + way * k + n) % n]!)];
}

/** The ring that touches the nearest line from the pointer's side. */
export function gripAt(slice: Slice, lines: readonly ContourLine[], pointer: Point): ContourGrip | undefined {
  const near = nearestLine(lines, pointer, GRIP_REACH);
  if (!near || cellAt(pointer) < 0) return undefined;
  const { kind, pts } = near.line;
  const grow = REGION[kind](slice[cellAt(pointer)]!);
  const r = Math.max(LEAST_RING, near.d);
  // On the line itself only its middle tells inside from outside.
  const onLine = near.d < 0.05;
  const anchor = onLine ? meanPoint(pts) : pts[near.i]!;
  const factor = ((onLine && grow ? -1 : 1) * (r - near.d)) / (gap(pointer, anchor) || 1);
  return { kind, grow, r, shift: [(pointer[0] - anchor[0]) * factor, (pointer[1] - anchor[1]) * factor] };
}

export const circleOf = ({ r, shift }: ContourGrip, [x, y]: Point): Circle => ({ c: [x + shift[0], y + shift[1]], r });

/** How far each point of a line follows when the point `gripped` is pulled. */
export function pullWeights(pts: readonly Point[], gripped: number): number[] {
  const n = pts.length;
  const weights = new Array<number>(n).fill(0);
  for (const way of [1, -1]) {
    let along = 0;
    for (let step = 0; step < n / 2 && along < PULL_REACH; step++) {
      const i = (gripped + way * step + n) % n;
      weights[i] = Math.max(weights[i]!, Math.cos((along / PULL_REACH) * (Math.PI / 2)) ** 2);
      along += gap(pts[i]!, pts[(i + way + n) % n]!);
    }
  }
  return weights;
}
