import { clamp } from '../../../base/numbers.ts';

const CLIP = 32_635;
const BIAS = 0x84;

/** G.711 µ-law as it is transmitted, one byte a sample. */
export function pack(samples: Float32Array): Uint8Array {
  return Uint8Array.from(samples, (sample) => {
    const value = Math.round(clamp(sample || 0, -1, 1) * CLIP);
    const magnitude = Math.abs(value) + BIAS;
    // The place of the highest set bit, counted from bit 7.
    const exponent = 24 - Math.clz32(magnitude);
    const mantissa = (magnitude >> (exponent + 3)) & 0x0f;
    return ~((value < 0 ? 0x80 : 0) | (exponent << 4) | mantissa);
  });
}
