/** What the differences say as a whole: their noise, a window for them, and whether anything enhances. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Pixels } from './arithmetic.ts';

/** Of the bright end: below it lies air. */
const BODY_LEVEL = 0.12;
/** From the median absolute deviation to the σ of a normal distribution. */
const MAD_TO_SIGMA = 1.4826;
const WINDOW_SAMPLES = 400_000;
const NOISE_SLICES = 9;
const BRIGHT_END = 0.995;

/** One slice before and after contrast, with their difference. */
export interface SubtractedSlice extends Pick<ImageRecord, 'rows' | 'cols' | 'rowSpacing' | 'colSpacing'> {
  mask: Pixels;
  contrast: Pixels;
  difference: Pixels;
  /** `bodyThreshold` of the mask. */
  body: number;
}

export interface SubtractionWindow {
  /** From 0, which is black. */
  ww: number;
  wc: number;
  sigma: number;
  /** Half the width of a window that shows negative values too. */
  sym: number;
}

/** Without interpolation; 0 of nothing. Padding (NaN) doesn't count. */
export function percentile(values: readonly number[], q: number): number {
  const sorted = new Float32Array(values.filter((value) => !Number.isNaN(value))).sort();
  return sorted[Math.floor(q * (sorted.length - 1))] ?? 0;
}

export function bodyThreshold(pixels: ArrayLike<number>): number {
  const sample: number[] = [];
  for (let i = 0; i < pixels.length; i += 3) sample.push(pixels[i]!);
  return BODY_LEVEL * percentile(sample, 0.99);
}

function backgroundSample({ mask, contrast, difference, body }: SubtractedSlice): number[] {
  const sample: number[] = [];
  for (let i = 0; i < mask.length; i += 2)
    if (mask[i]! < body / 2 && contrast[i]! < body / 2 && difference[i] !== 0) sample.push(difference[i]!);
  return sample;
}

function flatTissueSample({ mask, difference, body, rows, cols }: SubtractedSlice): number[] {
  const sample: number[] = [];
  for (let row = 2; row < rows - 2; row += 2)
    for (let col = 2; col < cols - 2; col += 2) {
      const i = row * cols + col;
      const slope = Math.abs(mask[i + 1]! - mask[i - 1]!) + Math.abs(mask[i + cols]! - mask[i - cols]!);
      if (mask[i]! > body && slope < 0.1 * body) sample.push(difference[i]!);
    }
  return sample;
}

/** The σ of the difference; 0 when there is too little to tell. */
export function noiseOf(slice: SubtractedSlice): number {
  const background = backgroundSample(slice);
  // Some scanners write zeros outside the body.
  const sample = background.length >= 200 ? background : flatTissueSample(slice);
  if (sample.length < 50) return 0;
  const median = percentile(sample, 0.5);
  const deviations = sample.map((value) => Math.abs(value - median));
  return MAD_TO_SIGMA * percentile(deviations, 0.5);
}

/** One window for all slices: the bright end of what enhanced is white, unless that is mere noise. */
export function windowOf(slices: readonly SubtractedSlice[]): SubtractionWindow {
  const total = slices.reduce((sum, { difference }) => sum + difference.length, 0);
  const step = Math.max(3, Math.ceil(total / WINDOW_SAMPLES));
  const noiseStep = Math.max(1, Math.floor(slices.length / NOISE_SLICES));
  const sigma = Math.max(0, ...slices.filter((_, k) => k % noiseStep === 0).map(noiseOf));
  const magnitudes: number[] = [];
  const positive: number[] = [];
  for (const { mask, contrast, difference, body } of slices)
    for (let i = 0; i < difference.length; i += step) {
      if (contrast[i]! > body || mask[i]! > body) magnitudes.push(Math.abs(difference[i]!));
      if (contrast[i]! > body && difference[i]! > 0) positive.push(difference[i]!);
    }
  const ww = Math.max(1, Math.round(Math.max(percentile(positive, BRIGHT_END), 10 * sigma)));
  return { ww, wc: ww / 2, sigma, sym: Math.max(1, Math.round(percentile(magnitudes, BRIGHT_END))) };
}

/** A pixel that became brighter by this share has enhanced. */
const ENHANCED = 0.15;

/** Noise and movement make as many pixels darker as brighter. */
function enhances({ mask, contrast, body }: SubtractedSlice): boolean {
  let [count, brighter] = [0, 0];
  for (let i = 0; i < mask.length; i += 3) {
    if (!(mask[i]! > body)) continue;
    const gain = (contrast[i]! - mask[i]!) / mask[i]!;
    count++;
    if (Math.abs(gain) >= ENHANCED) brighter += Math.sign(gain);
  }
  return brighter > (1 - BRIGHT_END) * count;
}

/** The bright end did not rise and almost nothing enhanced: the mask may have been taken after contrast. */
export function earlyContrast(slices: readonly SubtractedSlice[]): boolean {
  const middle = slices[Math.floor(slices.length / 2)];
  // What enhances may lie on a few slices only.
  return !!middle && isFlat(middle) && !slices.some(enhances);
}

function isFlat({ mask, contrast, body }: SubtractedSlice): boolean {
  const inBody: number[] = [];
  for (let i = 0; i < mask.length; i += 3) if (mask[i]! > body) inBody.push(i);
  if (inBody.length < 200) return false;
  const brightEnd = (valueAt: (i: number) => number) => percentile(inBody.map(valueAt), BRIGHT_END);
  const stayed = brightEnd((i) => mask[i]!) >= 0.9 * brightEnd((i) => contrast[i]!);
  return stayed && brightEnd((i) => (contrast[i]! - mask[i]!) / mask[i]!) < ENHANCED;
}
