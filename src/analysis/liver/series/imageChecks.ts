/** Pixels and signals of two images are compared only when their headers prove that they belong together. */
import { type ImageRecord, UNKNOWN_UID } from '../../../base/records/images.ts';
import { fieldOf, type PhasePair, phasePair, valuesOf } from '../core/physics.ts';

type Images = readonly ImageRecord[];
type Triple = readonly number[] | undefined;

const NOT_MAGNITUDE = new Set(['P', 'PHASE', 'PHASE MAP', 'R', 'REAL', 'I', 'IMAGINARY']);

/** NaN when unknown, so that it equals nothing. */
export const teOf = (image: { echoTime?: number } | undefined): number => image?.echoTime ?? NaN;

/** A magnitude image of a gradient echo: a spin echo would give T2, not T2*. */
export function gradientEcho(image: ImageRecord): boolean {
  const { complexComponent, geComponent, imageType } = image;
  if (!/^(MAGNITUDE)?$/i.test(complexComponent) || geComponent) return false;
  const types = valuesOf(imageType).slice(1);
  if (/DERIVED|PROJECTION|SUBTRACT/.test(imageType) || types.some((type) => NOT_MAGNITUDE.has(type))) return false;
  const sequence = valuesOf(image.scanningSequence).filter(Boolean);
  if (sequence.length) return sequence.includes('GR') && !sequence.includes('SE') && !sequence.includes('EP');
  return image.echoPulse === 'GRADIENT' && image.echoPlanar !== 'YES';
}

const near = (a: Triple, b: Triple, by: number) => !!a && !!b && [0, 1, 2].every((i) => Math.abs(a[i]! - b[i]!) <= by);
const sameLength = (a: number | undefined, b: number | undefined, by: number) =>
  a! > 0 && b! > 0 && Math.abs(a! - b!) <= by;
const dot = (a: Triple, b: Triple) => (a && b ? a.reduce((sum, value, i) => sum + value * b[i]!, 0) : NaN);

export function sameGrid(a: ImageRecord | undefined, b: ImageRecord | undefined): boolean {
  if (!a || !b || !a.studyUid || a.studyUid === UNKNOWN_UID || !a.frameOfReference) return false;
  return (
    near(a.position, b.position, 0.1) &&
    sameValues([a, b], ['studyUid', 'frameOfReference', 'rows', 'cols']) &&
    sameLength(a.rowSpacing, b.rowSpacing, 1e-4) &&
    sameLength(a.colSpacing, b.colSpacing, 1e-4) &&
    sameLength(a.sliceThickness, b.sliceThickness, 0.05) &&
    near(a.rowDir, b.rowDir, 1e-4) &&
    near(a.colDir, b.colDir, 1e-4) &&
    [a.rowDir, a.colDir].every((direction) => Math.abs(dot(direction, direction) - 1) < 0.002) &&
    Math.abs(dot(a.rowDir, a.colDir)) < 0.001
  );
}

/** Nothing when there is none, and also when there are several. */
export function sliceOnGrid({ images }: { images: Images }, image: ImageRecord): ImageRecord | undefined {
  const found = images.filter((one) => sameGrid(one, image));
  return found.length === 1 ? found[0] : undefined;
}

export const sameValues = (images: Images, fields: readonly (keyof ImageRecord)[]): boolean =>
  images.every((image) => fields.every((field) => image[field] === images[0]![field]));

export function sameScale(images: Images): boolean {
  const alike = (values: number[]) => values.every((value) => value > 0 && Math.abs(value / values[0]! - 1) <= 1e-6);
  return (
    images.every(({ intercept }) => intercept === 0) &&
    alike(images.map(({ slope }) => slope)) &&
    alike(images.map(({ scaleSlope }) => scaleSlope ?? 1))
  );
}

const ACQUISITION = [
  'acquisitionNumber',
  'repetitionTime',
  'flipAngle',
  'inversionTime',
  'scanOptions',
  'sequenceVariant',
  'complexComponent',
  'geComponent',
  'contrastAgent',
  'contrastPhase',
  'sliceThickness',
] as const;

export const sameAcquisition = (images: Images): boolean =>
  (!images[0]?.acquisitionUid || sameValues(images, ['acquisitionUid'])) &&
  images.every(gradientEcho) &&
  sameValues(images, ACQUISITION);

export const sameField = (images: Images): boolean =>
  images.every((image) => Math.abs(fieldOf(image) - fieldOf(images[0]!)) < 0.01);

/** Whether the echo times of two images prove that one is in phase and the other opposed. */
export function confirmedPair(images: Images): PhasePair | null {
  const times = images.map(teOf);
  return times.every((te) => te > 0) && sameField(images) ? phasePair(times, fieldOf(images[0]!)) : null;
}
