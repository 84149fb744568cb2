/** CT reconstructions that were stored one after another as one series. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { add, distance, dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import { upperMedian } from './lists.ts';
import { byInstance } from './order.ts';
import type { StackPart } from './repeats.ts';

/** Images of a series that may hold several blocks, and of each block. */
const LEAST_IMAGES = 20;
const LEAST_BLOCK = 10;
const MOST_CUTS = 3;
/** Millimetres. */
const NO_STEP = 0.001;

export function ctBlocks(part: StackPart): StackPart[] {
  const images = part.images.toSorted(byInstance);
  if (images.length < LEAST_IMAGES || images.some((image) => !image.position) || isOneVolume(images)) return [part];
  const cuts = findCuts(images);
  if (!cuts.length || cuts.length > MOST_CUTS) return [part];
  const blocks = [0, ...cuts].map((start, i) => images.slice(start, cuts[i]));
  if (blocks.some((block) => block.length < LEAST_BLOCK)) return [part];
  return blocks.map((block, j) => ({ images: block, kind: 'block', label: `блок ${j + 1}/${blocks.length}` }));
}

/** Where the even steps of a stack are broken by a jump. Nothing when the steps are uneven elsewhere. */
function findCuts(images: ImageRecord[]): number[] {
  const steps = images.slice(1).map(({ position }, i) => add(position!, images[i]!.position!, -1));
  const typical = [0, 1, 2].map((axis) => upperMedian(steps.map((step) => step[axis]!))) as Vector;
  const length = Math.hypot(...typical);
  if (length < NO_STEP) return [];
  const cuts: number[] = [];
  for (const [i, step] of steps.entries()) {
    const off = distance(step, typical);
    if (off > Math.max(3 * length, 5)) cuts.push(i + 1);
    // Missing slices leave a gap in one stack.
    else if (off > Math.max(0.1 * length, 0.02)) return [];
  }
  return cuts;
}

/** One even stack, in whatever order it was taken. */
function isOneVolume(images: ImageRecord[]): boolean {
  const normal = images[0] && normalOf(images[0]);
  if (!normal) return true;
  const slices = images
    .map(({ position }) => ({ position: position!, depth: dot(position!, normal) }))
    .sort((a, b) => a.depth - b.depth);
  const gaps = slices.slice(1).map((slice, i) => slice.depth - slices[i]!.depth);
  const typical = upperMedian(gaps);
  return gaps.every((gap, i) => {
    const shift = distance(slices[i + 1]!.position, add(slices[i]!.position, normal, gap));
    return gap >= NO_STEP && gap >= 0.9 * typical && gap <= 1.1 * typical && shift <= 0.1 * typical;
  });
}
