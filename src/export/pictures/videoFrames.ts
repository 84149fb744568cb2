/** Which slices a video shows, and how large. */
import type { SliceStack } from '../../base/records/volumes.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { T } from '../../i18n/language.ts';

/** Indices of slices, both included. */
export type SliceRange = readonly [first: number, last: number];

/** Why there is no video: one frame of a film would pass for the whole. Empty for any other series. */
export function refusedFilm({ count, get }: Pick<SliceStack, 'count' | 'get'>): string {
  const film = count === 1 && frameText(get(0));
  return film ? `${T('Видео из одного кадра не записано')}: ${film}` : '';
}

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
