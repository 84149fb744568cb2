/** Fills the pixels of images from their file. */
import type { DataSet } from 'dicom-parser';
import type { DecodableImage, ImageRecord } from '../../base/records/images.ts';
import { openDataSet } from '../file/dataSet.ts';
import { COMPRESSED, KEEPS_COLOURS } from '../file/syntaxes.ts';
import { colourPixels } from './colour.ts';
import { type DecodeFrame, frameBytes, type PixelFormat, pixelFormat } from './frames.ts';
import { readOverlays } from './overlays.ts';
import { measuredValues } from './values.ts';

/**
 * Decodes an image and the other frames of its file that have no pixels yet, and gives those that have some now.
 * A frame that can't be decoded is marked and doesn't hinder the others.
 */
export async function loadPixels(
  image: ImageRecord,
  bytes: Uint8Array,
  decodeFrame: DecodeFrame,
): Promise<ImageRecord[]> {
  let ds: DataSet;
  // Bytes that can't be opened mark only the image that was asked for; its siblings stay as they
  // were.
  try {
    ds = await openDataSet(bytes);
  } catch (error) {
    markBroken(image, error);
    return [];
  }
  // Frames that failed before have no pixels either, so each call tries them again.
  const wanted = (image.siblings ?? [image]).filter((frame) => !frame.pixels && !frame.rgb);
  await decodeInto(ds, wanted, decodeFrame);
  return wanted.filter((frame) => frame.pixels || frame.rgb);
}

/** `images` are frames of the one file that `ds` was read from. */
export async function decodeInto(ds: DataSet, images: DecodableImage[], decodeFrame: DecodeFrame): Promise<void> {
  for (const image of images) {
    // Callers may pass frames that are already filled; decoding is skipped for them.
    if (image.pixels || image.rgb) continue;
    if (images.length === 1) readOverlays(ds, image);
    try {
      const format = pixelFormat(ds, image);
      const frame = await frameBytes(ds, image, format, decodeFrame);
      // This comes before any conversion, since colourPixels reads by index and wouldn't notice a
      // frame that ends early.
      checkSize(frame, image, format);
      if (image.samples === 3) showColours(image, frame, format);
      else showValues(image, frame, ds, format);
    } catch (error) {
      markBroken(image, error);
    }
  }
}

function markBroken(image: DecodableImage, error: unknown): void {
  image.supported = false;
  image.error = error instanceof Error ? error.message : String(error);
}

/**
 * A longer frame passes, as data may be padded. Shared colour needs two bytes for a pixel, full
 * colour three; a 16-bit grey frame of 2 by 3 needs 12.
 */
function checkSize(frame: Uint8Array, { rows, cols, samples }: DecodableImage, format: PixelFormat): void {
  const { bits, float } = format;
  const colour = samples === 3;
  const known = colour ? [8] : float ? [32, 64] : [8, 16, 32];
  const size = colour ? (format.sharedColour ? 2 : 3) : bits / 8;
  if (!known.includes(bits) || frame.length < rows * cols * size)
    throw new Error(`pixel data does not fit the header (${bits} bit)`);
}

function showColours(image: DecodableImage, frame: Uint8Array, format: PixelFormat): void {
  // Decoders hand out red, green and blue except for the syntaxes in KEEPS_COLOURS, whose samples
  // still need the conversion.
  const asStored = !format.compressed || KEEPS_COLOURS.has(COMPRESSED.get(image.transferSyntax));
  const ybr = asStored && format.photometric === 'YBR_FULL';
  image.rgb = colourPixels(frame, image.rows * image.cols, format, ybr);
  // The record now has to describe the converted pixels, or they could be taken for brightness and
  // differences.
  if (ybr || format.compressed || format.sharedColour) image.photometric = 'RGB';
}

function showValues(image: DecodableImage, frame: Uint8Array, ds: DataSet, format: PixelFormat): void {
  Object.assign(image, measuredValues(frame, ds, image, format));
  if (image.windowFromFile) return;
  // A constant image would have a width of 0, hence the minimum of 1. Values from -1100 to -1000
  // give a width of 100 around -1050.
  image.windowWidth = Math.max(1, image.max - image.min);
  image.windowCenter = (image.max + image.min) / 2;
}
