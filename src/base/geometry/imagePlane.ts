/** Where the pixels of an image lie in the patient. */
import type { ImageRecord } from '../records/images.ts';
import type { ImagePoint, PatientPoint, Vector } from '../records/points.ts';
import { add, along, cross, dot } from './vectors.ts';

/** An image whose every pixel has a place in the patient. */
export type PlacedImage = ImageRecord & Required<Pick<ImageRecord, 'position' | 'rowDir' | 'colDir'>>;

const finite = (values?: readonly number[]): boolean => values?.length === 3 && values.every(Number.isFinite);
const positive = (value: number): boolean => Number.isFinite(value) && value > 0;

export function hasPatientPlane(image: ImageRecord | null | undefined): image is PlacedImage {
  return (
    !!image &&
    finite(image.position) &&
    finite(image.rowDir) &&
    finite(image.colDir) &&
    positive(image.colSpacing) &&
    positive(image.rowSpacing)
  );
}

/** Out of the image, by its orientation and not by the order of the slices. */
export function normalOf({ rowDir, colDir }: Pick<ImageRecord, 'rowDir' | 'colDir'>): Vector | undefined {
  return rowDir && colDir ? cross(rowDir, colDir) : undefined;
}

/**
 * The place of a point that was taken from the screen. The image's own position is the centre of its first pixel,
 * which on the screen is the point (0.5, 0.5).
 */
export function worldAt(image: ImageRecord | null | undefined, [x, y]: ImagePoint): PatientPoint | undefined {
  if (!hasPatientPlane(image) || !Number.isFinite(x) || !Number.isFinite(y)) return undefined;
  return along(image.position, image.rowDir, (x - 0.5) * image.colSpacing, image.colDir, (y - 0.5) * image.rowSpacing);
}

/** Where a point lies on an image as the screen shows it, and how far before or behind its plane. */
export function dropOnto(image: PlacedImage, point: PatientPoint): { point: ImagePoint; away: number } {
  const from = add(point, image.position, -1);
  const x = dot(from, image.rowDir) / image.colSpacing + 0.5;
  const y = dot(from, image.colDir) / image.rowSpacing + 0.5;
  return { point: [x, y], away: dot(from, normalOf(image)!) };
}

/** Millimetres to the next slice as the file tells them, for images without places; 0 when it doesn't. */
export const recordedStep = ({ spacingBetween, sliceThickness }: ImageRecord): number =>
  Math.abs(spacingBetween || sliceThickness || 0);

/** The middle of an image, as far as its size is known. */
export function centreOf(image: ImageRecord & { position: PatientPoint }): PatientPoint {
  if (!hasPatientPlane(image) || !(image.cols > 0 && image.rows > 0)) return image.position;
  const x = ((image.cols - 1) / 2) * image.colSpacing;
  const y = ((image.rows - 1) / 2) * image.rowSpacing;
  return along(image.position, image.rowDir, x, image.colDir, y);
}

/**
 * Carries the points of measurements between slices. Without the half pixel of `worldAt`: lengths don't need it, and
 * stored measurements were made this way.
 */
export function toPatient(image: PlacedImage, [x, y]: ImagePoint): PatientPoint {
  return along(image.position, image.rowDir, x * (image.colSpacing || 1), image.colDir, y * (image.rowSpacing || 1));
}

export function toPixel(image: PlacedImage, point: PatientPoint): ImagePoint {
  const from = add(point, image.position, -1);
  return [dot(from, image.rowDir) / (image.colSpacing || 1), dot(from, image.colDir) / (image.rowSpacing || 1)];
}
