/** What the tests of cardiac series ask of single images and of stacks of them. */
import { normalOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { dot, length } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';

/** The slices of one phase, sorted along their normal. */
export interface PhaseStack {
  images: PlacedImage[];
  /** Millimetres between neighbouring slices. */
  spacing: number;
}

/** Planes within about 26° of each other show the heart along the same axis. */
export const SAME_AXIS_COSINE = 0.9;

export const placedImages = (images: readonly ImageRecord[]): PlacedImage[] =>
  images.filter((image): image is PlacedImage => !!(image.position && image.rowDir && image.colDir));

export const unit = (vector: readonly [number, number, number]): Vector =>
  vector.map((value) => value / (length(vector) || 1)) as Vector;

export const unitNormal = (image: PlacedImage): Vector => unit(normalOf(image)!);

/** 1 for parallel planes, 0 for planes at a right angle. */
export const planeCosine = (a: PlacedImage, b: PlacedImage): number => Math.abs(dot(unitNormal(a), unitNormal(b)));

export function hasInversion({ scanOptions, inversionTime = 0 }: ImageRecord): boolean {
  return /IR_GEMS|\bIR\b/.test(scanOptions) || inversionTime > 0;
}

/** Sorts the images along the normal of the first, and gives the gaps between them. */
export function sortedAlongNormal(images: readonly PlacedImage[]): { images: PlacedImage[]; gaps: number[] } {
  const normal = unitNormal(images[0]!);
  const level = ({ position }: PlacedImage) => dot(position, normal);
  const sorted = images.toSorted((a, b) => level(a) - level(b));
  return { images: sorted, gaps: sorted.slice(1).map((image, i) => level(image) - level(sorted[i]!)) };
}

export const upperMedian = (values: readonly number[]): number | undefined =>
  values.toSorted((a, b) => a - b)[values.length >> 1];

/** Needs at least one image with a place in the patient. */
export function stackOf(phase: { images: readonly ImageRecord[] }): PhaseStack {
  const { images, gaps } = sortedAlongNormal(placedImages(phase.images));
  const { spacingBetween, sliceThickness } = images[0]!;
  const gap = upperMedian(gaps.filter((one) => one > 0.1));
  return { images, spacing: gap ?? (Math.abs(spacingBetween ?? 0) || sliceThickness || 8) };
}

/**
 * The phases of a cine slice by slice. Where a phase lacks a slice, the nearest phase that has it lends its image, so
 * that a slice has one place through the beat.
 */
export function alignedStacks(stacks: readonly PhaseStack[]): { stacks: PhaseStack[]; lent: number } {
  const whole = stacks.reduce((most, stack) => (stack.images.length > most.images.length ? stack : most));
  if (stacks.every(({ images }) => images.length === whole.images.length)) return { stacks: [...stacks], lent: 0 };
  const normal = unitNormal(whole.images[0]!);
  const at = ({ images }: PhaseStack, { position }: PlacedImage) =>
    images.find((image) => Math.abs(dot(image.position, normal) - dot(position, normal)) < whole.spacing / 2);
  const apart = (t: number, other: number) =>
    Math.min((t - other + stacks.length) % stacks.length, (other - t + stacks.length) % stacks.length);
  let lent = 0;
  const aligned = stacks.map((stack, t) => {
    const others = stacks.toSorted((a, b) => apart(t, stacks.indexOf(a)) - apart(t, stacks.indexOf(b)));
    const images = whole.images.map((slice) => {
      const own = at(stack, slice);
      if (!own) lent++;
      return own ?? others.flatMap((other) => at(other, slice) ?? [])[0]!;
    });
    return { images, spacing: whole.spacing };
  });
  return { stacks: aligned, lent };
}

/** A phase's description without the number that the viewer gave it. */
export const plainName = (description: string): string => description.replace(/* no-i18n */ /(^| · )фаза .*$/, '');
