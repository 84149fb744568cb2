/** What the pixels inside a region measure. */

import type { ImageRecord } from '../../../../base/records/images.ts';
import { scannerMeasuredAdc } from '../../../../dicom/header/adc.ts';
import { OUTSIDE_BELOW } from '../../../../dicom/pixels/values.ts';
import type { Mark } from '../mark.ts';
import { isClosed, kindOf } from '../tools.ts';
import { rowSpans } from './rowSpans.ts';

export interface RegionStats {
  /** Pixels counted. */
  n: number;
  mean: number;
  /** Of all counted pixels, not an estimate from a sample. */
  sd: number;
  min: number;
  max: number;
  /** The counted values row by row, when they were asked for. */
  values: number[] | null;
}

type Shape = Pick<Mark, 'type' | 'pts' | 'edge'>;

/** An automatic contour is measured by the pixels it took, not by the smooth line that is drawn. */
export function measuredShape(mark: Shape): Pick<Mark, 'type' | 'pts'> {
  return (mark.edge?.length ?? 0) >= 4 ? { type: 'polygon', pts: mark.edge! } : mark;
}

/** Stored padding values as the subtraction's pixels have them. */
function paddingRange(image: ImageRecord): [from: number, to: number] | undefined {
  const { subtraction, padding, paddingLimit = padding, slope, intercept } = image;
  if (!subtraction || padding === undefined || !Number.isFinite(padding)) return undefined;
  const a = Math.fround(padding * (slope || 1) + (intercept || 0));
  const b = Math.fround(paddingLimit! * (slope || 1) + (intercept || 0));
  return a < b ? [a, b] : [b, a];
}

/** Visits the pixels of the image whose centres lie inside a shape: for each row from the first to the last of a span. */
export function eachSpanInside(
  { cols, rows }: Pick<ImageRecord, 'cols' | 'rows'>,
  shape: Pick<Mark, 'type' | 'pts'>,
  visit: (first: number, last: number) => void,
): void {
  const spansOf = rowSpans(shape);
  const heights = shape.pts.map(([, y]) => y);
  const top = Math.max(0, Math.floor(heights.reduce((a, b) => Math.min(a, b))));
  const bottom = Math.min(rows - 1, Math.ceil(heights.reduce((a, b) => Math.max(a, b))));
  for (let row = top; row <= bottom; row++)
    for (const [first, last] of spansOf(row))
      visit(row * cols + Math.max(0, first), row * cols + Math.min(cols - 1, last));
}

/** Nothing for an image without pixels, for what is no region, and when no pixel inside was measured. */
export function regionStats(image: ImageRecord | null | undefined, mark: Shape, keep = false): RegionStats | null {
  const shape = measuredShape(mark);
  const fewest = kindOf(shape.type).shape === 'outline' ? 3 : 2;
  if (!image || !isClosed(shape) || shape.pts.length < fewest) return null;
  return spanStats(image, (visit) => eachSpanInside(image, shape, visit), keep);
}

/** Of the measured pixels in the spans that `eachSpan` visits: padding and what has no value are left out. */
export function spanStats(
  image: ImageRecord,
  eachSpan: (visit: (first: number, last: number) => void) => void,
  keep = false,
): RegionStats | null {
  const { pixels, validMask, skipZero, isAdc, adcCalculated } = image;
  if (!pixels) return null;
  // Of NaN, which no range holds.
  const [paddedFrom, paddedTo] = paddingRange(image) ?? [Number.NaN, Number.NaN];
  const scannersAdc = isAdc && !adcCalculated;
  // CT maps are filled up around the scanned field, too, whatever their unit.
  const least = image.modality === 'CT' ? OUTSIDE_BELOW : Number.NEGATIVE_INFINITY;
  const values: number[] | null = keep ? [] : null;
  const all = { n: 0, sum: 0, squares: 0, min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY };
  eachSpan((first, last) => {
    // The inner loop is several times as fast with variables of its own.
    let { n, sum, squares, min, max } = all;
    for (let at = first; at <= last; at++) {
      const value = pixels[at]!;
      // Also false for NaN.
      if (!(value > least && value < Number.POSITIVE_INFINITY)) continue;
      if (validMask && !validMask[at]) continue;
      if (value >= paddedFrom && value <= paddedTo) continue;
      if ((scannersAdc && !scannerMeasuredAdc(value)) || (skipZero && value === 0)) continue;
      n++;
      sum += value;
      squares += value * value;
      if (value < min) min = value;
      if (value > max) max = value;
      values?.push(value);
    }
    Object.assign(all, { n, sum, squares, min, max });
  });
  const { n, sum, squares, min, max } = all;
  if (!n) return null;
  const mean = sum / n;
  return { n, mean, sd: Math.sqrt(Math.max(0, squares / n - mean * mean)), min, max, values };
}
