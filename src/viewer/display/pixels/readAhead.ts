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
const FAR = 16;
/** As many as the main process decodes, and some more: its threads would stand idle while their answers are on the way. */
const atOnce = () => (navigator.hardwareConcurrency || 4) + 3;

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
  else if (index !== scroll.index) scroll.direction = directionOf(index - scroll.index, index, stack.count);
  Object.assign(scroll, { stack, index });
  const isSlice = (at: number) => at >= 0 && at < stack.count;
  const places = scroll.direction
    ? placesAlong(index, scroll.direction, farthest(image)).filter(isSlice)
    : placesAround(index)
        .filter(isSlice)
        .slice(0, 2 * NEAR);
  for (const at of places) {
    const next = stack.get(at);
    if (next?.supported && !isLoaded(next) && !next.loading) scroll.wanted.push(next);
  }
  readNext();
}

/** From an end of the stack the scroll can only turn. */
function directionOf(moved: number, index: number, count: number): -1 | 1 {
  if (index === 0) return 1;
  return index === count - 1 || moved < 0 ? -1 : 1;
}

/** The viewports together fill no more than half of the cache, or they would push out each other's slices. */
function farthest(image: ImageRecord): number {
  const room = pixelCache.budget / 2 / app.viewports.length;
  return Math.min(FAR, Math.max(NEAR, Math.floor(room / cachedPixelBytes(image))));
}

const upTo = (count: number) => Array.from({ length: count }, (_, i) => i + 1);

function placesAlong(index: number, direction: -1 | 1, far: number): number[] {
  return [
    ...upTo(far).map((distance) => index + distance * direction),
    ...upTo(NEAR).map((distance) => index - distance * direction),
  ];
}

/** At an end of the stack all of them lie on one side. */
const placesAround = (index: number) => upTo(2 * NEAR).flatMap((distance) => [index + distance, index - distance]);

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
