/** The records of a file's images for a page, read from as little of the file as tells them. */
import type { ImageRecord } from '../../base/records/images.ts';
import { parseDicom } from '../parseDicom.ts';
import { type FilePiece, filePieces } from './filePieces.ts';

/** None when the file holds no picture, null when it can't be read. */
export async function imageHeaders(file: string): Promise<ImageRecord[] | null> {
  try {
    for (const piece of filePieces(file)) {
      const images = await imagesIn(piece, file);
      if (images) return images;
    }
    return [];
  } catch {
    return null;
  }
}

const noPixels = () => Promise.reject(new Error('Only the header is read here'));

async function imagesIn({ bytes, rest }: FilePiece, file: string): Promise<ImageRecord[] | undefined> {
  // Whatever is wrong with one file must not stop a folder.
  const found = await parseDicom(bytes, file, noPixels, { pixels: false, rest }).catch(() => undefined);
  // The list of siblings holds itself, which no message can. The page knows them by their common file.
  return found && [found].flat().map(({ siblings: _, ...image }) => image);
}
