/** DICOM's own compression: runs of equal bytes, one segment for each byte of a pixel. */
import type { FrameInfo } from '../../../base/records/images.ts';

const HEAD = 64;

/** Fails when the frame doesn't hold every pixel: a missing part would look like a measured 0. */
export function decodeRle(frame: Uint8Array, { rows, cols, bitsAllocated, samples }: FrameInfo): Uint8Array {
  const size = bitsAllocated / 8;
  const planes = samples * size;
  if (frame.length < HEAD) throw new Error('RLE: the frame is cut short');
  const head = new DataView(frame.buffer, frame.byteOffset, HEAD);
  const segments = head.getUint32(0, true);
  if (segments < planes) throw new Error(`RLE: ${segments} segments instead of ${planes}`);
  const pixels = new Uint8Array(rows * cols * planes);
  for (let plane = 0; plane < planes; plane++) {
    const from = head.getUint32(4 * (plane + 1), true);
    const to = plane + 1 < segments ? head.getUint32(4 * (plane + 2), true) : frame.length;
    // The highest byte comes first, but belongs last.
    const byte = size - 1 - (plane % size);
    const first = Math.floor(plane / size) * size + byte;
    unpack(frame.subarray(from, to), pixels, first, planes);
  }
  return pixels;
}

/** Fills every `step`-th byte, beginning with `first`. */
function unpack(segment: Uint8Array, pixels: Uint8Array, first: number, step: number): void {
  let at = 0;
  let next = first;
  while (next < pixels.length && at < segment.length) {
    const control = segment[at++]!;
    if (control === 128) continue;
    if (control < 128) {
      const end = Math.min(at + control + 1, segment.length);
      for (; at < end && next < pixels.length; next += step) pixels[next] = segment[at++]!;
    } else if (at < segment.length) {
      const value = segment[at++]!;
      for (let left = 257 - control; left > 0 && next < pixels.length; left--, next += step) pixels[next] = value;
    }
  }
  if (next < pixels.length) throw new Error('RLE: the frame is cut short');
}
