/** Which pixels are brain, and the mean signal of these in each phase. */
import { timeSlicer } from '../../../base/yielding.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import type { DscSliceTable } from './sliceTable.ts';

export type Pixels = Int16Array | Float32Array;

/** Gives a slice's pixels of every phase, or of some. Blurred ones are good only until the next call. */
export interface PixelTable {
  slices: number;
  cols: number;
  rows: number;
  row(slice: number, from?: number, to?: number): Pixels[];
}

interface BrainMask {
  /** For each slice; 1 is brain. */
  mask: Uint8Array[];
  /** For each slice the signal before the bolus. */
  s0s: Float32Array[];
}

/** The first phase is brighter than the steady state, so the mask goes by the next three. */
const MASK_PHASES = [1, 4] as const;

/** Means along `lines` lines of `length` values. At the edges the window is cut short. */
function blurLines(source: Pixels, target: Float32Array, r: number, [lines, length, lineStep, step]: number[]): void {
  for (let line = 0; line < lines!; line++)
    for (let i = 0, first = line * lineStep!; i < length!; i++) {
      const from = Math.max(0, i - r);
      const to = Math.min(length! - 1, i + r);
      let sum = 0;
      for (let j = from; j <= to; j++) sum += source[first + j * step!]!;
      target[first + i * step!] = sum / (to - from + 1);
    }
}

/** A box of 2r + 1 pixels. */
export function blur(
  pixels: Pixels,
  cols: number,
  rows: number,
  r: number,
  target: Float32Array = new Float32Array(pixels.length),
  spare: Float32Array = new Float32Array(pixels.length),
): Float32Array {
  blurLines(pixels, spare, r, [rows, cols, cols, 1]);
  blurLines(spare, target, r, [cols, rows, 1, cols]);
  return target;
}

/** The images must be pinned. Only one slice is held blurred: the whole series would take twice its memory again. */
export function pixelTable(table: DscSliceTable, radius = 0): PixelTable {
  if (!table[0]) throw new Error('Нет срезов, снятых во всех фазах');
  const { cols, rows } = table[0][0]!;
  const own = table.map((row) =>
    row.map((image) => {
      if (!image.pixels) throw new Error('Не удалось прочитать снимки');
      if (image.cols !== cols || image.rows !== rows) throw new Error('Снимки серии разного размера');
      return image.pixels;
    }),
  );
  const made = () => new Float32Array(radius ? cols * rows : 0);
  const blurred = own[0]!.map(made);
  const spare = made();
  return {
    slices: own.length,
    cols,
    rows,
    row(slice, from, to) {
      const phases = own[slice]!.slice(from, to);
      return radius ? phases.map((pixels, i) => blur(pixels, cols, rows, radius, blurred[i], spare)) : phases;
    },
  };
}

/** `threshold` is in percent of the bright end of all slices. */
async function brainMask(pixels: PixelTable, threshold: number): Promise<BrainMask> {
  const size = pixels.cols * pixels.rows;
  const pool = new Float32Array(pixels.slices * size);
  const s0s = Array.from({ length: pixels.slices }, (_, k) => pool.subarray(k * size, (k + 1) * size));
  const breathe = timeSlicer();
  for (const [k, s0] of s0s.entries()) {
    const [a, b, c] = pixels.row(k, ...MASK_PHASES) as [Pixels, Pixels, Pixels];
    for (let i = 0; i < size; i++) s0[i] = (a[i]! + b[i]! + c[i]!) / 3;
    await breathe();
  }
  const cut = (percentiles(pool, [0.99])[0]! * threshold) / 100;
  const mask = s0s.map((s0) => {
    const inside = new Uint8Array(size);
    for (let i = 0; i < size; i++) if (s0[i]! > cut) inside[i] = 1;
    return inside;
  });
  return { mask, s0s };
}

/** The indices of a slice's brain pixels, row by row. */
export function maskedPixels(mask: Uint8Array): number[] {
  const indices: number[] = [];
  for (let i = 0; i < mask.length; i++) if (mask[i]) indices.push(i);
  return indices;
}

/** With the number of pixels that have a value. */
function sumAt(values: Pixels, pixels: readonly number[]): [sum: number, count: number] {
  let sum = 0;
  let count = 0;
  for (let n = 0; n < pixels.length; n++) {
    const value = values[pixels[n]!]!;
    if (Number.isNaN(value)) continue;
    sum += value;
    count++;
  }
  return [sum, count];
}

async function meanCurve(pixels: PixelTable, mask: readonly Uint8Array[]): Promise<number[]> {
  const sums: number[] = [];
  const counts: number[] = [];
  const breathe = timeSlicer();
  for (let k = 0; k < pixels.slices; k++) {
    const inside = maskedPixels(mask[k]!);
    for (const [phase, values] of pixels.row(k).entries()) {
      const [sum, count] = sumAt(values, inside);
      sums[phase] = (sums[phase] ?? 0) + sum;
      counts[phase] = (counts[phase] ?? 0) + count;
    }
    await breathe();
  }
  return sums.map((sum, phase) => sum / Math.max(1, counts[phase]!));
}

export interface Brain extends BrainMask {
  /** The mean signal of each phase, as it was measured. */
  curve: number[];
}

export async function findBrain(pixels: PixelTable, threshold: number): Promise<Brain> {
  const found = await brainMask(pixels, threshold);
  return { ...found, curve: await meanCurve(pixels, found.mask) };
}
