/** What the pixels inside a region measure. */
import { scannerMeasuredAdc } from '../../dicom/adc.ts';
import { OUTSIDE_BELOW } from '../../dicom/values.ts';
import type { ImageRecord } from '../../records/images.ts';
import type { ImagePoint } from '../../records/points.ts';
import type { Mark } from '../mark.ts';
import { isClosed } from '../tools.ts';
import { insideTest } from './insideTest.ts';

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

export const isCt = ({ modality }: Pick<ImageRecord, 'modality'>): boolean => modality === 'CT';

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

/** Tells whether a pixel holds a measured value. */
function measuredTest(image: ImageRecord): (value: number, at: number) => boolean {
  const { validMask, skipZero, isAdc, adcCalculated } = image;
  const padding = paddingRange(image);
  const scannersAdc = isAdc && !adcCalculated;
  const ct = isCt(image);
  return (value, at) =>
    Number.isFinite(value) &&
    !(validMask && !validMask[at]) &&
    !(padding && value >= padding[0] && value <= padding[1]) &&
    !(scannersAdc && !scannerMeasuredAdc(value)) &&
    !(ct && value <= OUTSIDE_BELOW) &&
    !(skipZero && value === 0);
}

/** The columns and rows of an image that a shape may touch. */
function boxOn({ cols, rows }: Pick<ImageRecord, 'cols' | 'rows'>, pts: readonly ImagePoint[]) {
  const box = { left: cols, top: rows, right: 0, bottom: 0 };
  for (const [x, y] of pts) {
    box.left = Math.min(box.left, Math.floor(x));
    box.top = Math.min(box.top, Math.floor(y));
    box.right = Math.max(box.right, Math.ceil(x));
    box.bottom = Math.max(box.bottom, Math.ceil(y));
  }
  return {
    left: Math.max(0, box.left),
    top: Math.max(0, box.top),
    right: Math.min(cols - 1, box.right),
    bottom: Math.min(rows - 1, box.bottom),
  };
}

/** Visits the pixels of the image whose centres lie inside a shape, row by row. */
export function eachPixelInside(
  image: Pick<ImageRecord, 'cols' | 'rows'>,
  shape: Pick<Mark, 'type' | 'pts'>,
  visit: (at: number) => void,
): void {
  const inside = insideTest(shape);
  const { left, top, right, bottom } = boxOn(image, shape.pts);
  for (let y = top; y <= bottom; y++)
    for (let x = left; x <= right; x++) if (inside(x + 0.5, y + 0.5)) visit(y * image.cols + x);
}

/** Nothing for an image without pixels, for what is no region, and when no pixel inside was measured. */
export function regionStats(image: ImageRecord | null | undefined, mark: Shape, keep = false): RegionStats | null {
  const shape = measuredShape(mark);
  const pixels = image?.pixels;
  const fewest = shape.type === 'rect' || shape.type === 'oval' ? 2 : 3;
  if (!pixels || !isClosed(shape) || shape.pts.length < fewest) return null;
  const measured = measuredTest(image);
  const values: number[] | null = keep ? [] : null;
  let [n, sum, squares, min, max] = [0, 0, 0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  eachPixelInside(image, shape, (at) => {
    const value = pixels[at]!;
    if (!measured(value, at)) return;
    n++;
    sum += value;
    squares += value * value;
    if (value < min) min = value;
    if (value > max) max = value;
    values?.push(value);
  });
  if (!n) return null;
  const mean = sum / n;
  return { n, mean, sd: Math.sqrt(Math.max(0, squares / n - mean * mean)), min, max, values };
}
