import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { byInstance } from './order.ts';
import { planeParts } from './planeParts.ts';

/** Suffixes that earlier versions gave whatever the order in which the files came. */
const STABLE = /#(set|rot|axis)$/;

/**
 * Earlier versions cut by plane what is now shown whole, and saved work under the parts. Gives for each part where
 * its images lie in `images`.
 */
export function legacySeriesOrder(
  series: SeriesRecord,
  images: ImageRecord[],
  stableOnly = false,
): Map<string, number[]> {
  const places = new Map(images.map((image, i) => [image, i]));
  const parts = planeParts(series).filter(({ uid }) => !stableOnly || STABLE.test(uid));
  return new Map(parts.map((part) => [part.uid, part.images.toSorted(byInstance).map((image) => places.get(image)!)]));
}
