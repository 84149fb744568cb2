/**
 * How far the tibial tuberosity lies beside the trochlear groove, along the line through the condyles. The four points
 * lie on different slices of the knee.
 */
import { normalOf, toPatient, toPixel } from '../../base/geometry/imagePlane.ts';
import { dot, length } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../base/records/points.ts';
import type { Mark } from './shapes/mark.ts';
import { mmStep } from './shapes/millimetres.ts';
import { type Frame, imageOfSlice, isPlaced } from './slicePlanes.ts';

/** The measurement as the shown slice has it. The point that follows the mouse lies on that slice. */
export function tttgPlace(frame: Frame, mark: Mark, image: ImageRecord): Mark {
  const slices = mark.pts.map((_, i) => mark.sl?.[i] ?? frame.index);
  const places = mark.pts.map((point, i) => {
    const own = imageOfSlice(frame, slices[i]!);
    return isPlaced(own) && isPlaced(image) ? toPatient(own, point) : undefined;
  });
  return {
    ...mark,
    vpts: mark.pts.map((point, i) => (places[i] && isPlaced(image) ? toPixel(image, places[i]) : point)),
    away: slices.map((slice) => slice !== frame.index),
    mm: distance(image, mark.pts, places),
    labelOwner: mark,
  };
}

function distance(image: ImageRecord, pts: ImagePoint[], places: (PatientPoint | undefined)[]): number | null {
  if (pts.length < 4) return null;
  const [a, b, groove, tuberosity] = places;
  if (a && b && groove && tuberosity) {
    const normal = normalOf(image)!;
    const between = step(a, b);
    const out = dot(between, normal);
    const condyles = between.map((value, axis) => value - out * normal[axis]!) as Vector;
    return dot(step(groove, tuberosity), condyles) / (length(condyles) || 1);
  }
  const [line, offset] = [mmStep(image, pts[0]!, pts[1]!), mmStep(image, pts[2]!, pts[3]!)];
  return (line[0] * offset[0] + line[1] * offset[1]) / (Math.hypot(...line) || 1);
}

const step = (from: PatientPoint, to: PatientPoint): Vector => [to[0] - from[0], to[1] - from[1], to[2] - from[2]];
