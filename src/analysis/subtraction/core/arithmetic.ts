/** Contrast minus mask, pixel by pixel, and the 16-bit form in which it is saved. Nothing is shifted or resampled. */
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';

/** The stored value of padding. Differences stay within ±MOST_STORED, so none is taken for it. */
export const PAD = -32768;
const MOST_STORED = 32767;
/** Fractional results are stored with at most 14 binary places. */
const FINEST_SHIFT = -14;
const BAD_PIXELS = 'Некорректные пиксельные данные';

export type Pixels = Int16Array | Float32Array;

export interface SliceDifference {
  /** Integers where all differences are whole and fit. */
  pixels: Pixels;
  min: number;
  max: number;
  /** 0 at the padding of either image; absent when neither declares any. */
  validMask?: Uint8Array;
}

type Source = Pick<ImageRecord, 'pixels' | 'rows' | 'cols' | 'padding' | 'paddingLimit' | 'slope' | 'intercept'>;

/** The decoder hands padding over as NaN; a value within the declared range is padding as well. */
function paddingTest({ padding, paddingLimit, slope = 1, intercept = 0 }: Source) {
  if (padding === undefined || !Number.isFinite(padding)) return undefined;
  const ends = [padding, paddingLimit ?? padding].map((stored) => Math.fround(stored * slope + intercept));
  const [low, high] = [Math.min(...ends), Math.max(...ends)];
  return (value: number) => Number.isNaN(value) || (value >= low && value <= high);
}

export function subtractPair(contrast: Source, mask: Source): SliceDifference {
  const [after, before] = [contrast.pixels, mask.pixels];
  if (!after || !before) throw new Error('ошибка чтения');
  const count = contrast.rows * contrast.cols;
  if (after.length !== count || before.length !== count) throw new Error('Неполные пиксельные данные');
  const [padsAfter, padsBefore] = [paddingTest(contrast), paddingTest(mask)];
  const validMask = padsAfter || padsBefore ? new Uint8Array(count) : undefined;
  const pixels = new Float32Array(count);
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  let whole = true;
  for (let i = 0; i < count; i++) {
    if (!(padsAfter?.(after[i]!) || padsBefore?.(before[i]!))) {
      pixels[i] = after[i]! - before[i]!;
      if (validMask) validMask[i] = 1;
    }
    const difference = pixels[i]!;
    if (!Number.isFinite(difference)) throw new Error(BAD_PIXELS);
    if (difference < min) min = difference;
    if (difference > max) max = difference;
    whole &&= Number.isInteger(difference);
  }
  const fits = whole && min >= PAD && max <= MOST_STORED;
  return { pixels: fits ? new Int16Array(pixels) : pixels, min, max, validMask };
}

/** The k of the scale 2^k at which differences up to `maxAbs` fit 16 bits. Whole numbers are never scaled up. */
export function storeShift(maxAbs: number, fractional = false): number {
  if (!Number.isFinite(maxAbs) || maxAbs < 0) throw new Error(BAD_PIXELS);
  return maxAbs ? Math.max(fractional ? FINEST_SHIFT : 0, Math.ceil(Math.log2(maxAbs / MOST_STORED))) : 0;
}

export function toStored(pixels: ArrayLike<number>, k: number, validMask?: Uint8Array): Int16Array {
  const stored = new Int16Array(pixels.length);
  const scale = 2 ** k;
  for (let i = 0; i < stored.length; i++)
    stored[i] = validMask?.[i] === 0 ? PAD : clamp(Math.round(pixels[i]! / scale), -MOST_STORED, MOST_STORED);
  return stored;
}
