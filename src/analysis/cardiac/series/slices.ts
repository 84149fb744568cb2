/** What the tests of cardiac series ask of single images and of stacks of them. */
import { centreOf, normalOf, type PlacedImage, recordedStep } from '../../../base/geometry/imagePlane.ts';
import { distance, dot, length } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { isTimed, type TimedFrame, VurarePhase } from '../shared/phaseMatch.ts';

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
  // The corner of an image that is turned a little lies far from its plane's middle.
  const level = (image: PlacedImage) => dot(centreOf(image), normal);
  const sorted = images.toSorted((a, b) => level(a) - level(b));
  return { images: sorted, gaps: sorted.slice(1).map((image, i) => level(image) - level(sorted[i]!)) };
}

export const upperMedian = (values: readonly number[]): number | undefined =>
  values.toSorted((a, b) => a - b)[values.length >> 1];

/** Needs at least one image with a place in the patient. */
export function stackOf(phase: { images: readonly ImageRecord[] }): PhaseStack {
  const { images, gaps } = sortedAlongNormal(placedImages(phase.images));
  const gap = upperMedian(gaps.filter((one) => one > 0.1));
  return { images, spacing: gap ?? (recordedStep(images[0]!) || 8) };
}

/** Millimetres within which images show one plane. */
export const SAME_PLACE = 1;

/** The images of each place, in the order of their first ones. */
export function placesIn(images: Iterable<PlacedImage>, reach = SAME_PLACE): PlacedImage[][] {
  const places: PlacedImage[][] = [];
  for (const image of images) {
    const place = places.find(([first]) => distance(first!.position, image.position) < reach);
    if (place) place.push(image);
    else places.push([image]);
  }
  return places;
}

type Frames = readonly PlacedImage[];

/**
 * The phases of a beat from the frames of its slices. Where a slice has fewer or more of them than most, each phase
 * takes the frame that is nearest in time.
 */
export function phasesOf(
  slices: readonly Frames[],
  timesOf: (frames: Frames) => readonly TimedFrame[] = (frames) => frames,
): PlacedImage[][] {
  const byCount = [...groupBy(slices, ({ length }) => length).values()];
  const usual = byCount.sort((a, b) => b.length - a.length || b[0]!.length - a[0]!.length)[0]![0]!;
  const frameAt = (frames: Frames, t: number) =>
    frames[frames.length === usual.length ? t : VurarePhase.match(timesOf(usual), t, timesOf(frames)).index]!;
  return usual.map((_, t) => slices.map((frames) => frameAt(frames, t)));
}

/** The slices of a 3D cine may lie close. */
const SAME_SLICE = 0.1;

/** The phases of a cine, each with one image of every slice. */
export function alignedStacks(phases: readonly { images: readonly ImageRecord[] }[]): PhaseStack[] {
  const stacks = phases.map(stackOf);
  const count = stacks[0]!.images.length;
  const isWhole = stacks.every(
    ({ images }) => images.length === count && placesIn(images, SAME_SLICE).length === count,
  );
  if (isWhole) return stacks;
  const phaseOf = new Map(stacks.flatMap(({ images }, t) => images.map((image) => [image, t] as const)));
  // Of an image that was stored twice, one is taken.
  const slices = placesIn(phaseOf.keys(), SAME_SLICE).map((place) => [
    ...new Map(place.map((image) => [phaseOf.get(image)!, image])).values(),
  ]);
  const byPhase = (frames: Frames) => frames.map((frame) => ({ triggerTime: phaseOf.get(frame)! }));
  return phasesOf(slices, slices.every(isTimed) ? undefined : byPhase).map((images) => stackOf({ images }));
}

/** A phase's description without the number that the viewer gave it. */
export const plainName = (description: string): string => description.replace(/* no-i18n */ /(^| · )фаза .*$/, '');
