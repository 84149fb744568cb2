/** Which images of a diffusion study lie on each other. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { distance, dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

/** Millimetres. */
const SAME_LEVEL = 0.5;
const SAME_CORNER = 0.75;
const SAME_SPACING = 0.01;
/** Cosines. */
const SAME_DIRECTION = 0.999;
const PARALLEL = 0.99;
/** The part of a DWI's slices that the scanner's map must have. */
const LEAST_COVERED = 0.9;

const levelGap = (a: ImageRecord, b: ImageRecord, normal: Vector) =>
  a.position && b.position ? Math.abs(dot(a.position, normal) - dot(b.position, normal)) : Number.POSITIVE_INFINITY;

const sameDirection = (a: Vector | undefined, b: Vector | undefined) => !!a && !!b && dot(a, b) > SAME_DIRECTION;

const sameSpacing = (a: ImageRecord, b: ImageRecord) =>
  Math.abs(a.rowSpacing - b.rowSpacing) <= SAME_SPACING && Math.abs(a.colSpacing - b.colSpacing) <= SAME_SPACING;

function samePlace(a: ImageRecord, b: ImageRecord, normal: Vector): boolean {
  return (
    levelGap(a, b, normal) < SAME_LEVEL &&
    !(a.frameOfReference && b.frameOfReference && a.frameOfReference !== b.frameOfReference) &&
    sameDirection(a.rowDir, b.rowDir) &&
    sameDirection(a.colDir, b.colDir) &&
    distance(a.position!, b.position!) < SAME_CORNER
  );
}

/** The image of the series that lies pixel on pixel with the reference. */
export function sameSlice({ images }: SeriesRecord, reference: ImageRecord): ImageRecord | undefined {
  const normal = normalOf(reference);
  if (!normal || !images.length) return undefined;
  const gap = (image: ImageRecord) => levelGap(reference, image, normal);
  const nearest = images.reduce((best, image) => (gap(image) < gap(best) ? image : best));
  return samePlace(reference, nearest, normal) && sameSpacing(reference, nearest) ? nearest : undefined;
}

function isMapOf({ derived, bGroup, images }: SeriesRecord, slices: readonly ImageRecord[], normal: Vector): boolean {
  const [first] = images;
  const reference = slices[0]!;
  if (derived || bGroup || !first?.isAdc || first.imageType.includes('SECONDARY')) return false;
  if (first.rows !== reference.rows || first.cols !== reference.cols || !sameSpacing(first, reference)) return false;
  const own = normalOf(first);
  if (!first.position || !own || Math.abs(dot(own, normal)) < PARALLEL) return false;
  const covered = slices.filter((slice) => images.some((image) => samePlace(slice, image, normal)));
  return covered.length >= LEAST_COVERED * slices.length;
}

/** The scanner's own ADC map of a DWI. Of several that fit alike none is chosen: it might be another DWI's. */
export function scannerMapOf(dwi: SeriesRecord, studySeries: readonly SeriesRecord[]): SeriesRecord | null {
  const slices = dwi.bGroup?.[0]?.images;
  const normal = slices?.[0] && normalOf(slices[0]);
  if (!normal || slices.some(({ position }) => !position)) return null;
  // Some scanners number the map of DWI k as k × 100 + 50, and an unfiltered copy of that DWI as k × 100 + 10.
  const belongsElsewhere = ({ number }: SeriesRecord) => {
    const k = (number - 50) / 100;
    const isOwn = dwi.number === k || dwi.number === k * 100 + 10;
    return !isOwn && studySeries.some((series) => series.bGroup && series.number === k);
  };
  const maps = studySeries.filter((series) => isMapOf(series, slices, normal) && !belongsElsewhere(series));
  return maps.find(({ number }) => number === dwi.number * 100 + 50) ?? (maps.length === 1 ? maps[0]! : null);
}
