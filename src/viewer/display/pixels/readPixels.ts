/** Where images get their pixels from. */

import { DECODED_BY, type DecodableImage, type ImageRecord } from '../../../base/records/images.ts';
import { adcRecheck } from '../../../dicom/header/adc.ts';
import { loadPixels } from '../../../dicom/pixels/pixels.ts';
import { app } from '../app.ts';

/** Gives the images of the file that have their pixels now; null when the file can't be read. */
export async function readPixels(image: ImageRecord): Promise<ImageRecord[] | null> {
  await adcRecheck(image, async (slice) => (await decoded(slice))?.pixels);
  if (!image.siblings) return readAlone(image);
  const bytes = await api.readFile(image.filePath).catch(() => null);
  return bytes && loadPixels(image, bytes, api.decodeFrame);
}

/** A file with one image never comes here whole: the main process has threads that decode several at once. */
async function readAlone(image: ImageRecord): Promise<ImageRecord[] | null> {
  const { slope } = image;
  const found = await decoded(image);
  // The study was put together anew meanwhile, and found out the unit of its maps.
  if (image.slope !== slope) return readPixels(image);
  return found && [Object.assign(image, found)];
}

function decoded(image: ImageRecord): Promise<Partial<DecodableImage> | null> {
  const known = Object.fromEntries(DECODED_BY.map((key) => [key, image[key]])) as unknown as DecodableImage;
  const isAwaited = app.viewports.some((viewport) => viewport.image === image);
  return api.imagePixels(image.filePath, known, isAwaited);
}
