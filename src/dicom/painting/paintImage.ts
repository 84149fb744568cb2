/** Paints an image pixel for pixel; the viewport then lays the picture on the screen. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewState } from '../../base/records/views.ts';
import { reusedBuffer } from '../../base/reusedBuffer.ts';
import { xrayTone } from '../header/xrayDisplay.ts';
import { CLUTS, type ColourTable } from './colourTables.ts';

/** What painting needs of a canvas: one on the page or one of its own. */
type Canvas = HTMLCanvasElement | OffscreenCanvas;
type Levels = Pick<ViewState, 'ww' | 'wc' | 'invert'>;

/** The last picture's bytes, used again for the next one: scrolling would leave megabytes behind. */
let scratch: ArrayBuffer | undefined;
const NO_VALUES = new Int16Array();

/** Makes the canvas as large as the image and paints that on it. */
export function paintImage(canvas: Canvas, image: ImageRecord, view: Levels, table: ColourTable, preset = ''): void {
  const { cols, rows } = image;
  if (canvas.width !== cols || canvas.height !== rows) {
    canvas.width = cols;
    canvas.height = rows;
  }
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  context.putImageData(paintPoints(image, view, table, preset), 0, 0);
}

/** The picture without a canvas. It lasts until the next one is painted, or lies in the given memory. */
export function paintPoints(
  image: ImageRecord,
  view: Levels,
  table: ColourTable,
  preset: string,
  memory?: ArrayBuffer,
): ImageData {
  const { cols, rows } = image;
  const bytes = cols * rows * 4;
  if (!memory) scratch = reusedBuffer(scratch, bytes);
  const picture = new ImageData(new Uint8ClampedArray(memory ?? scratch!, 0, bytes), cols, rows);
  if (image.rgb) picture.data.set(image.rgb.subarray(0, picture.data.length));
  else paintGreys(picture.data, image, view, table, preset);
  paintOverlays(picture.data, image);
  return picture;
}

export function isInverted(image: ImageRecord, { invert }: Levels): boolean {
  return invert !== (image.photometric === 'MONOCHROME1');
}

/** The 256 colours of the table as one number each, in the order of the grey levels. */
function packedColours(table: ColourTable, inverted: boolean): Uint32Array {
  const lut = CLUTS[table];
  const bytes = new Uint8Array(1024);
  for (let level = 0; level < 256; level++) {
    const from = (inverted ? 255 - level : level) * 3;
    bytes.set([lut[from]!, lut[from + 1]!, lut[from + 2]!, 255], level * 4);
  }
  return new Uint32Array(bytes.buffer);
}

const BLACK = new Uint32Array(new Uint8Array([0, 0, 0, 255]).buffer)[0]!;

/** What decides about a value's colour. */
interface Colouring {
  colours: Uint32Array;
  lo: number;
  ww: number;
  tone: ((value: number) => number) | undefined;
  /** Some maps hold 0 or no number at all where nothing could be computed. */
  zeroIsBlank: boolean;
  blankable: boolean;
}

function colourOf(value: number, { colours, lo, ww, tone, zeroIsBlank, blankable }: Colouring): number {
  if (blankable && ((zeroIsBlank && value === 0) || !Number.isFinite(value))) return BLACK;
  const level = tone ? tone(value) : ((value - lo) * 255) / ww;
  // Cut towards zero; no number at all becomes 0.
  return colours[level >= 255 ? 255 : level > 0 ? level | 0 : 0]!;
}

/** How many values short integers have: most images have more pixels than that. */
const SHORTS = 65536;
const LOWEST_SHORT = -32768;

const shorts = { colours: new Uint32Array(SHORTS), key: '' };

/** The colours of all short integers. The slices of a series mostly share them. */
function coloursOfShorts(colouring: Colouring, key: string): Uint32Array {
  if (shorts.key !== key || colouring.tone) {
    for (let i = 0; i < SHORTS; i++) shorts.colours[i] = colourOf(i + LOWEST_SHORT, colouring);
    shorts.key = colouring.tone ? '' : key;
  }
  return shorts.colours;
}

/** `colourOf` without its exceptions: a dragged plane waits for this loop. */
function paintLinear(out: Uint32Array, values: Float32Array, count: number, { colours, lo, ww }: Colouring): void {
  for (let i = 0; i < count; i++) {
    const level = ((values[i]! - lo) * 255) / ww;
    out[i] = colours[level >= 255 ? 255 : level > 0 ? level | 0 : 0]!;
  }
}

function paintGreys(
  bytes: Uint8ClampedArray,
  image: ImageRecord,
  view: Levels,
  table: ColourTable,
  preset: string,
): void {
  const { pixels: values = NO_VALUES, perf, dixon, isAdc, isEadc, skipZero } = image;
  const { ww, wc } = view;
  const lo = wc - ww / 2;
  const inverted = isInverted(image, view);
  // A delay or a fat fraction of 0 is a value.
  const zeroIsBlank = !!perf && skipZero !== false;
  const blankable = !!(perf || dixon || isAdc || isEadc);
  const validMask = perf ? image.validMask : undefined;
  const colours = packedColours(table, inverted);
  const colouring = { colours, lo, ww, tone: xrayTone(image, preset), zeroIsBlank, blankable };

  const out = new Uint32Array(bytes.buffer, bytes.byteOffset, bytes.length / 4);
  const count = Math.min(out.length, values.length);
  if (values instanceof Int16Array && count > SHORTS) {
    const found = coloursOfShorts(colouring, [lo, ww, inverted, table, zeroIsBlank].join());
    for (let i = 0; i < count; i++) out[i] = found[values[i]! - LOWEST_SHORT]!;
  } else if (values instanceof Float32Array && !blankable && !colouring.tone)
    paintLinear(out, values, count, colouring);
  else for (let i = 0; i < count; i++) out[i] = validMask?.[i] === 0 ? BLACK : colourOf(values[i]!, colouring);
  out.fill(0, count);
}

/** Lays the planes that a scanner drew over the image in white. */
function paintOverlays(bytes: Uint8ClampedArray, { overlays = [], rows, cols }: ImageRecord): void {
  for (const plane of overlays) {
    const firstRow = Math.max(0, -plane.top);
    const lastRow = Math.min(plane.rows, rows - plane.top);
    const firstCol = Math.max(0, -plane.left);
    const lastCol = Math.min(plane.cols, cols - plane.left);
    for (let y = firstRow; y < lastRow; y++) {
      for (let x = firstCol; x < lastCol; x++) {
        const point = y * plane.cols + x;
        if (!(plane.bits[point >> 3]! & (1 << (point & 7)))) continue;
        const at = ((y + plane.top) * cols + x + plane.left) * 4;
        bytes.fill(255, at, at + 4);
      }
    }
  }
}
