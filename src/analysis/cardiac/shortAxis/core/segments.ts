/** The 16 segments of the left ventricle after the American Heart Association, without the apical cap. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import type { Point } from '../../shared/view.ts';
import { gridToPatient, NO_CROP } from './gridSpace.ts';
import { angleFrom, type SliceMarks, wrapAngle } from './sliceMarks.ts';

const NSEG = 16;

/** By segment number, so index 0 is empty; NaN where there is no value. */
export type SegmentValues = number[];

/** `phi` is the angle from the middle of the septum in degrees, negative towards the anterior wall. */
export function segmentOf(ring: number, phi: number): number {
  if (ring === 2) return [16, 13, 14, 15, 16][Math.floor((phi + 225) / 90)]!;
  return [6, 1, 2, 3, 4, 5, 5][Math.floor((phi + 180) / 60)]! + 6 * ring;
}

/** Base, middle and apex are thirds of the slices. */
export const ringOf = (place: number, slices: number): number => Math.min(2, Math.floor((3 * place) / slices));

export const rayAngle = (ray: number, rays: number): number => ((ray + 0.5) / rays) * 2 * Math.PI;

/**
 * Gives the segment of a direction in the grid, from the marks of the slices between base and apex. Nothing when the
 * right ventricle touches the left one on none of them.
 */
export function segmentFinder(slices: readonly { marks: SliceMarks | undefined; image: PlacedImage }[]) {
  const marked = slices.flatMap(({ marks, image }) =>
    marks?.ins ? [{ ...(marks as Required<SliceMarks>), image }] : [],
  );
  const middle = marked[marked.length >> 1];
  if (!middle) return undefined;
  const sum = (part: (angle: number) => number) => marked.reduce((total, { mid }) => total + part(mid), 0);
  const septum = Math.atan2(sum(Math.sin), sum(Math.cos));
  const backwards = (point: Point) => gridToPatient(middle.image, NO_CROP, point)[1];
  const firstIsAnterior = backwards(middle.ins[0]) < backwards(middle.ins[1]);
  const towardsFirst = wrapAngle(angleFrom(middle.c, middle.ins[0]) - middle.mid);
  const sign = (firstIsAnterior ? towardsFirst : -towardsFirst) < 0 ? 1 : -1;
  return (ring: number, angle: number) => segmentOf(ring, (wrapAngle(sign * (angle - septum)) * 180) / Math.PI);
}

/** Collects values by segment. */
export function segmentMeans() {
  const sums = new Array<number>(NSEG + 1).fill(0);
  const counts = [...sums];
  return {
    add(segment: number, value: number): void {
      sums[segment]! += value;
      counts[segment]!++;
    },
    means: (): SegmentValues => sums.map((sum, segment) => sum / counts[segment]!),
  };
}
