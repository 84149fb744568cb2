/** The records of a file's images for a page, read from as little of the file as tells them. */
import type { FileImages, ImageRecord } from '../../base/records/images.ts';
import { parseDicom, withoutImage } from '../parseDicom.ts';
import { type FilePiece, filePieces } from './filePieces.ts';

export async function imageHeaders(file: string): Promise<FileImages> {
  try {
    let last: Uint8Array | undefined;
    for (const piece of filePieces(file)) {
      const images = await imagesIn(piece, file);
      if (images) return images;
      last = piece.bytes;
    }
    const rest = last && (await withoutImage(last, file).catch(() => undefined));
    return typeof rest === 'object' ? [rest] : (rest ?? []);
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
