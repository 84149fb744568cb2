/** One vessel's cells, cleaned, in a box of their own, and how deep each lies inside the vessel. */

import type { Triple } from '../../../base/geometry/vectors.ts';
import { type Cell, eachAxis, extentOf } from './rasGrid.ts';

/** Closing by so many cells bridges gaps of twice as many. */
const CLOSING = 2;
/** So wide that no cell of the mask ever touches the box's faces: its neighbours need no check. */
const MARGIN = 4;

export interface TubeMask {
  /** Of the box in the grid. */
  from: Cell;
  size: Cell;
  /** The cells inside, ascending. */
  cells: number[];
  /** Millimetres to the nearest cell outside; 0 outside. */
  depth: Float32Array;
  /** The 26 neighbours: first the 13 that come earlier in the box, then the 13 later ones. */
  steps: { offset: number; mm: number }[];
}

function neighbours([nx, ny]: Cell, h: number): TubeMask['steps'] {
  const near = [-1, 0, 1];
  const steps = near.flatMap((z) =>
    near.flatMap((y) => near.map((x) => ({ offset: (z * ny + y) * nx + x, mm: h * Math.hypot(x, y, z) }))),
  );
  return steps.filter(({ offset }) => offset);
}

/** Lets `value` spread by one cell in all 26 directions, one axis after the other. */
function spread(mask: Uint8Array, [nx, ny]: Cell, value: 0 | 1): void {
  for (const stride of [1, nx, nx * ny]) {
    const before = mask.slice();
    for (let at = stride; at < mask.length - stride; at++)
      if (before[at - stride] === value || before[at + stride] === value) mask[at] = value;
  }
}

/** Empties the mask on its way. */
function largestPiece(mask: Uint8Array, steps: TubeMask['steps']): number[] {
  let largest: number[] = [];
  for (let seed = mask.indexOf(1); seed >= 0; seed = mask.indexOf(1, seed)) {
    const piece = [seed];
    mask[seed] = 0;
    for (const cell of piece)
      for (const { offset } of steps) {
        if (!mask[cell + offset]) continue;
        mask[cell + offset] = 0;
        piece.push(cell + offset);
      }
    if (piece.length > largest.length) largest = piece;
  }
  return largest.sort((a, b) => a - b);
}

/** Chamfer distances, by one pass in each direction. */
function depthsOf(cells: readonly number[], count: number, steps: TubeMask['steps']): Float32Array {
  const depth = new Float32Array(count);
  for (const cell of cells) depth[cell] = 1e6;
  const pass = (order: readonly number[], passed: TubeMask['steps']) => {
    for (const cell of order)
      for (const { offset, mm } of passed) depth[cell] = Math.min(depth[cell]!, depth[cell + offset]! + mm);
  };
  pass(cells, steps.slice(0, 13));
  pass(cells.toReversed(), steps.slice(13));
  return depth;
}

/** Null for an empty mask. `h` is the size of a cell in millimetres. */
export function tubeMask(
  values: Uint8Array,
  grid: Triple,
  h: number,
  inside: (value: number) => boolean,
): TubeMask | null {
  const extent = extentOf(values, grid, inside);
  if (!extent) return null;
  const { low, high } = extent;
  const from = eachAxis((a) => low[a] - MARGIN);
  const size = eachAxis((a) => high[a] - low[a] + 1 + 2 * MARGIN);
  const mask = new Uint8Array(size[0] * size[1] * size[2]);
  for (let z = low[2]; z <= high[2]; z++)
    for (let y = low[1]; y <= high[1]; y++)
      for (let x = low[0]; x <= high[0]; x++)
        if (inside(values[(z * grid[1] + y) * grid[0] + x]!))
          mask[((z - from[2]) * size[1] + y - from[1]) * size[0] + x - from[0]] = 1;
  for (const value of [1, 0] as const) for (let round = 0; round < CLOSING; round++) spread(mask, size, value);
  const steps = neighbours(size, h);
  const cells = largestPiece(mask, steps);
  return { from, size, cells, steps, depth: depthsOf(cells, mask.length, steps) };
}
