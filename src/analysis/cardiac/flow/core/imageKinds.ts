/** Telling the velocity images of a series from its magnitudes. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import { groupBy } from '../../../../dicom/grouping/lists.ts';
import { scaleOf } from './velocity.ts';

/** Velocity or magnitude. */
export type ImageKind = 'v' | 'm';

/** Null for scanners that write the same type on both kinds. */
export function kindByHeader({ imageType, complexComponent }: ImageRecord): ImageKind | null {
  const values = imageType.split('\\').map((value) => value.trim());
  // "PHASE CONTRAST M" names the sequence, also of its magnitudes.
  const component = values.find((value) => value === 'P' || value === 'M');
  if (component) return component === 'P' ? 'v' : 'm';
  if (values.some((value) => /^(PHASE|VELOCITY)/.test(value) && value !== 'PHASE CONTRAST')) return 'v';
  if (values.some((value) => /^(FFE$|MAG)/.test(value))) return 'm';
  return ({ PHASE: 'v', MAGNITUDE: 'm' } as const)[complexComponent] ?? null;
}

/** Velocities reach as far below zero as above it, a magnitude has no negative values. */
const belowZero = ({ min, max }: ImageRecord) => -min / Math.max(1, max);
/** Of an image by itself, when there is nothing to hold it against. */
const VELOCITY_BELOW = 0.3;

/** Every so many pixels tell what most of the image is like. */
const SAMPLE_EVERY = 7;

function typicalValue({ pixels }: ImageRecord): number {
  const sample = Float32Array.from({ length: Math.ceil(pixels!.length / SAMPLE_EVERY) }, (_, i) => {
    return pixels![i * SAMPLE_EVERY]! || 0;
  });
  return sample.sort()[sample.length >> 1]!;
}

/** The mean difference of the pixels as a share of the reference's mean signal: near 0 for the same tissue. */
function unlikeness({ pixels }: ImageRecord, reference: ImageRecord): number {
  let [difference, signal] = [0, 0];
  for (let at = 0; at < pixels!.length; at++) {
    const wanted = reference.pixels![at] || 0;
    difference += Math.abs((pixels![at] || 0) - wanted);
    signal += Math.abs(wanted);
  }
  return difference / signal;
}
/** Of two magnitudes from different moments of the beat. */
const MOST_UNLIKE = 0.5;

/**
 * An image by itself can't tell: at the peak of a jet velocities have next to no negative pixels. So the series gives one
 * sure magnitude, the one beside its plainest velocity image, and each image is held against that.
 */
function kindByLooks(images: readonly ImageRecord[]): (image: ImageRecord) => ImageKind {
  const signed = images.some((image) => belowZero(image) > VELOCITY_BELOW);
  const candidates = images.map((image) => {
    // Most of an image stands still.
    const fromZero = Math.abs(typicalValue(image) - (scaleOf(image, 0, signed)?.mid ?? 0));
    return { image, below: signed ? belowZero(image) : 0, fromZero };
  });
  const [plainest] = candidates.toSorted((a, b) => b.below - a.below || a.fromZero - b.fromZero);
  const besides = candidates.filter((one) => one !== plainest && one.image.triggerTime === plainest!.image.triggerTime);
  const magnitude = besides.sort((a, b) => a.below - b.below || b.fromZero - a.fromZero)[0]?.image;
  if (!magnitude) return () => (signed ? 'v' : 'm');
  const unlike = new Map(images.map((image) => [image, unlikeness(image, magnitude)]));
  const isLike = (image: ImageRecord) => unlike.get(image)! < MOST_UNLIKE;
  if (isLike(plainest!.image) && !signed) return () => 'm';
  // Each phase has one magnitude.
  const closest = new Map<number, number>();
  for (const [{ triggerTime = Number.NaN }, value] of unlike)
    closest.set(triggerTime, Math.min(value, closest.get(triggerTime) ?? value));
  return (image) =>
    isLike(image) && (image.triggerTime === undefined || closest.get(image.triggerTime) === unlike.get(image))
      ? 'm'
      : 'v';
}

/** The images of one series and place, which have their pixels. */
export function byKind(images: readonly ImageRecord[]): Record<'vel' | 'mag', ImageRecord[]> {
  const unnamed = images.filter((image) => !kindByHeader(image));
  const judge = unnamed.length ? kindByLooks(unnamed) : undefined;
  const kinds = groupBy(images, (image) => kindByHeader(image) ?? judge!(image));
  return { vel: kinds.get('v') ?? [], mag: kinds.get('m') ?? [] };
}
