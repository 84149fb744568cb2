/** Paints an image pixel for pixel; the window then lays the picture on the screen. */
import { xrayTone } from '../../dicom/xrayDisplay.ts';
import type { ImageRecord } from '../../records/images.ts';
import type { ViewState } from '../../records/views.ts';
import { CLUTS, type ColourTable } from './colourTables.ts';

/** What painting needs of a canvas: one on the page or one of its own. */
type Canvas = HTMLCanvasElement | OffscreenCanvas;
type Levels = Pick<ViewState, 'ww' | 'wc' | 'invert'>;

/** The last picture's bytes, used again for the next one of its size: scrolling would leave megabytes behind. */
let scratch: ImageData | undefined;
const NO_VALUES = new Int16Array();

export function paintImage(canvas: Canvas, image: ImageRecord, view: Levels, table: ColourTable, preset = ''): void {
  const { cols, rows } = image;
  if (canvas.width !== cols || canvas.height !== rows) {
    canvas.width = cols;
    canvas.height = rows;
  }
  const context = canvas.getContext('2d') as CanvasRenderingContext2D;
  if (scratch?.width !== cols || scratch.height !== rows) scratch = context.createImageData(cols, rows);
  const picture = scratch;
  if (image.rgb) picture.data.set(image.rgb.subarray(0, picture.data.length));
  else paintGreys(picture.data, image.pixels ?? NO_VALUES, colouring(image, view, table, preset));
  paintOverlays(picture.data, image);
  context.putImageData(picture, 0, 0);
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

/** The colour that a value gets. */
function colouring(image: ImageRecord, view: Levels, table: ColourTable, preset: string): (value: number) => number {
  const colours = packedColours(table, isInverted(image, view));
  const tone = xrayTone(image, preset);
  // Both hold 0 where nothing could be computed.
  const zeroIsBlank = !!(image.perf || image.dixon);
  const blankable = zeroIsBlank || image.isAdc || image.isEadc;
  const { ww } = view;
  const lo = view.wc - ww / 2;
  return (value) => {
    if (blankable && ((zeroIsBlank && value === 0) || !Number.isFinite(value))) return BLACK;
    const level = tone ? tone(value) : ((value - lo) * 255) / ww;
    // Cut towards zero; no number at all becomes 0.
    return colours[level >= 255 ? 255 : level > 0 ? level | 0 : 0]!;
  };
}

/** How many values short integers have: most images have more pixels than that. */
const SHORTS = 65536;
const LOWEST_SHORT = -32768;

function paintGreys(bytes: Uint8ClampedArray, values: Int16Array | Float32Array, colourOf: (value: number) => number) {
  const out = new Uint32Array(bytes.buffer, bytes.byteOffset, bytes.length / 4);
  const count = Math.min(out.length, values.length);
  if (values instanceof Int16Array && count > SHORTS) {
    const found = new Uint32Array(SHORTS);
    for (let i = 0; i < SHORTS; i++) found[i] = colourOf(i + LOWEST_SHORT);
    for (let i = 0; i < count; i++) out[i] = found[values[i]! - LOWEST_SHORT]!;
  } else for (let i = 0; i < count; i++) out[i] = colourOf(values[i]!);
  out.fill(0, count);
}

/** Lays the planes that a scanner drew over the image in white. */
export function paintOverlays(bytes: Uint8ClampedArray, { overlays = [], rows, cols }: ImageRecord): void {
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
