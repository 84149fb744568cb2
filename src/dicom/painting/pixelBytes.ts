import type { ImageRecord } from '../../base/records/images.ts';

/** How much memory the values of an image take. */
export function cachedPixelBytes({ pixels, rgb, rawPixels }: ImageRecord): number {
  const own = (pixels ?? rgb)?.byteLength ?? 0;
  return own + (rawPixels && rawPixels.buffer !== pixels?.buffer ? rawPixels.byteLength : 0);
}
