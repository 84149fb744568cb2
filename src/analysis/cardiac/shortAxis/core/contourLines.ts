/** Smooth lines around labelled cells. They are the picture only: volumes are counted from the cells. */
import type { Point } from '../../shared/view.ts';
import { CELLS, G, type Kind, type Mask, perSlice, REGION, type Slice } from './labels.ts';

export interface ContourLine {
  kind: Kind;
  /** A closed ring in grid millimetres. */
  pts: Point[];
}

/** Values laid out as a slice, zero outside the box. */
export interface SoftField {
  values: Float32Array;
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** How far two passes of the blur spread. */
const REACH = 4;
const LEAST_POINTS = 10;

/** Blurs the cells `from` to `to` along the direction in which neighbours lie `step` apart. */
function blur(source: Float32Array, target: Float32Array, from: number, to: number, step: number): void {
  for (let at = from; at < to; at++) {
    const near = source[at - step]! + source[at + step]!;
    const far = source[at - 2 * step]! + source[at + 2 * step]!;
    target[at] = 0.4 * source[at]! + 0.24 * near + 0.06 * far;
  }
}

/** The cells that pass the test, blurred twice. The outermost ring of the grid never counts, so every line closes. */
export function softField(cells: Slice | Mask, inside: (value: number) => boolean): SoftField | undefined {
  const values = new Float32Array(CELLS);
  const passes = Uint8Array.from([0, 1, 2, 3], (value) => Number(inside(value)));
  const box = { left: G, right: -1, top: G, bottom: -1 };
  for (let x = 1; x < G - 1; x++)
    for (let y = 1; y < G - 1; y++) {
      if (!passes[cells[x * G + y]!]) continue;
      values[x * G + y] = 1;
      if (x < box.left) box.left = x;
      if (y < box.top) box.top = y;
      if (y > box.bottom) box.bottom = y;
      box.right = x;
    }
  if (box.right < 0) return undefined;
  const [left, right] = [Math.max(0, box.left - REACH), Math.min(G - 1, box.right + REACH)];
  const [top, bottom] = [Math.max(0, box.top - REACH), Math.min(G - 1, box.bottom + REACH)];
  const across = new Float32Array(CELLS);
  for (let pass = 0; pass < 2; pass++) {
    for (let x = Math.max(2, left); x <= Math.min(G - 3, right); x++)
      blur(values, across, x * G + top, x * G + bottom + 1, G);
    for (let x = left; x <= right; x++)
      blur(across, values, x * G + Math.max(2, top), x * G + Math.min(G - 2, bottom + 1), 1);
  }
  return { values, left, right, top, bottom };
}

const [T, R, B, L] = [0, 1, 2, 3];
/** The edges that a line joins in a square, by which of its corners lie inside: 1 top left, then clockwise. */
// biome-ignore format: one row for each group of four cases
const SEGMENTS: number[][] = [
  [], [L, T], [T, R], [L, R],
  [R, B], [L, T, R, B], [T, B], [L, B],
  [B, L], [T, B], [T, R, B, L], [R, B],
  [R, L], [T, R], [L, T], [],
];

interface LineNode {
  point: Point;
  links: LineNode[];
  visited?: true;
}

function linkedNodes({ values, ...box }: SoftField): Iterable<LineNode> {
  const nodes = new Map<number, LineNode>();
  function nodeOn(edge: number, left: number, top: number): LineNode {
    const [x, y] = [edge === R ? left + 1 : left, edge === B ? top + 1 : top];
    const horizontal = edge === T || edge === B;
    const cell = x * G + y;
    const id = 2 * cell + Number(horizontal);
    if (!nodes.has(id)) {
      const share = (0.5 - values[cell]!) / (values[cell + (horizontal ? G : 1)]! - values[cell]!);
      nodes.set(id, { point: horizontal ? [x + 0.5 + share, y + 0.5] : [x + 0.5, y + 0.5 + share], links: [] });
    }
    return nodes.get(id)!;
  }

  for (let y = box.top; y < box.bottom; y++)
    for (let x = box.left; x < box.right; x++) {
      const cell = x * G + y;
      const a = values[cell]!;
      const b = values[cell + G]!;
      const c = values[cell + G + 1]!;
      const d = values[cell + 1]!;
      const code = (a >= 0.5 ? 1 : 0) + (b >= 0.5 ? 2 : 0) + (c >= 0.5 ? 4 : 0) + (d >= 0.5 ? 8 : 0);
      // Two opposite corners are joined when the middle of the square lies inside.
      const joined = (code === 5 || code === 10) && a + b + c + d >= 2;
      const edges = SEGMENTS[joined ? 15 - code : code]!;
      for (let i = 0; i < edges.length; i += 2) {
        const [one, other] = [nodeOn(edges[i]!, x, y), nodeOn(edges[i + 1]!, x, y)];
        one.links.push(other);
        other.links.push(one);
      }
    }
  return nodes.values();
}

/** The closed lines of a field at half height, by marching squares. */
export function isoLines(field: SoftField | undefined): Point[][] {
  const rings: Point[][] = [];
  for (const start of field ? linkedNodes(field) : []) {
    const ring: Point[] = [];
    for (let node: LineNode | undefined = start; node && !node.visited; node = node.links.find((n) => !n.visited)) {
      node.visited = true;
      ring.push(node.point);
    }
    if (ring.length >= LEAST_POINTS) rings.push(ring);
  }
  return rings;
}

/** All lines of a slice: epicardium, endocardium, right ventricle. */
export const linesOf = perSlice((slice) =>
  (['epi', 'endo', 'rv'] as const).flatMap((kind) =>
    isoLines(softField(slice, REGION[kind])).map((pts): ContourLine => ({ kind, pts })),
  ),
);

export const gap = (a: Point, b: Point): number => Math.sqrt((a[0] - b[0]) ** 2 + (a[1] - b[1]) ** 2);

/** The first of the nearest points. */
export function nearestOn(pts: readonly Point[], point: Point): { i: number; d: number } {
  const nearest = { i: -1, d: Number.POSITIVE_INFINITY };
  for (let i = 0; i < pts.length; i++) {
    const d = gap(pts[i]!, point);
    if (d < nearest.d) [nearest.i, nearest.d] = [i, d];
  }
  return nearest;
}

/** The first of the nearest lines, if it is no farther than `reach`. */
export function nearestLine(lines: readonly ContourLine[], point: Point, reach: number) {
  const found = lines.map((line) => ({ line, ...nearestOn(line.pts, point) })).filter(({ d }) => d <= reach);
  return found.sort((a, b) => a.d - b.d)[0];
}
