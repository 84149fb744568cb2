/** From the images of one phase to what the heart model takes, and from its answers to labels. */
import { clamp } from '../../../../base/numbers.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import { type Point, spacingOf } from '../../shared/view.ts';
import { allSlices, CELLS, G, type LabelVolume, LBL, putSlice, talliesOf } from './labels.ts';

/** Slices that the model sees at once. */
const Z = 16;
const OVERLAP = 4;
export const MODEL_SHAPE = [1, 1, G, G, Z];

/** Names the normalisation by quantiles. Labels under any other name were made from minimum to maximum. */
export const PREPROCESSING = 'cinema-percentile-095-995-v1';
export const LEGACY_PREPROCESSING = 'legacy-minmax';

/** The signal of a pixel value is (value − low) · gain, within 0 to 1. */
export type Range = [low: number, gain: number];

/** Writes an image, as the grid at `crop` sees it, into slice `z` of a volume. */
export function resample(image: ImageRecord, crop: Point, volume: Float32Array, z: number): void {
  const { pixels, cols, rows } = image;
  if (!pixels) return;
  const [across, down] = spacingOf(image);
  const depth = volume.length / CELLS;
  for (let x = 0; x < G; x++) {
    const column = (crop[0] + x + 0.5) / across - 0.5;
    const left = Math.floor(column);
    if (left < 0 || left + 1 >= cols) continue;
    for (let y = 0; y < G; y++) {
      const row = (crop[1] + y + 0.5) / down - 0.5;
      const top = Math.floor(row);
      if (top < 0 || top + 1 >= rows) continue;
      const at = top * cols + left;
      const upper = pixels[at]! + (pixels[at + 1]! - pixels[at]!) * (column - left);
      const lower = pixels[at + cols]! + (pixels[at + cols + 1]! - pixels[at + cols]!) * (column - left);
      volume[(x * G + y) * depth + z] = upper + (lower - upper) * (row - top);
    }
  }
}

function quantile(sorted: Float32Array, share: number): number {
  const place = (sorted.length - 1) * share;
  const below = sorted[Math.floor(place)]!;
  return below + (sorted[Math.ceil(place)]! - below) * (place % 1);
}

export function applyRange(values: Float32Array, [low, gain]: Range): void {
  for (let i = 0; i < values.length; i++) values[i] = clamp((values[i]! - low) * gain, 0, 1);
}

/** Scales the values in place. */
export function normalize(values: Float32Array, preprocessing = PREPROCESSING): Range {
  if (!values.length) throw new Error('Пустое изображение для модели сердца');
  const sorted = values.toSorted();
  if (!Number.isFinite(sorted[0]) || !Number.isFinite(sorted.at(-1)))
    throw new Error('В изображении сердца есть некорректные значения');
  const low = quantile(sorted, preprocessing === PREPROCESSING ? 0.0095 : 0);
  const high = quantile(sorted, preprocessing === PREPROCESSING ? 0.995 : 1);
  const range: Range = [low, high > low ? 1 / (high - low) : 0];
  applyRange(values, range);
  return range;
}

/** The first slices of the windows that cover a stack. */
function windowStarts(depth: number): number[] {
  const starts: number[] = [];
  for (let start = 0; start + Z < depth; start += Z - OVERLAP) starts.push(start);
  return [...starts, Math.max(0, depth - Z)];
}

/** Segments a phase window by window. A slice takes the labels of the window where it lies farthest from an edge. */
export async function segmentVolume(
  volume: Float32Array,
  segment: (window: Float32Array) => Promise<Uint8Array>,
): Promise<LabelVolume> {
  const depth = volume.length / CELLS;
  const labels = new Uint8Array(volume.length);
  const bestMargin = new Array<number>(depth).fill(-1);
  for (const start of windowStarts(depth)) {
    const count = Math.min(Z, depth - start);
    const window = new Float32Array(CELLS * Z);
    for (let cell = 0; cell < CELLS; cell++)
      for (let k = 0; k < count; k++) window[cell * Z + k] = volume[cell * depth + start + k]!;
    const answer = await segment(window);
    for (let k = 0; k < count; k++) {
      const margin = Math.min(k, count - 1 - k);
      if (margin <= bestMargin[start + k]!) continue;
      bestMargin[start + k] = margin;
      for (let cell = 0; cell < CELLS; cell++) labels[cell * depth + start + k] = answer[cell * Z + k]!;
    }
  }
  dropCrumbs(labels);
  return labels;
}

/** A crumb of myocardium above the valves is no wall. */
function dropCrumbs(labels: LabelVolume): void {
  allSlices(labels).forEach((slice, z) => {
    const { lv, myo } = talliesOf(slice);
    if (lv.count || !myo.count || myo.count >= 60) return;
    const cleaned = slice.map((label) => (label === LBL.myo ? 0 : label));
    putSlice(labels, z, cleaned);
  });
}
