/** Which slices a video shows, and how large. */

/** Indices of slices, both included. */
export type SliceRange = readonly [first: number, last: number];

const LONGEST_SIDE = 1280;
const CLIP_SLICES = 61;

/** Even sides, as encoders want them; never enlarged. */
export function fitVideo(width: number, height: number): [width: number, height: number] {
  const k = Math.min(1, LONGEST_SIDE / Math.max(width, height));
  const even = (side: number) => Math.max(2, Math.round((side * k) / 2) * 2);
  return [even(width), even(height)];
}

/** The shown slice is in the middle, unless the series ends first. */
export function clipRange(count: number, index: number): SliceRange {
  const first = Math.max(0, Math.min(count - CLIP_SLICES, index - (CLIP_SLICES - 1) / 2));
  return [first, Math.min(count, first + CLIP_SLICES) - 1];
}
