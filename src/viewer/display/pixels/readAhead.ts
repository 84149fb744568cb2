/** Reads the slices that the doctor is about to scroll to, so that their pixels are there in time. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { cachedPixelBytes } from '../../../dicom/painting/pixelBytes.ts';
import { app } from '../app.ts';
import { perViewport } from '../perViewport.ts';
import type { Viewport } from '../viewport.ts';
import { ensurePixels, isLoaded, pixelCache } from './pixelCache.ts';

/** On both sides of the slice, since the scroll may turn. */
const NEAR = 3;
/** In the direction of the scroll, when the pixels are small enough. */
const FAR = 8;
/** Of the main process's threads, one fewer than the processors, one stays free for the slice that is waited for. */
const atOnce = () => Math.max(1, (navigator.hardwareConcurrency || 4) - 2);

interface Scroll {
  stack?: SliceStack;
  index: number;
  /** 0 until the stack has been scrolled. */
  direction: -1 | 0 | 1;
  /** The slices to read next. Each frame replaces them: those of a place that the doctor has left are not read. */
  wanted: ImageRecord[];
}

const scrollOf = perViewport((): Scroll => ({ index: 0, direction: 0, wanted: [] }));
let reading = 0;

/** For a viewport whose own slice has its pixels. */
export function readAhead(viewport: Viewport): void {
  const { stack, index, image } = viewport;
  const scroll = scrollOf(viewport);
  scroll.wanted = [];
  // Resliced images are computed, not read.
  if (!stack || stack.plane || !image) return;
  if (stack !== scroll.stack) scroll.direction = 0;
  else if (index !== scroll.index) scroll.direction = index > scroll.index ? 1 : -1;
  Object.assign(scroll, { stack, index });
  for (const distance of distances(scroll.direction, farthest(image))) {
    const at = index + distance;
    if (at < 0 || at >= stack.count) continue;
    const next = stack.get(at);
    if (next?.supported && !isLoaded(next) && !next.loading) scroll.wanted.push(next);
  }
  readNext();
}

/** The viewports together fill no more than half of the cache, or they would push out each other's slices. */
function farthest(image: ImageRecord): number {
  const room = pixelCache.budget / 2 / app.viewports.length;
  return Math.min(FAR, Math.max(NEAR, Math.floor(room / cachedPixelBytes(image))));
}

function distances(direction: Scroll['direction'], far: number): number[] {
  const near = Array.from({ length: NEAR }, (_, i) => i + 1);
  if (!direction) return near.flatMap((distance) => [distance, -distance]);
  const ahead = Array.from({ length: far }, (_, i) => (i + 1) * direction);
  return [...ahead, ...near.map((distance) => -distance * direction)];
}

function readNext(): void {
  while (reading < atOnce()) {
    const next = nextWanted();
    if (!next) return;
    reading++;
    void ensurePixels(next).finally(() => {
      reading--;
      readNext();
    });
  }
}

/** Of the viewport that has the most left to read, so that they all get their turn. */
function nextWanted(): ImageRecord | undefined {
  const lists = app.viewports.map((viewport) => scrollOf(viewport).wanted);
  return lists.sort((a, b) => b.length - a.length)[0]?.shift();
}
