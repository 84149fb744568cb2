/** Points of the curve as a flat viewport sees them. */
import { dropOnto, hasPatientPlane, normalOf, type PlacedImage } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import { toScreen } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientPoint, ViewportPoint } from '../../base/records/points.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import type { Orientation } from '../../base/records/volumes.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';

export interface ProjectedPoint {
  s: ViewportPoint;
  /** Millimetres before or behind the image's plane. */
  depth: number;
  /** Half the slice's thickness. */
  half: number;
  /** Near enough to the slice to be shown in full and grabbed. */
  near: boolean;
}

export function cprProject(image: PlacedImage, transform: ViewTransform, point: PatientPoint): ProjectedPoint {
  const { point: onImage, away: depth } = dropOnto(image, point);
  const half = (image.sliceThickness || 1) / 2;
  return { s: toScreen(transform, onImage), depth, half, near: Math.abs(depth) <= Math.max(1, half + 0.5) };
}

export const isInSlice = ({ depth, half }: ProjectedPoint): boolean => Math.abs(depth) <= half;

/** The plane that a viewport shows, also where those are the series' own images. */
export function cprPlane({ orientation }: Viewport, image: ImageRecord | null): Orientation {
  return orientation === 'native' && hasPatientPlane(image) ? planeOf(normalOf(image)!) : orientation;
}
