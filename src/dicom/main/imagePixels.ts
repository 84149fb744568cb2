/** Decodes the one image of a file for a page. */
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import type { DecodableImage } from '../../base/records/images.ts';
import { openDataSet } from '../file/dataSet.ts';
import type { DecodeFrame } from '../pixels/frames.ts';
import { decodeInto } from '../pixels/pixels.ts';
import { isFrameInfo } from './frames/frameInfo.ts';

const ROOM = 8 * 2 ** 20;
/** Slices are read into the same place one after another: the memory of thousands would pile up before it is freed. */
let room: Uint8Array | undefined;

function readWhole(file: string): Uint8Array {
  const descriptor = openSync(file, 'r');
  try {
    const { size } = fstatSync(descriptor);
    if (size <= ROOM) room ??= new Uint8Array(ROOM);
    const bytes = size <= ROOM ? room! : new Uint8Array(size);
    let end = 0;
    // A network may give less at once than was asked for.
    for (let read = 1; read && end < size; end += read) read = readSync(descriptor, bytes, end, size - end, end);
    return bytes.subarray(0, end);
  } finally {
    closeSync(descriptor);
  }
}

const decode: DecodeFrame = async (syntax, frame, info) => {
  if (!isFrameInfo(info)) throw new Error('bad frame info');
  const { decodeFrame } = await import('./frames/decodeFrame.ts');
  return decodeFrame(syntax, frame, info);
};

/** What decoding changed in the image, a failure included; null when the file can't be read. */
export async function imagePixels(file: string, image: DecodableImage): Promise<Partial<DecodableImage> | null> {
  let bytes: Uint8Array;
  try {
    bytes = readWhole(file);
  } catch {
    return null;
  }
  const before: Partial<DecodableImage> = { ...image };
  await decodeInto(await openDataSet(bytes), [image], decode);
  const isNew = ([key, value]: [string, unknown]) => value !== before[key as keyof DecodableImage];
  return Object.fromEntries(Object.entries(image).filter(isNew));
}
