/**
 * Which images hold their pixels. A window keeps the headers of all open images, and the pixels of those that are
 * shown, were shown lately or are needed by a computation.
 */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { cachedPixelBytes } from '../../../dicom/painting/pixelBytes.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { readPixels } from './readPixels.ts';

/** Reads that run at once within one computation, so that few files lie in memory whole. */
const AT_ONCE = 8;
/** Fewer missing images than this come too fast for a progress line. */
const SHOW_PROGRESS_ABOVE = 60;
const PROGRESS_EVERY = 20;
/** After a file that can't be read. */
const READ_AGAIN_MS = 2000;
/** Bytes taken out of a dropped volume. More would stall the window; the other slices are read again when needed. */
const MOST_COPIED = 16_000_000;

type Values = Int16Array | Float32Array;
interface BuiltVolume {
  slices: readonly ImageRecord[];
  data: Values;
}

export const pixelCache = {
  bytes: 0,
  /** Counted in bytes of pixels. */
  budget: 1_200_000_000,
  /** In the order of their last use, the oldest first. */
  lru: new Set<ImageRecord>(),
  pinned: new Map<ImageRecord, number>(),
};

let readNo = 0;

export function isLoaded(image: ImageRecord): boolean {
  return !!(image.pixels || image.rgb);
}

/** Resolves once the image has its pixels or turned out to be unreadable; see `isLoaded` and `supported`. */
export function ensurePixels<I extends ImageRecord | null | undefined>(image: I): Promise<I> {
  if (!image?.supported || isLoaded(image)) return Promise.resolve(image);
  image.loading ??= startLoad(image);
  return image.loading as Promise<I>;
}

/** All frames of one file come with one read. */
function startLoad(image: ImageRecord): Promise<ImageRecord> {
  const group = (image.siblings ?? [image]).filter((frame) => !isLoaded(frame) && !frame.loading);
  if (!group.includes(image)) group.push(image);
  const load = readGroup(image, group).finally(() => {
    for (const frame of group) frame.loading = null;
  });
  for (const frame of group) frame.loading = load;
  return load;
}

async function readGroup(image: ImageRecord, group: ImageRecord[]): Promise<ImageRecord> {
  const read = await readPixels(image).catch((error: Error) => {
    for (const frame of group) if (!isLoaded(frame)) Object.assign(frame, { supported: false, error: error.message });
    return group;
  });
  if (!read) {
    Object.assign(image, { supported: false, away: true });
    // A network or a stick may come back.
    setTimeout(() => {
      Object.assign(image, { supported: true, away: false });
      for (const viewport of app.viewports) if (viewport.image === image) viewport.draw();
    }, READ_AGAIN_MS);
    return image;
  }
  for (const frame of read.filter(isLoaded)) {
    viewerEvents.emit('pixelsRead', frame);
    keep(frame);
  }
  evictPixels();
  return image;
}

function keep(image: ImageRecord): void {
  if (pixelCache.lru.has(image)) return;
  pixelCache.lru.add(image);
  pixelCache.bytes += cachedPixelBytes(image);
}

export function touchPixels(image: ImageRecord): void {
  if (pixelCache.lru.delete(image)) pixelCache.lru.add(image);
}

const shownImages = () => new Set(app.viewports.map((viewport) => viewport.image));

/** A soft limit: what is shown or pinned stays, even when it alone is too much. */
export function evictPixels(): void {
  if (pixelCache.bytes <= pixelCache.budget) return;
  const shown = shownImages();
  for (const image of pixelCache.lru) {
    if (pixelCache.bytes <= pixelCache.budget) return;
    if (!shown.has(image) && !pixelCache.pinned.has(image)) forgetPixels(image);
  }
}

/** Takes an image's pixels away; they are read again when next needed. */
export function forgetPixels(image: ImageRecord): void {
  if (pixelCache.lru.delete(image)) pixelCache.bytes -= cachedPixelBytes(image);
  image.pixels = undefined;
  image.rgb = undefined;
  image.rawPixels = undefined;
  image.shared = null;
}

/** Runs a computation with all its images in memory. */
export async function withPinned<T>(images: readonly ImageRecord[], work: () => T | Promise<T>): Promise<T> {
  const { pinned } = pixelCache;
  for (const image of images) pinned.set(image, (pinned.get(image) ?? 0) + 1);
  try {
    await readAll(images);
    return await work();
  } finally {
    for (const image of images) {
      const left = pinned.get(image)! - 1;
      if (left) pinned.set(image, left);
      else pinned.delete(image);
    }
    // The computation may have replaced pixels.
    pixelCache.bytes = 0;
    for (const image of pixelCache.lru) pixelCache.bytes += cachedPixelBytes(image);
    evictPixels();
  }
}

async function readAll(images: readonly ImageRecord[]): Promise<void> {
  const missing = images.filter((image) => image.supported && !isLoaded(image)).length;
  const progress = missing > SHOW_PROGRESS_ABOVE ? Progress : undefined;
  const task = progress ? `read:${++readNo}` : '';
  let next = 0;
  const readOn = async () => {
    while (next < images.length) {
      if (next % PROGRESS_EVERY === 0) progress?.set(task, 'Чтение снимков', next, images.length);
      await ensurePixels(images[next++]);
    }
  };
  try {
    await Promise.all(Array.from({ length: AT_ONCE }, readOn));
  } finally {
    progress?.drop(task);
  }
}

/** The slices of a volume read their values from its buffer, so that they don't lie in memory twice. */
export function shareVolume({ slices, data, rows, cols, measured }: Volume): void {
  if (measured) return;
  const sliceValues = rows * cols;
  slices.forEach((image, k) => {
    const { pixels } = image;
    if (pixels?.constructor !== data.constructor || pixels.length !== sliceValues) return;
    // Corrected and computed pixels can't be read again.
    if (image.rawPixels || image.motion || !image.filePath) return;
    if (pixelCache.lru.delete(image)) pixelCache.bytes -= pixels.byteLength;
    image.pixels = data.subarray(k * sliceValues, (k + 1) * sliceValues);
    image.shared = data;
  });
}

/** Slices that are in use, or still fit, keep a copy of their own. */
function releaseShared(volume: BuiltVolume): void {
  const shown = shownImages();
  const room = Math.min(pixelCache.budget, pixelCache.bytes + MOST_COPIED);
  for (const image of volume.slices) {
    if (image.shared !== volume.data) continue;
    image.shared = null;
    const { pixels } = image;
    const fits = pixelCache.bytes + (pixels?.byteLength ?? 0) <= room;
    if (pixels && (fits || shown.has(image) || pixelCache.pinned.has(image))) {
      image.pixels = pixels.slice();
      keep(image);
    } else image.pixels = undefined;
  }
}

/** Voxel buffers exist only for series on the screen. */
export function dropUnusedVolumes(): void {
  const shown = new Set(app.viewports.flatMap(({ series, fusion }) => [series, fusion?.series]));
  const dropped = (series: SeriesRecord) => series.volume && !shown.has(series);
  for (const series of app.studies.flatMap((study) => study.series).filter(dropped)) dropVolume(series);
}

export function dropVolume(series: SeriesRecord): void {
  if (series.volume) releaseShared(series.volume);
  series.volume = null;
}
