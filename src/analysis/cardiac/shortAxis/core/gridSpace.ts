/** Between grid millimetres on an image and the patient. `crop` is the grid's corner in image millimetres. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { add, along, dot } from '../../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../../base/records/points.ts';
import { type Point, spacingOf } from '../../shared/view.ts';
import { G } from './labels.ts';

export function gridToPatient(image: PlacedImage, crop: Point, [x, y]: Point): PatientPoint {
  const [across, down] = spacingOf(image);
  return along(image.position, image.rowDir, crop[0] + x - across / 2, image.colDir, crop[1] + y - down / 2);
}

/** The point is dropped onto the image's plane. */
export function patientToGrid(image: PlacedImage, crop: Point, point: PatientPoint): Point {
  const [across, down] = spacingOf(image);
  const way = add(point, image.position, -1);
  return [dot(way, image.rowDir) + across / 2 - crop[0], dot(way, image.colDir) + down / 2 - crop[1]];
}

/** With this crop, grid millimetres are image millimetres. */
export const NO_CROP: Point = [0, 0];

/** The crop whose middle lies at a point of the image. */
export const cropAround = ([x, y]: Point): Point => [Math.round(x - G / 2), Math.round(y - G / 2)];

export const shifted = ([x, y]: Point, [dx, dy]: Point, factor = 1): Point => [x + dx * factor, y + dy * factor];
