/** Plain image operations on one slice of the grid. Cells are millimetres. */
import { clamp } from '../../../../base/numbers.ts';
import { CELLS, G, type Mask } from '../../shortAxis/core/labels.ts';

/** Signals of 0 to 1, cell (x, y) at x · G + y. */
export type Plane = Float32Array;

/** Slice `z` of a volume, with the noise of single cells blurred away. */
export function planeOf(volume: Float32Array, z: number): Plane {
  const depth = volume.length / CELLS;
  const across = new Float32Array(CELLS);
  const plane = new Float32Array(CELLS);
  for (let cell = 1; cell < CELLS - 1; cell++) {
    const at = cell * depth + z;
    across[cell] = (volume[at - depth]! + 2 * volume[at]! + volume[at + depth]!) / 4;
  }
  for (let cell = G; cell < CELLS - G; cell++)
    plane[cell] = (across[cell - G]! + 2 * across[cell]! + across[cell + G]!) / 4;
  return plane;
}

/** Interpolated between cell centres. */
export function signalAt(plane: Plane, x: number, y: number): number {
  const u = clamp(x - 0.5, 0, G - 1.001);
  const v = clamp(y - 0.5, 0, G - 1.001);
  const cell = (u | 0) * G + (v | 0);
  const left = plane[cell]! + (plane[cell + 1]! - plane[cell]!) * (v - (v | 0));
  const right = plane[cell + G]! + (plane[cell + G + 1]! - plane[cell + G]!) * (v - (v | 0));
  return left + (right - left) * (u - (u | 0));
}

/** The outermost ring of cells is never inside, so every cell of a mask has four neighbours. */
export function maskWhere(test: (cell: number, x: number, y: number) => unknown): Mask {
  const mask = new Uint8Array(CELLS);
  for (let x = 1; x < G - 1; x++)
    for (let y = 1; y < G - 1; y++) if (test(x * G + y, x + 0.5, y + 0.5)) mask[x * G + y] = 1;
  return mask;
}

/** Takes the cells that are joined to the first and pass the test out of a mask. */
export function fill(mask: Mask, first: number, test: (cell: number) => boolean = () => true): number[] {
  const cells: number[] = [];
  const take = (cell: number) => {
    if (!mask[cell] || !test(cell)) return;
    mask[cell] = 0;
    cells.push(cell);
  };
  take(first);
  for (const cell of cells) {
    take(cell - 1);
    take(cell + 1);
    take(cell - G);
    take(cell + G);
  }
  return cells;
}

/** The cells of each connected part. */
export function components(mask: Mask): number[][] {
  const left = mask.slice();
  const parts: number[][] = [];
  for (let first = left.indexOf(1); first >= 0; first = left.indexOf(1, first)) parts.push(fill(left, first));
  return parts;
}

export function maskOf(cells: readonly number[]): Mask {
  const mask = new Uint8Array(CELLS);
  for (const cell of cells) mask[cell] = 1;
  return mask;
}

/** How far each cell is from the nearest one whose value in the mask is `value`. */
export function distanceTo(mask: Mask, value = 1): Float32Array {
  const away = new Float32Array(CELLS);
  for (let cell = 0; cell < CELLS; cell++) away[cell] = mask[cell] === value ? 0 : G;
  function relax(cell: number, way: number): void {
    const straight = Math.min(away[cell - way]!, away[cell - way * G]!) + 1;
    const diagonal = Math.min(away[cell - way * G - 1]!, away[cell - way * G + 1]!) + Math.SQRT2;
    away[cell] = Math.min(away[cell]!, straight, diagonal);
  }
  for (let x = 1; x < G - 1; x++) for (let y = 1; y < G - 1; y++) relax(x * G + y, 1);
  for (let x = G - 2; x > 0; x--) for (let y = G - 2; y > 0; y--) relax(x * G + y, -1);
  return away;
}

export function dilate(mask: Mask, radius: number): Mask {
  const away = distanceTo(mask);
  return maskWhere((cell) => away[cell]! <= radius);
}

export function erode(mask: Mask, radius: number): Mask {
  const away = distanceTo(mask, 0);
  return maskWhere((cell) => away[cell]! > radius);
}

/** NaN without values. */
export function quantile(values: readonly number[], share: number): number {
  return new Float32Array(values).sort()[Math.round((values.length - 1) * share)] ?? Number.NaN;
}

export const mean = (values: readonly number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / values.length;
