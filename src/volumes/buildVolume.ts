/** Puts the pixels of a series into one buffer of voxels. */

import type { ImageRecord } from '../base/records/images.ts';
import type { SeriesRecord } from '../base/records/series.ts';
import type { SliceShift, Volume } from '../base/records/volumes.ts';
import { timeSlicer } from '../base/yielding.ts';
import { scannerMeasuredAdc } from '../dicom/header/adc.ts';
import { sampleMeasured } from './sampleMeasured.ts';
import { volumeGeometry } from './volumeGeometry.ts';

/** Every slice must have its pixels. Null when the series makes no volume. */
export function buildVolume(series: SeriesRecord): Volume | null {
  const steps = volumeSteps(series);
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
  }
}

/** The same with pauses for the page: copying thousands of slices takes seconds. */
export async function buildVolumeAsync(series: SeriesRecord): Promise<Volume | null> {
  const steps = volumeSteps(series);
  const pause = timeSlicer();
  for (;;) {
    const { done, value } = steps.next();
    if (done) return value;
    await pause();
  }
}

/** Stops after each slice. */
function* volumeSteps(series: SeriesRecord): Generator<void, Volume | null> {
  const geometry = volumeGeometry(series);
  if (!geometry) return null;
  if (series.volume) return series.volume;
  const { slices, rows, cols, lean } = geometry;
  const missing = slices.find(({ pixels }) => !pixels);
  if (missing) throw new Error('A slice has no pixels');
  const measured = slices.some((image) => image.validMask || image.isAdc || image.isEadc || image.skipZero);
  const whole = !measured && slices.every(({ pixels }) => pixels instanceof Int16Array);
  const size = rows * cols * slices.length;
  const min = slices.reduce((least, image) => Math.min(least, image.min), Number.POSITIVE_INFINITY);
  const max = slices.reduce((most, image) => Math.max(most, image.max), Number.NEGATIVE_INFINITY);
  const data = whole ? new Int16Array(size) : new Float32Array(size);

  for (const [k, image] of slices.entries()) {
    const values = measured ? measuredPixels(image) : image.pixels!;
    const plane = data.subarray(k * rows * cols, (k + 1) * rows * cols);
    if (lean) layShifted(plane.fill(measured ? Number.NaN : min), values, cols, rows, lean, k, measured);
    else plane.set(values);
    yield;
  }
  // Somebody else may have built it during a pause.
  if (series.volume) return series.volume;
  series.volume = { ...geometry, data, min, max, measured };
  return series.volume;
}

/** A copy with NaN where nothing was measured. */
function measuredPixels({ pixels, validMask, skipZero, isAdc, adcCalculated }: ImageRecord): Float32Array {
  const values = new Float32Array(pixels!);
  const scannersAdc = isAdc && !adcCalculated;
  for (let i = 0; i < values.length; i++) {
    const value = values[i]!;
    const none =
      (validMask && !validMask[i]) || (skipZero && value === 0) || (scannersAdc && !scannerMeasuredAdc(value));
    if (none) values[i] = Number.NaN;
  }
  return values;
}

/** One slice of a tilted stack. Its edge values go on by one pixel, into which the shift spreads them. */
function layShifted(
  plane: Volume['data'],
  values: Int16Array | Float32Array,
  cols: number,
  rows: number,
  lean: SliceShift,
  k: number,
  measured: boolean,
): void {
  const left = lean.u0 + k * lean.du;
  const top = lean.v0 + k * lean.dv;
  const [iu, iv] = [Math.floor(left), Math.floor(top)];
  const [fu, fv] = [left - iu, top - iv];
  const { cols: w, rows: h } = lean;
  const whole = plane instanceof Int16Array;
  const edge = (at: number, size: number) => Math.min(size - 1, Math.max(0, at));
  for (let y = 0; y <= h; y++) {
    if (y + iv < 0 || y + iv >= rows) continue;
    const above = edge(y - 1, h) * w;
    const below = edge(y, h) * w;
    for (let x = 0; x <= w; x++) {
      if (x + iu < 0 || x + iu >= cols) continue;
      const before = edge(x - 1, w);
      const after = edge(x, w);
      const value = measured
        ? sampleMeasured(values as Float32Array, w, h, 1, edge(x - fu, w), edge(y - fv, h), 0)
        : fv * (fu * values[above + before]! + (1 - fu) * values[above + after]!) +
          (1 - fv) * (fu * values[below + before]! + (1 - fu) * values[below + after]!);
      plane[(y + iv) * cols + x + iu] = whole ? Math.floor(value + 0.5) : value;
    }
  }
}
