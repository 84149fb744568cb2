/**
 * Some exports leave out the names of planning pictures. What is left to know them by is their geometry: a few
 * slices in each of the three main planes, taken together.
 */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dominant } from '../../base/geometry/planes.ts';
import { dot } from '../../base/geometry/vectors.ts';
import { type ImageRecord, UNKNOWN_UID } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isOriginal } from '../header/imageTypes.ts';
import { hasRecordedName } from '../recognising/recordedName.ts';
import { groupBy } from './lists.ts';

/**
 * Compared with ===, so a value missing in every image agrees, while one missing in a single image
 * fails the series.
 */
const SHARED = [
  'seriesUid',
  'frameOfReference',
  'acquisitionNumber',
  'pulseSequenceName',
  'sequenceName',
  'echoTime',
  'repetitionTime',
  'inversionTime',
  'rows',
  'cols',
] as const satisfies (keyof ImageRecord)[];
const SHARED_BY_SEVENS = [
  'manufacturer',
  'rowSpacing',
  'colSpacing',
  'sliceThickness',
] as const satisfies (keyof ImageRecord)[];

/**
 * Three planes of at most six images, the limit in isFew; a scout of sevens has 21 and is let
 * past.
 */
const MOST_IMAGES = 18;
/** Of the normal along its main axis. */
const NEAR_MAIN_PLANE = 0.98;
/**
 * The cosine of about 0.8 degrees.
 */
const PARALLEL = 0.9999;
/** Millimetres. */
const SAME_PLACE = 0.01;
const LEAST_SEVENS_STEP = 10;

export function unlabelledScout({ images }: SeriesRecord): boolean {
  const first = images[0]!;
  const sevens = isSevensScout(images);
  // Six is two slices in each of three planes. An empty list also ends here, before a field of
  // first is read. Under UNKNOWN_UID several series may lie together, so sharing it proves
  // nothing.
  if (images.length < 6 || (images.length > MOST_IMAGES && !sevens) || first.seriesUid === UNKNOWN_UID) return false;
  // Images that lack a sopUid would all match each other, so an empty one doesn't count as one
  // file.
  const oneFile = first.sopUid !== '' && images.every((image) => image.enhanced && image.sopUid === first.sopUid);
  // The order matters: isPlainSlice makes sure of the position and directions that isThreePlanes
  // then reads unasked.
  return (
    (first.frameOfReference !== '' || isTakenAtOnce(images, oneFile)) &&
    images.every((image) => isPlainSlice(image, oneFile) && SHARED.every((field) => image[field] === first[field])) &&
    (!sevens || images.every((image) => isOfSevens(image, first))) &&
    isThreePlanes(images, sevens)
  );
}

/** GE takes seven thick slices in each plane. */
function isSevensScout(images: ImageRecord[]): boolean {
  // Only the first image is tested here: SHARED and isOfSevens hold the others to it. A maker
  // called 'Generic' doesn't match, as a letter follows the GE, and a missing thickness counts as
  // 0 and fails.
  const first = images[0]!;
  return (
    images.length === 21 &&
    /^GE(?![a-z0-9])/i.test(first.manufacturer) &&
    first.pulseSequenceName.trim().toLowerCase() === 'ssfse' &&
    first.mrAcqType === '2D' &&
    first.frameOfReference !== '' &&
    first.acquisitionNumber !== undefined &&
    (first.sliceThickness ?? 0) >= 10
  );
}

function isOfSevens(image: ImageRecord, first: ImageRecord): boolean {
  return (
    SHARED_BY_SEVENS.every((field) => image[field] === first[field]) &&
    image.mrAcqType === '2D' &&
    !image.enhanced &&
    image.samples === 1 &&
    !image.contrastAgent &&
    !image.contrastPhase
  );
}

/** Stands in for a common frame of reference. */
function isTakenAtOnce(images: ImageRecord[], oneFile: boolean): boolean {
  // Stricter than isPlainSlice: any text in the description or protocol name fails, whatever
  // hasRecordedName says of it.
  const first = images[0]!;
  return (
    first.acquisitionNumber !== undefined &&
    images.every((image) => !image.seriesDesc && !image.protocolName && image.mrAcqType === '2D') &&
    (oneFile || hasRecordedName(first.sequenceName))
  );
}

function isPlainSlice(image: ImageRecord, oneFile: boolean): boolean {
  return (
    !hasRecordedName(image.seriesDesc) &&
    !hasRecordedName(image.protocolName) &&
    isOriginal(image) &&
    !/MIP|MAXIMUM|PROJECTION|DIFFUSION/.test(image.imageType) &&
    image.rowSpacing > 0 &&
    image.colSpacing > 0 &&
    (image.temporalPosition === undefined || (oneFile && image.temporalPosition === 1)) &&
    image.triggerTime === undefined &&
    !((image.bValue ?? 0) > 0) &&
    !image.isAdc &&
    image.mrAcqType !== '3D' &&
    image.frames === 1 &&
    image.position !== undefined &&
    hasSquareDirections(image)
  );
}

/**
 * Leaves room for rounding: a length of 0.9995 squares to about 0.999 and passes, 0.998 squares to
 * about 0.996 and fails.
 */
function hasSquareDirections({ rowDir, colDir }: ImageRecord): boolean {
  const isUnit = (v: Vector) => Math.abs(dot(v, v) - 1) < 0.002;
  return rowDir && colDir ? isUnit(rowDir) && isUnit(colDir) && Math.abs(dot(rowDir, colDir)) < 0.001 : false;
}

function isThreePlanes(images: ImageRecord[], sevens: boolean): boolean {
  const planes = [...groupBy(images, (image) => dominant(normalOf(image)!)).values()];
  // Allows a tilt of about 11 degrees; the absolute value lets a normal point either way.
  const nearMainPlanes = images.every((image) => Math.max(...normalOf(image)!.map(Math.abs)) >= NEAR_MAIN_PLANE);
  return nearMainPlanes && planes.length === 3 && planes.every((plane) => (sevens ? isSeven(plane) : isFew(plane)));
}

function isFew(plane: ImageRecord[]): boolean {
  // The steps needn't be even, but two images at one place give a step of 0 and fail.
  return plane.length >= 2 && plane.length <= 6 && stepsOf(plane).every((step) => step >= SAME_PLACE);
}

function isSeven(plane: ImageRecord[]): boolean {
  const normal = normalOf(plane[0]!)!;
  // Each step is held against the first, so small differences can't add up: 12, 12.1 and 12.2 mm
  // fail.
  const steps = stepsOf(plane);
  return (
    plane.length === 7 &&
    plane.every((image) => Math.abs(dot(normalOf(image)!, normal)) >= PARALLEL) &&
    steps.every((step) => step >= LEAST_SEVENS_STEP && Math.abs(step - steps[0]!) <= 0.1)
  );
}

/** From slice to slice along the normal of the first image. */
function stepsOf(plane: ImageRecord[]): number[] {
  const normal = normalOf(plane[0]!)!;
  // Sorted, so that no step is negative: levels 0, 12 and 24 give 12 and 12. A lone image gives no
  // steps, and a test of every step would pass, which is why the callers check the length too.
  const levels = plane.map((image) => dot(image.position!, normal)).sort((a, b) => a - b);
  return levels.slice(1).map((level, i) => level - levels[i]!);
}
