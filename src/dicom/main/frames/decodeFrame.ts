import type { DecodedFrame, FrameInfo } from '../../../base/records/images.ts';
import { COMPRESSED, type Compression } from '../../file/syntaxes.ts';
import { decodeWith } from './codecs.ts';
import { readFrameHead } from './frameHead.ts';
import { decodeJpegLossless } from './jpegLossless.ts';
import { decodeRle } from './rle.ts';

/** Decodes one compressed frame. Fails when a part of it is missing or it is another picture than the file says. */
export async function decodeFrame(syntax: string, frame: Uint8Array, info: FrameInfo): Promise<DecodedFrame> {
  const compression = COMPRESSED.get(syntax);
  if (!compression) throw new Error(`Unsupported transfer syntax ${syntax}`);
  const asStored = { bitsPerSample: info.bitsAllocated, components: info.samples };
  if (compression === 'RLE') return { pixels: decodeRle(frame, info), ...asStored };
  checkHead(frame, info, compression);
  if (compression === 'JPEG lossless') return { pixels: decodeJpegLossless(frame, info.bitsAllocated), ...asStored };
  return decodeWith(compression, frame);
}

/** Before any memory is taken: a damaged frame may ask for all there is. */
function checkHead(frame: Uint8Array, info: FrameInfo, compression: Compression): void {
  const head = readFrameHead(frame);
  if (!head) throw new Error(`${compression}: the frame is damaged`);
  const { width, height, components, precision } = head;
  if (compression === 'JPEG' && precision !== 8)
    throw new Error(`JPEG: ${precision} bits per sample are not supported`);
  if (width !== info.cols || height !== info.rows || components !== info.samples || precision > info.bitsAllocated)
    throw new Error(
      `${compression}: the frame does not fit the header (${width} × ${height} × ${components}, ${precision} bit)`,
    );
}
