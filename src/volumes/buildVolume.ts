/** Puts the pixels of a series into one buffer of voxels. */

import type { ImageRecord } from '../base/records/images.ts';
import type { SeriesRecord } from '../base/records/series.ts';
import type { SliceShift, Volume } from '../base/records/volumes.ts';
import { timeSlicer, yieldToPage } from '../base/yielding.ts';
import { scannerMeasuredAdc } from '../dicom/header/adc.ts';
import { sampleMeasured } from './sampleMeasured.ts';
import { volumeGeometry } from './volumeGeometry.ts';

/** A volume whose slices are being copied. */
interface Begun {
  volume: Volume;
  copied: number;
}

const unfinished = new WeakMap<SeriesRecord, Begun>();

/**
 * Every slice must have its pixels. Null when the series makes no volume. Finishes at once what `buildVolumeAsync` has
 * begun.
 */
export function buildVolume(series: SeriesRecord): Volume | null {
  const begun = begin(series);
  while (begun && copyNext(series, begun));
  return begun?.volume ?? null;
}

/** The same with pauses for the page: copying thousands of slices takes seconds. */
export async function buildVolumeAsync(series: SeriesRecord): Promise<Volume | null> {
  const begun = begin(series);
  if (begun?.volume.filling) await yieldToPage();
  const pause = timeSlicer();
  while (begun && copyNext(series, begun)) await pause();
  return begun?.volume ?? null;
}

/** The volume that is being built, when thin standard planes can already be cut from it. */
export function volumeForPlanes(series: SeriesRecord): Volume | undefined {
  const volume = unfinished.get(series)?.volume;
  return volume?.lean || volume?.measured ? undefined : volume;
}

function begin(series: SeriesRecord): Begun | null {
  const geometry = volumeGeometry(series);
  if (!geometry) return null;
  const { slices, rows, cols } = geometry;
  if (series.volume) return { volume: series.volume, copied: slices.length };
  const before = unfinished.get(series);
  if (before) return before;
  const missing = slices.find(({ pixels }) => !pixels);
  if (missing) throw new Error('A slice has no pixels');
  const measured = slices.some((image) => image.validMask || image.isAdc || image.isEadc || image.skipZero);
  const whole = !measured && slices.every(({ pixels }) => pixels instanceof Int16Array);
  const size = rows * cols * slices.length;
  const min = slices.reduce((least, image) => Math.min(least, image.min), Number.POSITIVE_INFINITY);
  const max = slices.reduce((most, image) => Math.max(most, image.max), Number.NEGATIVE_INFINITY);
  const data = whole ? new Int16Array(size) : new Float32Array(size);
  const begun = { volume: { ...geometry, data, min, max, measured, filling: true }, copied: 0 };
  unfinished.set(series, begun);
  return begun;
}

/** Copies one slice. False when none is left, and the volume is the series'. */
function copyNext(series: SeriesRecord, begun: Begun): boolean {
  const { volume, copied: k } = begun;
  if (!volume.filling) return false;
  const { slices, rows, cols, lean, measured, data, min } = volume;
  try {
    const values = measured ? measuredPixels(slices[k]!) : slices[k]!.pixels!;
    const plane = data.subarray(k * rows * cols, (k + 1) * rows * cols);
    if (lean) layShifted(plane.fill(measured ? Number.NaN : min), values, cols, rows, lean, k, measured);
    else plane.set(values);
  } catch (error) {
    unfinished.delete(series);
    throw error;
  }
  begun.copied++;
  if (begun.copied < slices.length) return true;
  volume.filling = false;
  unfinished.delete(series);
  series.volume = volume;
  return false;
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
