/** The angle between two lines that may lie on two parallel slices. */

import { normalOf, toPatient, toPixel } from '../../base/geometry/imagePlane.ts';
import { along, dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint, Vector } from '../../base/records/points.ts';
import { sameSpaceStrict } from '../display/spaces.ts';
import type { Draft } from './draft.ts';
import { angleBetween } from './shapes/labelText.ts';
import type { CobbSegment, Mark } from './shapes/mark.ts';
import { hasSpacing, mmStep } from './shapes/millimetres.ts';
import { type Frame, imageOfSlice, isPlaced } from './slicePlanes.ts';

const PARALLEL = 0.999;

/** Whether lines on these images can make an angle. */
export function cobbPlanes(
  a: ImageRecord | null | undefined,
  b: ImageRecord | null | undefined,
  sameSlice: boolean,
): boolean {
  if (!a || !b) return false;
  if (sameSlice) return true;
  const [n, m] = [normalOf(a), normalOf(b)];
  if (!n || !m || !hasSpacing(a) || !hasSpacing(b) || !sameSpaceStrict(a, b)) return false;
  return Math.abs(dot(n, m)) > PARALLEL;
}

function patientStep({ rowDir, colDir, ...image }: ImageRecord, a: ImagePoint, b: ImagePoint): Vector {
  const [x, y] = mmStep(image, a, b);
  return along([0, 0, 0], rowDir!, x, colDir!, y) as Vector;
}

/** Degrees between lines on two slices; undefined for lines on one, whose angle is seen on the image itself. */
export function cobbAngle(frame: Frame, { pts: [a, b, c, d], sl }: Mark): number | null | undefined {
  if (!a || !b || !c || !d || !sl || sl[0] === sl[2]) return undefined;
  const [first, second] = [imageOfSlice(frame, sl[0]!), imageOfSlice(frame, sl[2]!)];
  if (!cobbPlanes(first, second, false)) return null;
  return angleBetween(patientStep(first!, a, b), patientStep(second!, c, d));
}

/**
 * The measurement as the shown slice has it: its own line, and the other slice's line projected onto it. Null when
 * nothing of it can be shown.
 */
export function cobbOnSlice(frame: Frame, mark: Mark & Pick<Draft, '_stack'>, drafting = false): Mark | null {
  const { pts, sl } = mark;
  if (drafting && mark._stack && mark._stack !== frame.stack) return null;
  if (!sl || (!drafting && sl.every((slice) => slice === frame.index))) return mark;
  const cobbSegments = [0, 2].flatMap((from) => segmentOnSlice(frame, pts.slice(from, from + 2), sl[from]) ?? []);
  return cobbSegments.length ? { ...mark, cobbSegments, labelOwner: mark } : null;
}

/** A line that is not begun yet has no slice. */
function segmentOnSlice(frame: Frame, pts: ImagePoint[], slice: number | undefined): CobbSegment | null {
  if (slice === undefined || !pts.length) return null;
  if (slice === frame.index) return { pts, remote: false };
  const [own, shown] = [imageOfSlice(frame, slice), frame.image];
  if (pts.length < 2 || !isPlaced(own) || !isPlaced(shown) || !cobbPlanes(own, shown, false)) return null;
  return { pts: pts.map((point) => toPixel(shown, toPatient(own, point))), remote: true };
}
