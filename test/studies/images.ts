/** Made files as the program reads them. */

import type { ImageRecord } from '../../src/base/records/images.ts';
import { parseDicom } from '../../src/dicom/parseDicom.ts';
import type { DecodeFrame } from '../../src/dicom/pixels/frames.ts';
import { makeStudy, type SeriesDescription, type StudyDescription } from './study.ts';

export const noDecoder: DecodeFrame = () => Promise.reject(new Error('Nothing is compressed here'));

type Read = { decodeFrame?: DecodeFrame };

/** The images of all series with their pixels, frame by frame where the file describes its frames. */
export async function readStudy({
  decodeFrame = noDecoder,
  ...study
}: StudyDescription & Read): Promise<ImageRecord[]> {
  const files = await makeStudy(study);
  const read = files.map(({ bytes, path }) => parseDicom(bytes, path, decodeFrame));
  return (await Promise.all(read)).flatMap((images) => images ?? []);
}

export function readImages(
  series: SeriesDescription,
  study: Omit<StudyDescription, 'series'> & Read = {},
): Promise<ImageRecord[]> {
  return readStudy({ ...study, series: [series] });
}

export async function readImage(...from: Parameters<typeof readImages>): Promise<ImageRecord> {
  const [image] = await readImages(...from);
  if (!image) throw new Error('The file was not read');
  return image;
}
