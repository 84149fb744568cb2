/** Statistics over several slices. They are told for all voxels of a shape or not at all. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { isLoaded, withPinned } from '../../display/pixels/pixelCache.ts';
import { redrawOthers } from '../../display/redraw.ts';
import type { RegionStats } from '../shapes/regions/regionStats.ts';

export type VoxelStats = Omit<RegionStats, 'values'>;

export function pooled(parts: readonly (VoxelStats | null)[]): VoxelStats {
  let [n, sum, squares, min, max] = [0, 0, 0, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const part of parts) {
    if (!part?.n) continue;
    n += part.n;
    sum += part.mean * part.n;
    squares += (part.sd ** 2 + part.mean ** 2) * part.n;
    [min, max] = [Math.min(min, part.min), Math.max(max, part.max)];
  }
  if (!n) return { n, mean: 0, sd: 0, min: 0, max: 0 };
  const mean = sum / n;
  return { n, mean, sd: Math.sqrt(Math.max(0, squares / n - mean * mean)), min, max };
}

/** What a shape measures on one stored image. */
export type SliceCount = readonly [image: ImageRecord, count: () => VoxelStats | null];

interface Counted {
  stats: VoxelStats | null;
  pixels: WeakRef<object> | undefined;
  /** Maps are computed anew and phases corrected for motion, also while their pixels are away. */
  state: string;
}

const stateOf = ({ perfRevision, motion }: ImageRecord) => `${perfRevision}|${!!motion}`;

/**
 * Gives the function that tells the statistics of one shape, or null while a slice has not been counted. Each slice's
 * numbers outlast its pixels in the cache; slices that were never in memory are read, once.
 */
export function voxelCounter(slices: readonly SliceCount[]): () => VoxelStats | null {
  const counted = new Map<ImageRecord, Counted>();
  const asked = new Set<ImageRecord>();

  function isCounted([image, count]: SliceCount): boolean {
    const { pixels } = image;
    const known = counted.get(image);
    if (known?.state === stateOf(image) && (!pixels || known.pixels?.deref() === pixels)) return true;
    if (!isLoaded(image)) return false;
    counted.set(image, { stats: count(), pixels: pixels && new WeakRef(pixels), state: stateOf(image) });
    asked.delete(image);
    return true;
  }

  async function read(missing: SliceCount[]): Promise<void> {
    const images = missing.map(([image]) => image);
    for (const image of images) asked.add(image);
    await withPinned(images, () => missing.forEach(isCounted));
    redrawOthers(null);
  }

  return () => {
    const missing = slices.filter((slice) => !isCounted(slice));
    if (!missing.length) return pooled([...counted.values()].map(({ stats }) => stats));
    const unread = missing.filter(([image]) => image.supported && !asked.has(image));
    if (unread.length) void read(unread);
    return null;
  };
}
