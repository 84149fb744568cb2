/** Paints images without a viewport: as large as there is room, or at their own size. */

import type { ImageRecord } from '../../base/records/images.ts';
import { paintImage } from '../../dicom/painting/paintImage.ts';
import { sampled } from '../../dicom/painting/percentiles.ts';

export type GreyWindow = readonly [low: number, high: number];

/** The file's own window, or one that leaves out the darkest and the brightest hundredth. */
export function windowOf(image: ImageRecord): GreyWindow {
  const { windowFromFile, windowCenter = 0, windowWidth = 0, pixels = [] } = image;
  if (windowFromFile) return [windowCenter - windowWidth / 2, windowCenter + windowWidth / 2];
  const values = Float64Array.from(sampled(pixels, Number.isFinite)).sort();
  const at = (part: number) => values[Math.floor(values.length * part)] ?? 0;
  return [at(0.01), at(0.99)];
}

const rowsAsShown = ({ rows, rowSpacing, colSpacing }: ImageRecord) =>
  rowSpacing && colSpacing ? rows * (rowSpacing / colSpacing) : rows;

/** A window that is asked for also takes the place of a radiograph's own display function. */
function pixelForPixel(image: ImageRecord, window?: GreyWindow): HTMLCanvasElement {
  const [low, high] = window ?? windowOf(image);
  const ww = Math.max(1, high - low);
  const picture = document.createElement('canvas');
  paintImage(picture, image, { ww, wc: low + ww / 2, invert: false }, 'gray', window ? '' : 'file');
  return picture;
}

function contextOf(surface: HTMLCanvasElement): CanvasRenderingContext2D {
  const context = surface.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  return context;
}

/** Fills a surface of the given page pixels with black and the whole image in its middle. */
export function paintFitted(
  surface: HTMLCanvasElement,
  image: ImageRecord | undefined,
  width: number,
  height: number,
): void {
  const ratio = devicePixelRatio || 1;
  surface.width = Math.round(width * ratio);
  surface.height = Math.round(height * ratio);
  const context = contextOf(surface);
  context.fillRect(0, 0, surface.width, surface.height);
  if (!image) return;
  const rows = rowsAsShown(image);
  const scale = Math.min(surface.width / image.cols, surface.height / rows);
  const [w, h] = [image.cols * scale, rows * scale];
  context.drawImage(pixelForPixel(image), (surface.width - w) / 2, (surface.height - h) / 2, w, h);
}

export function paintNative(surface: HTMLCanvasElement, image: ImageRecord, window?: GreyWindow): void {
  surface.width = image.cols;
  surface.height = Math.round(rowsAsShown(image));
  contextOf(surface).drawImage(pixelForPixel(image, window), 0, 0, surface.width, surface.height);
}
