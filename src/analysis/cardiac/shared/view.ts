/** Which part of an image a canvas shows. Image millimetres count from the outer corner of the first pixel. */
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';

export type Point = [x: number, y: number];

export interface SliceView {
  /** Canvas pixels per millimetre. */
  k: number;
  /** The image millimetres at the canvas's top-left corner. */
  x0: number;
  y0: number;
}

export interface Size {
  width: number;
  height: number;
}

/** Beyond these the image is a dot or a single pixel, and the doctor would not find the way back. */
const LEAST_SCALE = 0.1;
const MOST_SCALE = 200;
const FEWEST_PIXELS = 16;

/** Millimetres between columns and between rows; 1 where the file does not tell. */
export const spacingOf = (image: ImageRecord): Point => [image.colSpacing || 1, image.rowSpacing || 1];

export function sizeInMm(image: ImageRecord): Size {
  const [across, down] = spacingOf(image);
  return { width: image.cols * across, height: image.rows * down };
}

export function viewAround(canvas: Size, [x, y]: Point, k: number): SliceView {
  return { k, x0: x - canvas.width / k / 2, y0: y - canvas.height / k / 2 };
}

/** The scale at which zooming stops, for a canvas this wide and pixels this many millimetres apart. */
export const closestScale = (width: number, spacing: number): number => width / FEWEST_PIXELS / spacing;

/** The whole image, centred. */
export function fitView(canvas: Size, image: Size): SliceView {
  const k = Math.min(canvas.width / image.width, canvas.height / image.height);
  return viewAround(canvas, [image.width / 2, image.height / 2], k);
}

export const toImage = ({ k, x0, y0 }: SliceView, [x, y]: Point): Point => [x / k + x0, y / k + y0];
export const toCanvas = ({ k, x0, y0 }: SliceView, [x, y]: Point): Point => [(x - x0) * k, (y - y0) * k];

/** The image point under the canvas point `at` stays there. */
export function zoomed(view: SliceView, at: Point, factor: number): SliceView {
  const [x, y] = toImage(view, at);
  const k = clamp(view.k * factor, LEAST_SCALE, MOST_SCALE);
  return { k, x0: x - at[0] / k, y0: y - at[1] / k };
}

/** The image follows a movement in canvas pixels. */
export function panned({ k, x0, y0 }: SliceView, [dx, dy]: Point): SliceView {
  return { k, x0: x0 - dx / k, y0: y0 - dy / k };
}

/** The same middle and the same field on a canvas of another size. */
export function resized(view: SliceView, from: Size, to: Size): SliceView {
  const scale = Math.min(to.width, to.height) / Math.min(from.width, from.height);
  return viewAround(to, toImage(view, [from.width / 2, from.height / 2]), view.k * scale);
}
