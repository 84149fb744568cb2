/** Cuts single frames out of a file's pixel data. */

import dicomParser, { type DataSet, type Element } from 'dicom-parser';
import type { DecodableImage, DecodedFrame, FrameInfo } from '../../base/records/images.ts';
import { DOUBLE_PIXELS, FLOAT_PIXELS, PIXELS } from '../file/dataSet.ts';
import { binary, bytesOf, integer, text } from '../file/fields.ts';
import { BIG_ENDIAN, COMPRESSED } from '../file/syntaxes.ts';
import { markedAsRgb } from './jpegColours.ts';

/** The main process's decoder for one compressed frame. */
export type DecodeFrame = (syntax: string, frame: Uint8Array, info: FrameInfo) => Promise<DecodedFrame>;

/** How a file stores its samples. */
export interface PixelFormat {
  /** Bits that a sample takes. */
  bits: number;
  float: boolean;
  signed: boolean;
  bigEndian: boolean;
  photometric: string;
  /** Colour stored by plane, not by pixel. */
  planar: boolean;
  /** Two neighbours share their colour: four bytes for two pixels. */
  sharedColour: boolean;
  compressed: boolean;
}

function framesOf(ds: DataSet): number {
  return integer(ds, 'x00280008') || 1;
}

export function pixelElement(ds: DataSet): Element | undefined {
  return ds.elements[PIXELS] ?? ds.elements[FLOAT_PIXELS] ?? ds.elements[DOUBLE_PIXELS];
}

export function pixelFormat(ds: DataSet, { transferSyntax: syntax, rows, cols }: DecodableImage): PixelFormat {
  const { tag, length = 0 } = pixelElement(ds) ?? {};
  const photometric = text(ds, 'x00280004');
  const float = tag === FLOAT_PIXELS || tag === DOUBLE_PIXELS;
  const compressed = COMPRESSED.has(syntax);
  return {
    bits: float ? (tag === FLOAT_PIXELS ? 32 : 64) : (binary(ds, 'x00280100', 'US') ?? 0),
    float,
    signed: binary(ds, 'x00280103', 'US') === 1,
    bigEndian: syntax === BIG_ENDIAN,
    photometric,
    planar: !compressed && binary(ds, 'x00280006', 'US') === 1,
    // Files that were unpacked carelessly keep the name, but have all three samples of each pixel.
    sharedColour: !compressed && photometric === 'YBR_FULL_422' && length < rows * cols * 3 * framesOf(ds),
    compressed,
  };
}

/** The samples of an image's frame, decoded when they are compressed. Fails when the file doesn't hold them. */
export async function frameBytes(
  ds: DataSet,
  image: DecodableImage,
  format: PixelFormat,
  decodeFrame: DecodeFrame,
): Promise<Uint8Array> {
  const element = pixelElement(ds);
  if (!element) throw new Error('no pixel data');
  const { rows, cols, samples, frameIndex } = image;
  if (format.compressed) {
    const stored = compressedFrame(ds, element, frameIndex, framesOf(ds));
    const rgbJpeg = format.photometric === 'RGB' && COMPRESSED.get(image.transferSyntax) === 'JPEG';
    const frame = rgbJpeg ? markedAsRgb(stored) : stored;
    const info = { rows, cols, bitsAllocated: format.bits, samples };
    return (await decodeFrame(image.transferSyntax, frame, info)).pixels;
  }
  if (element.hadUndefinedLength) throw new Error('pixel data is compressed against the header');
  const size = (rows * cols * (format.sharedColour ? 2 : samples) * format.bits) / 8;
  const begin = frameIndex * size;
  if (format.bits === 8) return bytesOf(ds, element, begin, size);
  return ds.byteArray.subarray(element.dataOffset + begin, element.dataOffset + Math.min(begin + size, element.length));
}

function compressedFrame(ds: DataSet, element: Element, frame: number, frames: number): Uint8Array {
  const { fragments, basicOffsetTable } = element;
  if (!fragments?.length) throw new Error('pixel data is not compressed as the header says');
  const join = (first: number, count: number) =>
    dicomParser.readEncapsulatedPixelDataFromFragments(ds, element, first, count);
  // Some writers fill the table of offsets with zeros: by it, one frame's picture would stand for another's.
  if (fragments.length === frames) return join(frame, 1);
  const offsets = basicOffsetTable ?? [];
  const sound = offsets.length >= frames && offsets.every((offset, i) => !i || offset > offsets[i - 1]!);
  if (sound) return dicomParser.readEncapsulatedImageFrame(ds, element, frame);
  if (frames === 1) return join(0, fragments.length);
  const found = dicomParser.createJPEGBasicOffsetTable(ds, element);
  return dicomParser.readEncapsulatedImageFrame(ds, element, frame, found);
}
