import { Decoder } from 'jpeg-lossless-decoder-js';

/** Bytes that a complete frame may lack at its end: the closing marker. */
const SLACK = 2;

const MARKER_BITS = 8;

class LosslessDecoder extends Decoder {
  constructor(bytesPerSample: number) {
    super(null, bytesPerSample);
    // The package counts nine bits for a marker, and so loses the last sample of data that fill their last byte.
    let markerBits = 0;
    Object.defineProperty(this, 'markerIndex', {
      get: () => markerBits,
      set: (bits: number) => {
        markerBits = Math.min(bits, MARKER_BITS);
      },
    });
  }

  /** The package keeps the half of an odd sum and later rounds it to the wrong side. */
  override select7(component?: number): number {
    return Math.floor(super.select7(component));
  }
}

/** The samples in the file's own width, the colours of a pixel side by side. Fails when some are missing. */
export function decodeJpegLossless(frame: Uint8Array, bitsAllocated: number): Uint8Array {
  const decoder = new LosslessDecoder(bitsAllocated === 8 ? 1 : 2);
  const pixels = decoder.decompress(frame.buffer, frame.byteOffset, frame.length);
  // The package goes on with zeros where the data end, and stops in silence where they are damaged.
  if (decoder.yLoc < decoder.yDim || decoder.stream.index > frame.length + SLACK)
    throw new Error('JPEG lossless: the frame is cut short');
  // After a restart it still predicts from the row before it.
  if (decoder.restartInterval && decoder.selection > 1)
    throw new Error('JPEG lossless: restarts are not supported with this prediction');
  return new Uint8Array(pixels);
}
