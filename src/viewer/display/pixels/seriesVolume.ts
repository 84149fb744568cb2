/** The one way to a series' volume in a window. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { buildVolumeAsync, volumeForPlanes } from '../../../volumes/buildVolume.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { dropUnusedVolumes, shareVolume, withPinned } from './pixelCache.ts';

/** Whoever asks meanwhile waits for the same buffer. */
const building = new WeakMap<SeriesRecord, Promise<Volume | null>>();

/**
 * Reads the slices and builds the volume without stalling the window. Null when the series makes none, or when it is
 * no longer wanted once its slices are read. Fails when a slice can't be read or the memory is too small.
 */
export async function seriesVolume(
  series: SeriesRecord,
  stillWanted = () => true,
  begun = () => {},
): Promise<Volume | null> {
  const geometry = volumeGeometry(series);
  if (!geometry) return null;
  if (series.volume) return series.volume;
  return withPinned(geometry.slices, () => {
    if (!stillWanted()) return null;
    const volume = build(series);
    begun();
    return volume;
  });
}

/**
 * For thin standard planes: they don't wait until the slices are copied into the volume, which takes longer than to
 * show them. Otherwise like `seriesVolume`.
 */
export function seriesVolumeForPlanes(series: SeriesRecord, stillWanted = () => true): Promise<Volume | null> {
  return new Promise((resolve, reject) => {
    const whole = seriesVolume(series, stillWanted, () => {
      const begun = volumeForPlanes(series);
      if (begun) resolve(begun);
    });
    whole.then(resolve, reject);
  });
}

async function buildShared(series: SeriesRecord): Promise<Volume | null> {
  const volume = await buildVolumeAsync(series);
  if (volume) shareVolume(volume);
  return volume;
}

function build(series: SeriesRecord): Volume | Promise<Volume | null> {
  const ready = series.volume ?? building.get(series);
  if (ready) return ready;
  // Volumes of series that no viewport shows make room first.
  dropUnusedVolumes();
  const volume = buildShared(series).finally(() => building.delete(series));
  building.set(series, volume);
  return volume;
}
