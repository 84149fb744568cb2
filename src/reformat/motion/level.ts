/** One size at which a phase is fitted onto the reference, by Gauss–Newton steps. */
import type { RigidMove } from '../../base/records/images.ts';
import { bilinear, gradients, halfSize, halve, type Size } from './pictures.ts';

/** Of the brightest reference value: darker pixels are air. */
const MASK_SHARE = 0.12;
const MOST_ITERATIONS = 30;
/** Pixels of the level, and radians. */
const SMALLEST_SHIFT = 0.005;
const SMALLEST_TURN = 5e-5;
const SMALLEST_PIVOT = 1e-12;

/** Three equations, each with its right-hand side last. */
type Equations = number[][];

function solve(system: Equations): number[] | null {
  for (let column = 0; column < 3; column++) {
    let best = column;
    for (let row = column + 1; row < 3; row++)
      if (Math.abs(system[row]![column]!) > Math.abs(system[best]![column]!)) best = row;
    const pivot = system[best]!;
    if (!(Math.abs(pivot[column]!) >= SMALLEST_PIVOT)) return null;
    system[best] = system[column]!;
    system[column] = pivot;
    for (const row of system) {
      const factor = row[column]! / pivot[column]!;
      if (row !== pivot) for (let i = column; i < 4; i++) row[i]! -= factor * pivot[i]!;
    }
  }
  return system.map((row, i) => row[3]! / row[i]!);
}

export class Level {
  readonly #size: Size;
  readonly #slices: Record<'reference' | 'values' | 'gx' | 'gy', Float32Array>[];
  #cut = 0;

  /** The coarse level has half the size and uses every pixel; the fine one uses every second in both directions. */
  constructor(
    readonly full: Size,
    slices: number,
    readonly coarse: boolean,
  ) {
    this.#size = coarse ? halfSize(full) : full;
    const made = () => new Float32Array(this.#size.cols * this.#size.rows);
    this.#slices = Array.from({ length: slices }, () => ({
      reference: made(),
      values: made(),
      gx: made(),
      gy: made(),
    }));
  }

  #take(picture: Float32Array, target: Float32Array): void {
    if (this.coarse) halve(picture, this.full, target);
    else target.set(picture);
  }

  /** The slices come in their order, from the first. */
  setReference(slice: number, picture: Float32Array): void {
    const { reference } = this.#slices[slice]!;
    this.#take(picture, reference);
    let largest = 0;
    for (const value of reference) if (value > largest) largest = value;
    this.#cut = Math.max(slice ? this.#cut : 0, largest * MASK_SHARE);
  }

  setPhase(slice: number, picture: Float32Array): void {
    const { values, gx, gy } = this.#slices[slice]!;
    this.#take(picture, values);
    gradients(values, this.#size, gx, gy);
  }

  /** Takes and gives a move in pixels of the full size. */
  async refine(from: RigidMove, breathe: () => unknown): Promise<RigidMove> {
    const factor = this.coarse ? 0.5 : 1;
    const move = { tx: from.tx * factor, ty: from.ty * factor, th: from.th };
    let fit = { scale: 1, variance: 0 };
    for (let i = 0; i < MOST_ITERATIONS; i++) {
      await breathe();
      const { system, ...next } = this.#linearise(move, fit.scale, fit.variance);
      const step = solve(system);
      if (!step) break;
      const [tx = 0, ty = 0, th = 0] = step;
      Object.assign(move, { tx: move.tx + tx, ty: move.ty + ty, th: move.th + th });
      fit = next;
      if (Math.abs(tx) < SMALLEST_SHIFT && Math.abs(ty) < SMALLEST_SHIFT && Math.abs(th) < SMALLEST_TURN) break;
    }
    return { tx: move.tx / factor, ty: move.ty / factor, th: move.th };
  }

  /**
   * The normal equations at a move. The bolus darkens the whole brain, which `scale` takes up, and some pixels far
   * more, which count less the further their residual exceeds `variance`.
   */
  #linearise({ tx, ty, th }: RigidMove, scale: number, variance: number) {
    const { cols, rows } = this.#size;
    const [cx, cy, cos, sin] = [(cols - 1) / 2, (rows - 1) / 2, Math.cos(th), Math.sin(th)];
    const stride = this.coarse ? 1 : 2;
    const cut = this.#cut;
    let [xx, xy, xt, yy, yt, tt, xr, yr, tr] = [0, 0, 0, 0, 0, 0, 0, 0, 0];
    let [products, squares, residuals, count] = [0, 0, 0, 0];
    for (const { reference, values, gx, gy } of this.#slices)
      for (let y = 1; y < rows - 1; y += stride)
        for (let x = 1; x < cols - 1; x += stride) {
          const wanted = reference[y * cols + x]!;
          if (!(wanted > cut)) continue;
          const u = cos * (x - cx) - sin * (y - cy);
          const v = sin * (x - cx) + cos * (y - cy);
          const value = bilinear(values, cols, rows, cx + u + tx, cy + v + ty);
          const jx = scale * bilinear(gx, cols, rows, cx + u + tx, cy + v + ty);
          const jy = scale * bilinear(gy, cols, rows, cx + u + tx, cy + v + ty);
          if (Number.isNaN(value + jx + jy)) continue;
          const jt = jy * u - jx * v;
          const r = wanted - scale * value;
          const weight = variance ? 1 / (1 + (r * r) / (4 * variance)) : 1;
          xx += weight * jx * jx;
          xy += weight * jx * jy;
          xt += weight * jx * jt;
          yy += weight * jy * jy;
          yt += weight * jy * jt;
          tt += weight * jt * jt;
          xr += weight * jx * r;
          yr += weight * jy * r;
          tr += weight * jt * r;
          products += weight * wanted * value;
          squares += weight * value * value;
          residuals += r * r;
          count++;
        }
    const system = [
      [xx, xy, xt, xr],
      [xy, yy, yt, yr],
      [xt, yt, tt, tr],
    ];
    return { system, scale: squares ? products / squares : scale, variance: residuals / count };
  }
}
