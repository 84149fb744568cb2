/** The key images that a page sends for a document. They are encoded anew, so that only pixels get into the file. */
import { setImmediate as nextTurn } from 'node:timers/promises';
import loadCodec, { type JpegCodec } from '@cornerstonejs/codec-libjpeg-turbo-8bit/wasmjs';
import { readFrameHead } from '../../../dicom/main/frames/frameHead.ts';
import { cut, fieldsOf } from '../../main/cleanParts.ts';
import { isJpegAddress, MOST_FRAMES } from '../frameLimits.ts';

export interface Picture {
  jpeg: Buffer;
  width: number;
  height: number;
  caption: string;
}

const LONGEST = { address: 1_400_000, side: 960, caption: 350 };
const QUALITY = 85;

function encodeAnew({ JPEGDecoder, JPEGEncoder }: JpegCodec, bytes: Buffer): Buffer {
  const [decoder, encoder] = [new JPEGDecoder(), new JPEGEncoder()];
  try {
    decoder.getEncodedBuffer(bytes.length).set(bytes);
    decoder.decode();
    // A copy: the codec's memory may move when the encoder takes its room.
    const pixels = Uint8Array.from(decoder.getDecodedBuffer());
    encoder.getDecodedBuffer(decoder.getFrameInfo()).set(pixels);
    encoder.setQuality(QUALITY);
    encoder.encode();
    return Buffer.from(encoder.getEncodedBuffer());
  } finally {
    decoder.delete();
    encoder.delete();
  }
}

function readPicture(codec: JpegCodec, frame: unknown): Picture | null {
  const { image, caption } = fieldsOf(frame);
  if (typeof image !== 'string' || image.length > LONGEST.address || !isJpegAddress(image)) return null;
  const bytes = Buffer.from(image.slice(image.indexOf(',') + 1), 'base64');
  const { width = 0, height = 0 } = readFrameHead(bytes) ?? {};
  if (Math.min(width, height) < 1 || Math.max(width, height) > LONGEST.side) return null;
  try {
    return { jpeg: encodeAnew(codec, bytes), width, height, caption: cut(caption, LONGEST.caption) };
  } catch {
    return null;
  }
}

/** Null when one of them is no sound picture. */
export async function readPictures(frames: unknown): Promise<Picture[] | null> {
  const list = frames ?? [];
  if (!Array.isArray(list) || list.length > MOST_FRAMES) return null;
  if (!list.length) return [];
  const codec = await loadCodec();
  const pictures: Picture[] = [];
  for (const frame of list) {
    const picture = readPicture(codec, frame);
    if (!picture) return null;
    pictures.push(picture);
    await nextTurn();
  }
  return pictures;
}
