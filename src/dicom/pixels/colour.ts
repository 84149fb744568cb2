/** Colour frames as red, green, blue and 255. */
import type { PixelFormat } from './frames.ts';

/** `ybr`: the samples are brightness and two colour differences, over the full range of a byte. */
export function colourPixels(frame: Uint8Array, count: number, format: PixelFormat, ybr: boolean): Uint8ClampedArray {
  const rgb = new Uint8ClampedArray(count * 4);
  const [next, plane] = format.planar ? [1, count] : [3, 1];
  for (let i = 0; i < count; i++) {
    const at = i * next;
    let first = frame[at]!;
    let second = frame[at + plane]!;
    let third = frame[at + 2 * plane]!;
    if (format.sharedColour) {
      const pair = (i >> 1) * 4;
      first = frame[pair + (i & 1)]!;
      second = frame[pair + 2]!;
      third = frame[pair + 3]!;
    }
    if (ybr || format.sharedColour) {
      const blue = second - 128;
      const red = third - 128;
      rgb[i * 4] = first + 1.402 * red;
      rgb[i * 4 + 1] = first - 0.344136 * blue - 0.714136 * red;
      rgb[i * 4 + 2] = first + 1.772 * blue;
    } else {
      rgb[i * 4] = first;
      rgb[i * 4 + 1] = second;
      rgb[i * 4 + 2] = third;
    }
    rgb[i * 4 + 3] = 255;
  }
  return rgb;
}
