/** Which images share one coordinate system of the patient, and which slice of a stack fits an image. */
import { centreOf, normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import { add, cross, dot, length } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import { app } from './app.ts';
import type { Viewport } from './viewport.ts';

type Space = Pick<ImageRecord, 'studyUid' | 'frameOfReference'>;

type PlaneOfImage = Pick<ImageRecord, 'position' | 'rowDir' | 'colDir' | 'cols' | 'rows' | 'colSpacing' | 'rowSpacing'>;

/** Planes within about 11.5° of each other count as parallel. */
const PARALLEL = 0.2;
/** Distances that differ by less are equal: it is rounding, not anatomy. */
const EQUAL_MM = 1e-7;

export const spaceKey = ({ studyUid, frameOfReference }: Space): string => `${studyUid}|${frameOfReference ?? ''}`;

/** The scanner itself put both images into one coordinate system, as far as their headers tell. */
export function sameSpaceStrict(a: Space, b: Space): boolean {
  return spaceKey(a) === spaceKey(b) || (a.studyUid === b.studyUid && !(a.frameOfReference && b.frameOfReference));
}

const matchedByEye = (a: Space, b: Space) => app.reg.has(spaceKey(a)) && app.reg.has(spaceKey(b));

/** As above, or the doctor matched them by eye. */
export function sameSpace(a: Space, b: Space): boolean {
  return sameSpaceStrict(a, b) || matchedByEye(a, b);
}

/** Slices are matched by their place in the patient; after a match by eye the relative distance rules instead. */
export function sharedSliceSpace(a: Space, b: Space): boolean {
  if (a.studyUid === b.studyUid) return sameSpaceStrict(a, b);
  return !!a.frameOfReference && a.frameOfReference === b.frameOfReference && !matchedByEye(a, b);
}

/** A point in the common space of all matched studies. */
export function regAt(image: Space, point: PatientPoint): PatientPoint {
  const shift = app.reg.get(spaceKey(image));
  return shift ? (add(point, shift) as PatientPoint) : point;
}

/** A point of one image's space as another image's space has it; nothing where neither scanner nor doctor joined them. */
export function carryOver(point: PatientPoint, from: Space, to: Space): PatientPoint | undefined {
  if (sharedSliceSpace(from, to)) return point;
  return matchedByEye(from, to) ? (add(regAt(from, point), app.reg.get(spaceKey(to))!, -1) as PatientPoint) : undefined;
}

export function matchingSlicePlanes(n: Vector | undefined, m: Vector | undefined, patientSpace: boolean): boolean {
  if (!n || !m) return false;
  if (!patientSpace) return planeOf(n) === planeOf(m);
  const size = length(n) * length(m);
  return size > 0 && length(cross(n, m)) < PARALLEL * size;
}

export const hasPlace = (image: ImageRecord | null | undefined): image is ImageRecord & { position: PatientPoint } =>
  !!image?.position;

/**
 * Where a slice counts as lying: its middle, since the axial slices of a spine are tilted against each other and their
 * corners lie far from it. Computed slices are parallel, so their corners will do and nothing is reconstructed.
 */
export function placeOf(stack: SliceStack, index: number): PatientPoint | undefined {
  const image = stack.plane ? undefined : stack.get(index);
  return hasPlace(image) ? centreOf(image) : stack.positionOf(index);
}

/** The slice nearest to the image's plane; the middle one for an image without a place. */
export function nearestSlice(stack: SliceStack, image: ImageRecord): number {
  const normal = normalOf(image);
  if (!normal || !hasPlace(image)) return Math.floor(stack.count / 2);
  return nearestLevel(stack, normal, dot(stack.plane ? image.position : centreOf(image), normal));
}

/** The first slice nearest to a level along a normal; 0 when no slice has a place. */
export function nearestLevel(stack: SliceStack, normal: Vector, level: number): number {
  return leastAway(stack, (place) => dot(place, normal) - level);
}

/** The slice through a point. `normal` is that of the shown slice: slices of other planes don't count. */
export function sliceThrough(stack: SliceStack, normal: Vector, point: PatientPoint): number {
  return leastAway(stack, (place, index) => {
    const own = stack.normalAt?.(index) ?? normal;
    if (!matchingSlicePlanes(own, normal, false)) return Number.POSITIVE_INFINITY;
    return (dot(place, own) - dot(point, own)) / length(own);
  });
}

function leastAway(stack: SliceStack, away: (place: PatientPoint, index: number) => number): number {
  let best = 0;
  let least = Number.POSITIVE_INFINITY;
  for (let i = 0; i < stack.count; i++) {
    const place = placeOf(stack, i);
    const distance = place ? Math.abs(away(place, i)) : Number.POSITIVE_INFINITY;
    if (distance < least) [best, least] = [i, distance];
  }
  return best;
}

/**
 * The viewport's slice through the middle of another image. Asks the stack for places only, so that nothing is
 * reconstructed for it. Of equally near slices the shown one stays.
 */
export function sliceAtSourceCenter({ stack, image, index }: Viewport, source: PlaneOfImage): number {
  const wanted = normalOf(source);
  const shown = image ? normalOf(image) : undefined;
  if (!stack || !source.position || !shown || !matchingSlicePlanes(wanted, shown, true)) return index;
  const centre = centreOf(source as ImageRecord & { position: PatientPoint });
  let best = index;
  let least = Number.POSITIVE_INFINITY;
  for (let i = 0; i < stack.count; i++) {
    const position = stack.positionOf(i);
    const own = stack.normalAt?.(i);
    if (!position || (stack.normalAt && !matchingSlicePlanes(wanted, own, true))) continue;
    const normal = own ?? shown;
    const away = Math.abs(dot(centre, normal) - dot(position, normal)) / length(normal);
    if (away < least - EQUAL_MM || (i === index && away <= least + EQUAL_MM)) [best, least] = [i, away];
  }
  return best;
}
