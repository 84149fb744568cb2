/** Where the overlay lies on the viewport's image, by the scanner's patient coordinates. */
import { centreOf, normalOf } from '../../base/geometry/imagePlane.ts';
import { add, dot } from '../../base/geometry/vectors.ts';
import { clamp } from '../../base/numbers.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../base/records/points.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import { matchingSlicePlanes, nearestLevel, placeOf, sliceThrough } from '../../viewer/display/spaces.ts';

/** Carries the overlay's point (x, y) to the base image's (a·x + c·y + e, b·x + d·y + f). */
export type OverlayMapping = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

/** Without patient geometry on both sides, the overlay is fitted into the middle of the base. */
export function mapping(base: ImageRecord, ov: ImageRecord): OverlayMapping {
  if (!(base.position && base.rowDir && base.colDir && ov.position && ov.rowDir && ov.colDir)) {
    const k = Math.min(base.cols / ov.cols, base.rows / ov.rows);
    return [k, 0, 0, k, (base.cols - ov.cols * k) / 2, (base.rows - ov.rows * k) / 2];
  }
  const { rowDir, colDir } = ov;
  const between = add(ov.position, base.position, -1);
  const onto = (axis: Vector, spacing: number) => {
    const perColumn = ((ov.colSpacing || 1) * dot(rowDir, axis)) / spacing;
    const perRow = ((ov.rowSpacing || 1) * dot(colDir, axis)) / spacing;
    // Positions name the centre of the first pixel, which is drawn at (0.5, 0.5).
    return [perColumn, perRow, dot(between, axis) / spacing - (perColumn + perRow) / 2 + 0.5] as const;
  };
  const [a, c, e] = onto(base.rowDir, base.colSpacing || 1);
  const [b, d, f] = onto(base.colDir, base.rowSpacing || 1);
  return [a, b, c, d, e, f];
}

/** The mapping followed by a shift in base pixels, and then by a change of scale. */
export function shifted([a, b, c, d, e, f]: OverlayMapping, dx: number, dy: number, k = 1): OverlayMapping {
  return [k * a, k * b, k * c, k * d, k * (e + dx), k * (f + dy)];
}

/** The mapping followed by a turn around a point. */
export function turned([a, b, c, d, e, f]: OverlayMapping, degrees: number, [x, y]: ImagePoint): OverlayMapping {
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)];
  const turn = (right: number, down: number) => [cos * right - sin * down, sin * right + cos * down] as const;
  const [moved, lowered] = turn(e - x, f - y);
  return [...turn(a, b), ...turn(c, d), moved + x, lowered + y];
}

/** The viewport's place in its own stack. */
interface Shown {
  index: number;
  stack: Pick<SliceStack, 'count'> | null;
}

/** How many slices beyond an end of the stack a point lies, by the distance of the last two. */
function pastEnd(stack: SliceStack, end: number, axis: Vector, point: PatientPoint): number {
  if (stack.count < 2 || end % (stack.count - 1)) return 0;
  const inner = end === 0 ? 1 : end - 1;
  const [last, before] = [placeOf(stack, end), placeOf(stack, inner)];
  if (!last || !before) return 0;
  const past = dot(add(point, last, -1), axis) / dot(add(last, before, -1), axis);
  return past > 0.5 && Number.isFinite(past) ? Math.round(past) * (end - inner) : 0;
}

/**
 * The index of the slice that goes with the base image; in proportion where the images have no place. It runs on beyond
 * the ends of the stack, so that an offset found at one level holds at every other.
 */
export function matchingIndex(stack: SliceStack, base: ImageRecord, shown: Shown): number {
  const normal = normalOf(base);
  const { position } = base;
  if (!normal || !position || !stack.positionOf(0))
    return Math.round((shown.index / Math.max(1, (shown.stack?.count ?? 1) - 1)) * (stack.count - 1));
  const own = stack.normalAt ? stack.normalAt(0) : normalOf(stack.get(0)!);
  // Two examinations are rarely angled alike, and then their corners lie several slices from where their middles meet.
  const isParallel = own && matchingSlicePlanes(own, normal, false);
  const [axis, point] = isParallel ? [own, centreOf({ ...base, position })] : [normal, position];
  const nearest = isParallel ? sliceThrough(stack, own, point) : nearestLevel(stack, normal, dot(position, normal));
  return nearest + pastEnd(stack, nearest, axis, point);
}

/** The stack has a slice of this level. A neighbour's thickness reaches a little beyond its ends. */
export const reaches = ({ count }: SliceStack, index: number): boolean => index >= -1 && index <= count;

/** Beyond an end of the stack it is the slice at that end. */
export function sliceAt(stack: SliceStack, index: number): ImageRecord | undefined {
  return stack.get(clamp(index, 0, stack.count - 1)) ?? undefined;
}
