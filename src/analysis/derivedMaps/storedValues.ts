/** From a map's values to the 16-bit slices of its files. */
import { clamp } from '../../base/numbers.ts';
import { type DerivedSliceRecord, derivedSlice } from '../../base/records/derived.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

/** Map value = slope × stored value. A pixel without a value is stored as `padding`. */
export function storedValues(values: ArrayLike<number>, slope = 1, padding = 0): Int16Array {
  const stored = new Int16Array(values.length);
  const scale = 1 / slope;
  for (let i = 0; i < stored.length; i++) {
    const value = values[i]!;
    stored[i] = Number.isNaN(value) ? padding : clamp(Math.round(value * scale), -32768, 32767);
  }
  return stored;
}

/** The images that know their source file. Those of a multi-frame file name their frame, whose position they take. */
export function mapSlices(map: SeriesRecord, slope = 1, padding = 0): DerivedSliceRecord[] {
  return map.images.flatMap((image) =>
    image.srcFile && image.pixels
      ? derivedSlice({ ...image, filePath: image.srcFile }, storedValues(image.pixels, slope, padding))
      : [],
  );
}
