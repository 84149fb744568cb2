/** The records of a file's images for a page, read from as little of the file as tells them. */
import type { ImageRecord } from '../../records/images.ts';
import { parseDicom } from '../parseDicom.ts';
import { filePieces } from './filePieces.ts';

const noPixels = () => Promise.reject(new Error('Only the header is read here'));

/** None when the file can't be read or holds no picture. */
export async function imageHeaders(file: string): Promise<ImageRecord[]> {
  try {
    for (const { bytes, rest } of filePieces(file)) {
      const found = await parseDicom(bytes, file, noPixels, { pixels: false, rest });
      // The list of siblings holds itself, which no message can. The page knows them by their common file.
      if (found) return [found].flat().map(({ siblings: _, ...image }) => image);
    }
  } catch {
    // Whatever is wrong with one file must not stop a folder.
  }
  return [];
}
