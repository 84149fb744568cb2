/**
 * The myocardium of one slice as pixels of its own image. Signals are never taken from the grid: resampling smooths
 * the noise, and n standard deviations would make a lower threshold.
 */
import type { Point } from '../../shared/view.ts';
import { gap } from '../core/contourLines.ts';
import { cellAt, centroid, G, LBL, labelAt, type Slice, talliesOf } from '../core/labels.ts';
import { angleFrom } from '../core/sliceMarks.ts';
import type { LgeSettings } from './settings.ts';

export interface LgeSliceImage {
  /** Row by row. */
  v: ArrayLike<number>;
  w: number;
  h: number;
  /** Millimetres between columns and between rows. */
  cs: number;
  rs: number;
  /** The grid's corner in image millimetres. */
  ox: number;
  oy: number;
}

export interface WallPixel {
  /** Its place in the image's values. */
  k: number;
  /** Its centre in grid millimetres. */
  at: Point;
  value: number;
  excluded: boolean;
  inNoReflow: boolean;
}

export interface RemoteStats {
  mean: number;
  sd: number;
  n: number;
  /** The program chose the pixels: the darkest sector of the wall. */
  auto: boolean;
  /** Their places in the image's values. */
  pixels: number[];
}

const SECTORS = 6;
/** Millimetres that the interior keeps away from both contours. */
const INTERIOR_DEPTH = 2;

function inside(outline: readonly Point[], [x, y]: Point): boolean {
  let within = false;
  outline.forEach(([ax, ay], i) => {
    const [bx, by] = outline.at(i - 1)!;
    if (ay > y !== by > y && x < ax + ((y - ay) / (by - ay)) * (bx - ax)) within = !within;
  });
  return within;
}

const inAny = (outlines: Point[][] | undefined, point: Point) => !!outlines?.some((outline) => inside(outline, point));

export function wallPixels(slice: Slice, image: LgeSliceImage, settings: LgeSettings, z: number): WallPixel[] {
  const { v, w, h, cs, rs, ox, oy } = image;
  const pixels: WallPixel[] = [];
  for (let row = 0; row < h; row++)
    for (let column = 0; column < w; column++) {
      const x = (column + 0.5) * cs - ox;
      const y = (row + 0.5) * rs - oy;
      if (labelAt(slice, Math.floor(x), Math.floor(y)) !== LBL.myo) continue;
      const at: Point = [x, y];
      const k = row * w + column;
      pixels.push({
        k,
        at,
        value: v[k]!,
        excluded: inAny(settings.exclude[z], at),
        inNoReflow: inAny(settings.mvo[z], at),
      });
    }
  return pixels;
}

export const unmarked = (pixels: readonly WallPixel[]): WallPixel[] =>
  pixels.filter(({ excluded, inNoReflow }) => !excluded && !inNoReflow);

export function wallCentre(slice: Slice): Point | undefined {
  const { lv, myo } = talliesOf(slice);
  return centroid([lv]) ?? centroid([myo]);
}

const meanOf = (pixels: readonly WallPixel[]) => pixels.reduce((sum, { value }) => sum + value, 0) / pixels.length;

function darkestSector(slice: Slice, { cs, rs }: LgeSliceImage, pixels: readonly WallPixel[]): WallPixel[] {
  const centre = wallCentre(slice);
  const least = Math.max(10, Math.round(25 / (cs * rs)));
  if (!centre || pixels.length < least) return [];
  const sectors = Array.from({ length: SECTORS }, (): WallPixel[] => []);
  for (const pixel of unmarked(pixels)) {
    const turn = (angleFrom(centre, pixel.at) + Math.PI) / (2 * Math.PI);
    sectors[Math.min(SECTORS - 1, Math.floor(turn * SECTORS))]!.push(pixel);
  }
  return sectors.filter(({ length }) => length >= least / 2).sort((a, b) => meanOf(a) - meanOf(b))[0] ?? [];
}

/** The healthy wall of a slice: inside the doctor's circle, else its darkest sector. */
export function remoteStats(
  slice: Slice,
  image: LgeSliceImage,
  pixels: readonly WallPixel[],
  circle: LgeSettings['roi'][string] | undefined,
): RemoteStats {
  const chosen = circle
    ? unmarked(pixels).filter(({ at }) => gap(at, [circle.x, circle.y]) <= circle.r)
    : darkestSector(slice, image, pixels);
  const mean = meanOf(chosen);
  const squares = chosen.reduce((sum, { value }) => sum + (value - mean) ** 2, 0);
  const sd = chosen.length ? Math.sqrt(squares / Math.max(1, chosen.length - 1)) : Number.NaN;
  return { mean, sd, n: chosen.length, auto: !circle, pixels: chosen.map(({ k }) => k) };
}

export function isInterior(slice: Slice, { at }: WallPixel): boolean {
  const cell = cellAt(at);
  const [x, y] = [Math.floor(cell / G), cell % G];
  for (let dx = -INTERIOR_DEPTH; dx <= INTERIOR_DEPTH; dx++)
    for (let dy = -INTERIOR_DEPTH; dy <= INTERIOR_DEPTH; dy++)
      if (labelAt(slice, x + dx, y + dy) !== LBL.myo) return false;
  return true;
}

/** The highest mean of at least three of these pixels within 3 × 3; −∞ when there is none. */
export function peakOf(pixels: readonly WallPixel[], { w }: LgeSliceImage): number {
  const values = new Map(pixels.map(({ k, value }) => [k, value]));
  let peak = Number.NEGATIVE_INFINITY;
  for (const { k } of pixels) {
    let [sum, count] = [0, 0];
    for (let dx = k % w > 0 ? -1 : 0; dx <= (k % w < w - 1 ? 1 : 0); dx++)
      for (let dy = -w; dy <= w; dy += w) {
        const value = values.get(k + dx + dy);
        if (value !== undefined) [sum, count] = [sum + value, count + 1];
      }
    if (count >= 3) peak = Math.max(peak, sum / count);
  }
  return peak;
}
