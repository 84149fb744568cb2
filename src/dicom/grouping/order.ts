import type { ImageRecord } from '../../base/records/images.ts';

/** The order in which images are scrolled. */
export function byInstance(a: ImageRecord, b: ImageRecord): number {
  return a.instanceNumber - b.instanceNumber || (a.sliceLocation ?? 0) - (b.sliceLocation ?? 0);
}

/**
 * Everything that is told from the first image, or numbered in order of appearance, starts from this order. Saved
 * work is kept under such numbers, and files arrive in any order.
 */
export function inFixedOrder(images: ImageRecord[]): ImageRecord[] {
  return images.toSorted(
    (a, b) =>
      a.instanceNumber - b.instanceNumber ||
      // UIDs of one maker count up in their last part, so the shorter one is the lower.
      a.sopUid.length - b.sopUid.length ||
      compare(a.sopUid, b.sopUid) ||
      a.frameIndex - b.frameIndex ||
      compare(a.filePath, b.filePath),
  );
}

function compare(a: string, b: string): number {
  return a < b ? -1 : Number(a > b);
}
