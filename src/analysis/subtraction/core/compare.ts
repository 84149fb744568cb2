/** Whether a mask can be subtracted from a contrast series, and which slice from which. */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { distance, dot, length } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import { type ImageRecord, UNKNOWN_UID } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';
import { decimals } from '../../../kit/wording/numbers.ts';
import { acquisitionProblem, acquisitionWarnings, differ, sliceProblem } from './acquisition.ts';

/** Millimetres between positions that pair. */
const POS_TOL = 0.1;
/** In a component of a direction. */
const COS_TOL = 0.001;
/**
 * Millimetres of pixel size, taken for rows and columns apart.
 */
const SPACING_TOL = 0.001;
/** The part of the contrast slices that must have a partner. */
const LEAST_PAIRED = 0.8;

/**
 * The contrast image comes first here, while compare and its checks take the mask first. Mixing
 * them up would reverse the sign of the difference.
 */
export type SlicePair = [contrast: ImageRecord, mask: ImageRecord];

/**
 * The optional `problem` lets callers read it on either kind of result and tell them apart by it.
 */
export interface Comparable {
  problem?: undefined;
  /** In the order of the contrast images. */
  pairs: SlicePair[];
  warns: string[];
  /** Contrast images, and those of them without a partner. */
  total: number;
  skipped: number;
  /** The receiver's gain differs. */
  gain: boolean;
}

export type SubtractionCheck = Comparable | { problem: string };

/**
 * An image without a position matches nothing, not even another one without.
 */
export const samePosition = (a: ImageRecord, b: ImageRecord): boolean =>
  !!a.position && !!b.position && distance(a.position, b.position) <= POS_TOL;

/**
 * Past this check the position, directions and spacings can be used without further tests. A zero
 * or NaN among the spacings or matrix sizes fails the last comparison.
 */
function hasGrid(image: ImageRecord): image is PlacedImage {
  const { position, rowDir, colDir, rowSpacing, colSpacing, rows, cols } = image;
  if (!position?.every(Number.isFinite) || !rowDir || !colDir) return false;
  const areUnits = [rowDir, colDir].every((direction) => Math.abs(length(direction) - 1) < 0.01);
  return areUnits && Math.abs(dot(rowDir, colDir)) < 0.01 && Math.min(rowSpacing, colSpacing, rows, cols) > 0;
}

const sameDirection = (a: Vector, b: Vector) => a.every((part, i) => Math.abs(part - b[i]!) <= COS_TOL);

/**
 * Rounding can bring the product of two unit vectors slightly above 1, where acos would give NaN;
 * hence the clamp.
 */
const degreesBetween = (a: Vector, b: Vector) => (Math.acos(clamp(dot(a, b), -1, 1)) * 180) / Math.PI;

function gridProblem(a: PlacedImage, b: PlacedImage): string | null {
  if (!sameDirection(a.rowDir, b.rowDir) || !sameDirection(a.colDir, b.colDir)) {
    const angle = Math.max(degreesBetween(a.rowDir, b.rowDir), degreesBetween(a.colDir, b.colDir));
    return `Другая плоскость срезов: наклон отличается на ${decimals(angle, 1)}°`;
  }
  if (a.rows !== b.rows || a.cols !== b.cols) return `Разная матрица: ${a.cols}×${a.rows} и ${b.cols}×${b.rows}`;
  const gap = Math.max(Math.abs(a.rowSpacing - b.rowSpacing), Math.abs(a.colSpacing - b.colSpacing));
  return gap > SPACING_TOL
    ? `Разный размер пикселя: ${decimals(a.rowSpacing, 2)} и ${decimals(b.rowSpacing, 2)} мм`
    : null;
}

function geometryProblem(mask: readonly ImageRecord[], contrast: readonly ImageRecord[], separate: boolean) {
  const all = [...mask, ...contrast];
  if (!all.every(hasGrid)) return 'Недостаточно данных о геометрии срезов';
  // The first image of each list. The indices hold because compare has already turned away empty
  // lists.
  const [a, b] = [all[0]!, all[mask.length]!];
  const oneSeries = !!a.seriesUid && a.seriesUid !== UNKNOWN_UID && a.seriesUid === b.seriesUid;
  // Positions are comparable only within one coordinate system. Separate series must both name
  // theirs, unless a known series UID shows that the images belong together.
  if (separate && !(a.frameOfReference && b.frameOfReference) && !oneSeries)
    return 'Не указана общая система координат серий';
  // Strict equality: a frame of reference missing in one image and present in another is refused
  // as well.
  if (all.some(({ studyUid, frameOfReference }) => studyUid !== a.studyUid || frameOfReference !== a.frameOfReference))
    return 'Разные системы координат или исследования';
  if (differ(a.patientPosition, b.patientPosition)) return 'Другое положение пациента на столе';
  // The first pair is compared on its own for an exact message; after that any image that departs
  // from the first mask image gets the general one.
  return gridProblem(a, b) ?? (all.some((image) => gridProblem(a, image)) ? 'Геометрия меняется между срезами' : null);
}

/** By place in the patient, never by slice number. A text is a refusal. */
function pairSlices(
  mask: readonly ImageRecord[],
  contrast: readonly ImageRecord[],
  problemOf: (mask: ImageRecord, contrast: ImageRecord) => string | null,
): SlicePair[] | string {
  // Keyed by mask image, to notice a second claim on it. A Map keeps the order of insertion, which
  // gives the pairs the order of the contrast images.
  const partners = new Map<ImageRecord, ImageRecord>();
  for (const image of contrast) {
    const [partner, another] = mask.filter((one) => samePosition(one, image));
    if (!partner) continue;
    // `another` means two mask slices in one place; a partner already taken means two contrast
    // slices there. Choosing either would be a guess.
    if (another || partners.has(partner)) return 'Несколько снимков в одной позиции: выберите фазу';
    const problem = problemOf(partner, image);
    if (problem) return problem;
    partners.set(partner, image);
  }
  if (!partners.size) return 'Ни одной пары срезов: это разные объёмы';
  // Counted against the contrast slices: 20 of 24 is 0.83 and passes, 19 of 24 is 0.79 and does
  // not. Mask slices left over do not matter.
  if (partners.size / contrast.length < LEAST_PAIRED)
    return `Совпало только ${partners.size} срезов из ${contrast.length}: мало для вычитания`;
  return [...partners].map(([partner, image]) => [image, partner]);
}

/** `separate`: two series of their own, not two phases of one dynamic. */
export function compare(
  mask: readonly ImageRecord[],
  contrast: readonly ImageRecord[],
  separate: boolean,
): SubtractionCheck {
  const [a, b] = [mask[0], contrast[0]];
  if (!a || !b) return { problem: 'Нет снимков' };
  const warns = new Set<string>();
  const problemOf = (one: ImageRecord, other: ImageRecord) => sliceProblem(one, other, separate, warns);
  // The first refusal found is the one told. Geometry comes first, and the acquisition is judged
  // by the first image of each list; thickness and inversion time are checked again for every
  // pair.
  const problem = geometryProblem(mask, contrast, separate) ?? problemOf(a, b) ?? acquisitionProblem(a, b);
  if (problem) return { problem };
  for (const warning of acquisitionWarnings(a, b)) warns.add(warning);
  const pairs = pairSlices(mask, contrast, problemOf);
  if (typeof pairs === 'string') return { problem: pairs };
  const total = contrast.length;
  return { pairs, warns: [...warns], total, skipped: total - pairs.length, gain: differ(a.gain, b.gain) };
}
