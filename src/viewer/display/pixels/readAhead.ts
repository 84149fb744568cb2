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
  for (const at of placesFrom(scroll, stack.count, farthest(image))) {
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

/** The slices to have, the most wanted first. */
function placesFrom({ index, direction }: Scroll, count: number, far: number): number[] {
  const places: number[] = [];
  const add = (at: number) => {
    if (at >= 0 && at < count) places.push(at);
  };
  if (direction) {
    for (let distance = 1; distance <= far; distance++) add(index + distance * direction);
    for (let distance = 1; distance <= NEAR; distance++) add(index - distance * direction);
    return places;
  }
  for (let distance = 1; distance <= 2 * NEAR; distance++) {
    add(index + distance);
    add(index - distance);
  }
  // At an end of the stack all of them lie on one side.
  return places.slice(0, 2 * NEAR);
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
