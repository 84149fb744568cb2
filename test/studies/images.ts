/** Made files as the program reads them. */
import type { DecodeFrame } from '../../src/dicom/frames.ts';
import { parseDicom } from '../../src/dicom/parseDicom.ts';
import type { ImageRecord } from '../../src/records/images.ts';
import { makeStudy, type SeriesDescription, type StudyDescription } from './study.ts';

export const noDecoder: DecodeFrame = () => Promise.reject(new Error('Nothing is compressed here'));

/** The images of one series with their pixels, frame by frame where the file describes its frames. */
export async function readImages(
  series: SeriesDescription,
  { decodeFrame = noDecoder, ...study }: Omit<StudyDescription, 'series'> & { decodeFrame?: DecodeFrame } = {},
): Promise<ImageRecord[]> {
  const files = await makeStudy({ ...study, series: [series] });
  const read = files.map(({ bytes, path }) => parseDicom(bytes, path, decodeFrame));
  return (await Promise.all(read)).flatMap((images) => images ?? []);
}

export async function readImage(...from: Parameters<typeof readImages>): Promise<ImageRecord> {
  const [image] = await readImages(...from);
  if (!image) throw new Error('The file was not read');
  return image;
}
