/** Reads the images of the preview and keeps the last ones, so that going back over a series reads nothing. */

import type { ImageRecord } from '../../base/records/images.ts';
import { cachedPixelBytes } from '../../dicom/painting/pixelBytes.ts';
import { parseDicom } from '../../dicom/parseDicom.ts';
import { loadPixels } from '../../dicom/pixels/pixels.ts';

/** Nothing for a file that can't be read or shown. `noCache` is for who goes through whole studies once. */
export type ReadImage = (path: string, noCache?: boolean) => Promise<ImageRecord | undefined>;

export interface ImageReader extends ReadImage {
  /** These files were written anew. Tells whether any of them was kept. */
  forget(paths: string[]): boolean;
}

const MOST_KEPT = 301;
/** A few hundred slices, but only a few mammograms. */
const MOST_BYTES = 256_000_000;

/** A file of many frames is shown by its middle one, and no other is decoded. */
async function readImage(path: string): Promise<ImageRecord | undefined> {
  try {
    const bytes = await api.readFile(path);
    const found = await parseDicom(bytes, path, api.decodeFrame, { pixels: false });
    const image = Array.isArray(found) ? found[Math.floor(found.length / 2)] : found;
    if (!image?.supported) return undefined;
    if (image.siblings) image.siblings = [image];
    const [shown] = await loadPixels(image, bytes, api.decodeFrame);
    return shown;
  } catch {
    return undefined;
  }
}

export function createImageReader(mostBytes = MOST_BYTES): ImageReader {
  /** The oldest first. */
  const kept = new Map<string, ImageRecord>();
  const reading = new Map<string, Promise<ImageRecord | undefined>>();
  let bytes = 0;

  function keep(path: string, image: ImageRecord): void {
    const size = cachedPixelBytes(image);
    for (const [oldest, one] of kept) {
      if (kept.size < MOST_KEPT && bytes + size <= mostBytes) break;
      kept.delete(oldest);
      bytes -= cachedPixelBytes(one);
    }
    kept.set(path, image);
    bytes += size;
  }

  /** A file that failed is not remembered: a disc or a network may be back the next time. */
  async function readAndKeep(path: string): Promise<ImageRecord | undefined> {
    const image = await readImage(path);
    reading.delete(path);
    if (image) keep(path, image);
    return image;
  }

  function drop(path: string): boolean {
    const image = kept.get(path);
    if (image) bytes -= cachedPixelBytes(image);
    return kept.delete(path);
  }

  const read: ReadImage = async (path, noCache = false) => {
    if (noCache) return readImage(path);
    const known = kept.get(path) ?? reading.get(path);
    if (known) return known;
    const fresh = readAndKeep(path);
    reading.set(path, fresh);
    return fresh;
  };
  return Object.assign(read, { forget: (paths: string[]) => paths.filter(drop).length > 0 });
}
