/** The working pictures of the motion correction. Each function fills arrays that its caller uses again. */

export interface Size {
  cols: number;
  rows: number;
}

/** A 3 × 3 mean; beyond the edge the edge pixel stands in. `target` may be the source. */
export function blur(source: ArrayLike<number>, { cols, rows }: Size, spare: Float32Array, target: Float32Array): void {
  for (let first = 0; first < cols * rows; first += cols) {
    const last = first + cols - 1;
    for (let i = first; i <= last; i++)
      spare[i] = (source[i > first ? i - 1 : i]! + source[i]! + source[i < last ? i + 1 : i]!) / 3;
  }
  for (let y = 0; y < rows; y++) {
    const up = y > 0 ? cols : 0;
    const down = y < rows - 1 ? cols : 0;
    for (let i = y * cols; i < (y + 1) * cols; i++) target[i] = (spare[i - up]! + spare[i]! + spare[i + down]!) / 3;
  }
}

export const halfSize = ({ cols, rows }: Size): Size => ({ cols: cols >> 1, rows: rows >> 1 });

export function halve(source: Float32Array, { cols, rows }: Size, target: Float32Array): void {
  let at = 0;
  for (let y = 0; y + 1 < rows; y += 2)
    for (let i = y * cols; i + 1 < (y + 1) * cols; i += 2)
      target[at++] = (source[i]! + source[i + 1]! + source[i + cols]! + source[i + cols + 1]!) / 4;
}

/** The outermost rows and columns are left alone, at 0. */
export function gradients(source: Float32Array, { cols, rows }: Size, gx: Float32Array, gy: Float32Array): void {
  for (let y = 1; y < rows - 1; y++)
    for (let i = y * cols + 1; i < (y + 1) * cols - 1; i++) {
      gx[i] = (source[i + 1]! - source[i - 1]!) / 2;
      gy[i] = (source[i + cols]! - source[i - cols]!) / 2;
    }
}

/** NaN outside the picture. */
export function bilinear(source: ArrayLike<number>, cols: number, rows: number, x: number, y: number): number {
  if (x < 0 || y < 0 || x > cols - 1 || y > rows - 1) return Number.NaN;
  const left = Math.min(cols - 2, x | 0);
  const top = Math.min(rows - 2, y | 0);
  const i = top * cols + left;
  const upper = source[i]! + (source[i + 1]! - source[i]!) * (x - left);
  const lower = source[i + cols]! + (source[i + cols + 1]! - source[i + cols]!) * (x - left);
  return upper + (lower - upper) * (y - top);
}
