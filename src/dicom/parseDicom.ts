import type { DataSet } from 'dicom-parser';
import type { DocumentKind, ImageRecord } from '../base/records/images.ts';
import { DOUBLE_PIXELS, FLOAT_PIXELS, openDataSet } from './file/dataSet.ts';
import { documentKind } from './file/documents.ts';
import { integer, items, text } from './file/fields.ts';
import { pictureSize } from './file/picture.ts';
import { UNCOMPRESSED } from './file/syntaxes.ts';
import { axialCopyDigest, mayBeCopied } from './header/copyDigest.ts';
import { firstFrame, frameRecords } from './header/enhanced.ts';
import { readHeader } from './header/header.ts';
import { type DecodeFrame, pixelElement } from './pixels/frames.ts';
import { decodeInto } from './pixels/pixels.ts';

/** Code of the image that a subtraction took away. */
const MASK_IMAGE = '121321';

/**
 * Reads a DICOM file: one record, or one for each frame where the file describes them. Nothing for files that hold
 * no picture, are damaged or no DICOM at all.
 *
 * Without `pixels` the beginning of the file may do, when `rest` tells how many bytes come after it. Nothing then means
 * that the whole file is needed.
 */
export async function parseDicom(
  bytes: Uint8Array,
  filePath: string,
  decodeFrame: DecodeFrame,
  { pixels = true, rest = 0 }: { pixels?: boolean; rest?: number } = {},
): Promise<ImageRecord | ImageRecord[] | undefined> {
  let ds: DataSet;
  try {
    ds = await openDataSet(bytes, 'image', rest);
  } catch {
    return undefined;
  }
  const size = pictureSize(ds);
  const element = pixelElement(ds);
  if (!size || !element) return undefined;
  const file = readHeader(ds, filePath, size.rows, size.cols);
  readSubtraction(file, ds);
  // Floats without a unit of their own can't be shown as measured values.
  const float = element.tag === FLOAT_PIXELS || element.tag === DOUBLE_PIXELS;
  if (float && !(UNCOMPRESSED.has(file.transferSyntax) && file.quantKind)) return undefined;
  if (rest && mayBeCopied(file)) return undefined;
  file.axialCopyDigest = await axialCopyDigest(bytes, file);
  const images = frameRecords(file, ds) ?? [firstFrame(file, ds)];
  if (pixels && file.supported) await decodeInto(ds, images, decodeFrame);
  return images.length > 1 ? images : images[0];
}

/**
 * What a file without a whole image is. One that ends too early leaves the image's place in the study, without a picture,
 * or is just "damaged" when it doesn't even tell of one. Nothing when it is no DICOM at all.
 */
export async function withoutImage(
  bytes: Uint8Array,
  filePath: string,
): Promise<ImageRecord | DocumentKind | 'damaged' | undefined> {
  const whole = await openDataSet(bytes).catch(() => undefined);
  if (whole) return documentKind(whole);
  const ds = await openDataSet(bytes, 'beginning').catch(() => undefined);
  if (!ds) return undefined;
  const size = pictureSize(ds);
  if (!size) return 'damaged';
  const image = firstFrame(readHeader(ds, filePath, size.rows, size.cols), ds);
  return { ...image, supported: false, damaged: true };
}

/** Subtractions that this program saved know their phases and what was taken away. */
function readSubtraction(image: ImageRecord, ds: DataSet): void {
  if (image.imageType !== 'DERIVED\\SECONDARY\\MODULUS SUBTRACT\\SUB' || !/^SUB S-?\d+ /.test(image.seriesDesc)) return;
  image.subtractionPhases = integer(ds, 'x00200105');
  const derivation = text(ds, 'x00082111');
  if (derivation.startsWith('Quillora pixel-by-pixel subtraction;')) image.subtractionDerivation = derivation;
  const mask = items(ds, 'x00082112').find((source) => {
    const [purpose] = items(source, 'x0040a170');
    return purpose && text(purpose, 'x00080100') === MASK_IMAGE;
  });
  const uid = mask && text(mask, 'x00081155');
  if (uid) image.subtractionMask = `${uid}#${text(mask, 'x00081160')}`;
}
