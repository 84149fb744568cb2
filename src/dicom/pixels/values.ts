/** Grey frames: from stored samples to measured values. */
import type { DataSet } from 'dicom-parser';
import type { DecodableImage } from '../../base/records/images.ts';
import { binary } from '../file/fields.ts';
import type { PixelFormat } from './frames.ts';

/** CT pixels outside the scan field, whatever the scanner wrote there. */
export const OUTSIDE_HU = -2048;
/** Fillers lie below this; the noise of real air doesn't. */
export const OUTSIDE_BELOW = -1500;

type Samples = Uint8Array | Uint16Array | Uint32Array | Float32Array | Float64Array;
type Values = Pick<DecodableImage, 'min' | 'max'> & { pixels: Int16Array | Float32Array };

/** How the stored values of one image become its measured ones. Comparing with NaN is never true: no such limit. */
interface Transform {
  slope: number;
  intercept: number;
  /** A stored CT value that means "outside the scan field", and the highest measured one. */
  outside: number;
  outsideBelow: number;
  /** Stored values without a measurement. */
  gapFrom: number;
  gapTo: number;
  /** Stored values that mean something at all. */
  first: number;
  last: number;
}

/**
 * Shifts that bring the stored bits of a sample to the top of 32 bits and back down, which drops foreign bits and
 * spreads the sign.
 */
interface Unpacking {
  up: number;
  down: number;
}

export function measuredValues(frame: Uint8Array, ds: DataSet, image: DecodableImage, format: PixelFormat): Values {
  const samples = samplesOf(frame, image.rows * image.cols, format);
  const transform = transformOf(ds, image, format);
  const unpack = unpacking(ds, format);
  const { slope, intercept, gapFrom, first } = transform;
  const exact = !format.float && Number.isInteger(slope) && Number.isInteger(intercept);
  const mayHaveGaps = !Number.isNaN(gapFrom) || Number.isFinite(first);
  const areWords = samples instanceof Uint8Array || samples instanceof Uint16Array;
  return (
    (areWords && exact && !mayHaveGaps && shortValues(samples, transform, unpack, format.signed)) ||
    floatValues(samples, transform, unpack, format)
  );
}

/** The samples where they lie, unless the processor can't read them there. */
function samplesOf(frame: Uint8Array, count: number, { bits, float, bigEndian }: PixelFormat): Samples {
  const size = bits / 8;
  let bytes = frame.subarray(0, count * size);
  if (size > 1 && (bigEndian || bytes.byteOffset % size)) bytes = Uint8Array.from(bytes);
  if (size > 1 && bigEndian) for (let at = 0; at < bytes.length; at += size) bytes.subarray(at, at + size).reverse();
  const { buffer, byteOffset } = bytes;
  if (float)
    return size === 4 ? new Float32Array(buffer, byteOffset, count) : new Float64Array(buffer, byteOffset, count);
  if (size === 1) return bytes;
  return size === 2 ? new Uint16Array(buffer, byteOffset, count) : new Uint32Array(buffer, byteOffset, count);
}

function unpacking(ds: DataSet, { bits }: PixelFormat): Unpacking {
  const stored = binary(ds, 'x00280101', 'US') || bits;
  if (bits > 16 || stored >= bits) return { up: 32 - bits, down: 32 - bits };
  const highBit = binary(ds, 'x00280102', 'US') ?? stored - 1;
  const lowBit = Math.max(0, highBit + 1 - stored);
  return { up: 32 - lowBit - stored, down: 32 - stored };
}

function transformOf(ds: DataSet, image: DecodableImage, format: PixelFormat): Transform {
  const { quantMap, slope, intercept, padding, paddingLimit } = image;
  const ct = image.modality === 'CT';
  const hasGaps =
    quantMap || image.isAdc || image.isEadc || (image.subtractionDerivation !== undefined && padding !== undefined);
  const [from, to] = format.float ? floatPadding(ds, format) : [padding, paddingLimit];
  const ends = from === undefined || !hasGaps ? [Number.NaN] : [from, to ?? from];
  return {
    slope: quantMap?.slope ?? slope,
    intercept: quantMap?.intercept ?? intercept,
    outside: ct ? (padding ?? Number.NaN) : Number.NaN,
    outsideBelow: ct ? OUTSIDE_BELOW : Number.NaN,
    gapFrom: Math.min(...ends),
    gapTo: Math.max(...ends),
    first: quantMap?.first ?? Number.NEGATIVE_INFINITY,
    last: quantMap?.last ?? Number.POSITIVE_INFINITY,
  };
}

function floatPadding(ds: DataSet, { bits }: PixelFormat): (number | undefined)[] {
  return bits === 32
    ? [binary(ds, 'x00280122', 'FL'), binary(ds, 'x00280124', 'FL')]
    : [binary(ds, 'x00280123', 'FD'), binary(ds, 'x00280125', 'FD')];
}

const WORDS = 65536;

/**
 * Whole numbers without gaps, the usual case. Nothing when one of them doesn't fit. An image has far fewer different
 * words than pixels, so each is worked out once.
 */
function shortValues(
  samples: Uint8Array | Uint16Array,
  { slope, intercept, outside, outsideBelow }: Transform,
  { up, down }: Unpacking,
  signed: boolean,
): Values | undefined {
  const occurs = new Uint8Array(WORDS);
  for (let i = 0; i < samples.length; i++) occurs[samples[i]!] = 1;
  const values = new Int16Array(WORDS);
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let sample = 0; sample < WORDS; sample++) {
    if (!occurs[sample]) continue;
    const word = sample << up;
    const stored = signed ? word >> down : word >>> down;
    const value = stored * slope + intercept;
    if (stored === outside || value <= outsideBelow) {
      values[sample] = OUTSIDE_HU;
    } else {
      values[sample] = value;
      if (value < min) min = value;
      if (value > max) max = value;
    }
  }
  if (min < -32768 || max > 32767) return undefined;
  const pixels = new Int16Array(samples.length);
  for (let i = 0; i < samples.length; i++) pixels[i] = values[samples[i]!]!;
  return { pixels, ...range(min, max, outsideBelow) };
}

function floatValues(
  samples: Samples,
  { slope, intercept, outside, outsideBelow, gapFrom, gapTo, first, last }: Transform,
  { up, down }: Unpacking,
  { float, signed }: PixelFormat,
): Values {
  const pixels = new Float32Array(samples.length);
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < samples.length; i++) {
    const sample = samples[i]!;
    const stored = float ? sample : signed ? (sample << up) >> down : (sample << up) >>> down;
    const value = stored * slope + intercept;
    const measured = stored >= first && stored <= last && !(stored >= gapFrom && stored <= gapTo);
    if (stored === outside || value <= outsideBelow) {
      pixels[i] = OUTSIDE_HU;
    } else if (!measured || !Number.isFinite(value)) {
      pixels[i] = Number.NaN;
    } else {
      pixels[i] = value;
      if (value < min) min = value;
      if (value > max) max = value;
    }
  }
  return { pixels, ...range(min, max, outsideBelow) };
}

/** An image may hold no measured value at all. */
function range(min: number, max: number, outsideBelow: number): Pick<Values, 'min' | 'max'> {
  if (min <= max) return { min, max };
  const none = Number.isNaN(outsideBelow) ? 0 : OUTSIDE_HU;
  return { min: none, max: none };
}
