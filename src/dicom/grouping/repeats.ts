/** Stacks that lie over each other in one plane: b-values, echoes, phases and other repeats. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { phaseLabel, UNFINISHED } from './labels.ts';
import { areDistinct, groupBy } from './lists.ts';
import { byInstance } from './order.ts';
import { arePhases, beginsNative, LEAST_SHARE, wasStopped } from './phases.ts';
import { byClock } from './phaseTimes.ts';

/** One stack of a plane. */
export interface StackPart {
  images: ImageRecord[];
  kind: 'single' | 'b' | 'echo' | 'phase' | 'part' | 'block';
  label?: string;
}

/** Every position was taken equally often: each part gets one image of each position. */
export function splitByRepeats(images: ImageRecord[]): StackPart[] {
  const normal = images[0] && normalOf(images[0]);
  if (!normal || images.some((image) => !image.position)) return [{ images, kind: 'single' }];
  const places = [...groupBy(images, (image) => Math.round(dot(image.position!, normal) * 10)).values()];
  const repeats = places[0]!.length;
  if (repeats < 2 || places.some((place) => place.length !== repeats)) return byValue(places) ?? byTime(images, places);

  for (const place of places) place.sort(byContrast);
  const firsts = places[0]!;
  const kind = kindOf(firsts);
  // A cine of one slice is scrolled as it was taken.
  if (places.length === 1 && kind !== 'b') return [{ images: firsts, kind: 'single' }];
  const labels = labelsOf(kind, firsts);
  return labels.map((label, j) => ({ images: places.map((place) => place[j]!), kind, label }));
}

function byContrast(a: ImageRecord, b: ImageRecord): number {
  const difference = (field: 'bValue' | 'temporalPosition' | 'echoTime') => (a[field] ?? 0) - (b[field] ?? 0);
  return (
    difference('bValue') ||
    difference('temporalPosition') ||
    difference('echoTime') ||
    byClock(a, b) ||
    byInstance(a, b)
  );
}

/** What tells the parts apart, by the images of one position. */
function kindOf(firsts: ImageRecord[]): 'b' | 'echo' | 'phase' | 'part' {
  // The phase before contrast often lacks the values that number the others.
  const later = firsts.slice(1);
  if (areDistinct(firsts.map((image) => image.bValue))) return 'b';
  if (areDistinct(firsts.map((image) => image.echoTime))) return 'echo';
  // Directions of diffusion are taken one after another, like phases.
  if (hasSeveralBValues(firsts)) return 'part';
  const phases =
    areDistinct(later.map((image) => image.temporalPosition)) ||
    areDistinct(later.map((image) => image.triggerTime)) ||
    areDistinct(firsts.map((image) => image.acquisitionTime));
  return phases ? 'phase' : 'part';
}

function labelsOf(kind: StackPart['kind'], firsts: ImageRecord[]): string[] {
  if (kind === 'b') return firsts.map(bLabel);
  if (kind === 'echo') return firsts.map(echoLabel);
  if (kind === 'phase') return phaseLabels(firsts);
  const directions = directionLabels(firsts);
  return firsts.map(({ imageType }, j) => {
    if (!/\bASL\b/.test(imageType)) return directions?.[j] ?? `часть ${j + 1}/${firsts.length}`;
    return imageType.includes('PERFUSION') ? 'PW (перфузионно-взвешенное)' : 'PD (опорное)';
  });
}

function bLabel({ bValue }: ImageRecord): string {
  return `b=${Math.round(bValue!)}`;
}

function echoLabel({ echoTime }: ImageRecord, j: number): string {
  return `эхо ${j + 1}, TE ${decimals(echoTime, 2)} мс`;
}

/** By an image of each phase. */
function phaseLabels(firsts: ImageRecord[]): string[] {
  const isNative = beginsNative(firsts);
  return firsts.map((_, j) => phaseLabel(j, firsts.length, isNative));
}

function hasSeveralBValues(firsts: ImageRecord[]): boolean {
  const values = new Set(firsts.map((image) => image.bValue));
  return !values.has(undefined) && values.size > 1;
}

/** Diffusion in several directions repeats its b-values. */
function directionLabels(firsts: ImageRecord[]): string[] | undefined {
  if (!hasSeveralBValues(firsts)) return undefined;
  const labels = new Map<ImageRecord, string>();
  for (const [label, same] of groupBy(firsts, bLabel))
    same.forEach((image, i) => {
      labels.set(image, same.length > 1 ? `${label} · направление ${i + 1}/${same.length}` : label);
    });
  return firsts.map((image) => labels.get(image)!);
}

/** For b-values or echoes of which one lacks a slice here and there. */
function byValue(places: ImageRecord[][]): StackPart[] | undefined {
  for (const [kind, field] of [['b', 'bValue'] as const, ['echo', 'echoTime'] as const]) {
    if (!places.every((place) => areDistinct(place.map((image) => image[field])))) continue;
    const stacks = [...groupBy(places.flat(), (image) => image[field]!).values()];
    // Where each slice was taken once, no stack reaches over all of them.
    if (stacks.length < 2 || !arePhases([places.length, ...stacks.map(({ length }) => length)])) continue;
    stacks.sort(([a], [b]) => a![field]! - b![field]!);
    const labels = labelsOf(
      kind,
      stacks.map(([first]) => first!),
    );
    return stacks.map((stack, j) => ({ images: stack, kind, label: labels[j]! }));
  }
  return undefined;
}

/** What the makers number the phases by, the surest first. */
const PHASE_NUMBERS = ['temporalPosition', 'acquisitionNumber', 'acquisitionTime', 'triggerTime'] as const;

/** For a dynamic series that lacks a slice here and there, or was stopped in its last phase. */
function byTime(images: ImageRecord[], places: ImageRecord[][]): StackPart[] {
  for (const field of PHASE_NUMBERS) {
    if (images.some((image) => image[field] === undefined)) continue;
    const inOrder = (a: ImageRecord, b: ImageRecord) =>
      field === 'acquisitionTime' ? byClock(a, b) : a[field]! - b[field]!;
    const phases = [...groupBy(images, (image) => image[field]!).values()].sort(([a], [b]) => inOrder(a!, b!));
    if (phases.length < 2) continue;
    if (field !== 'temporalPosition' && !repeatPlaces(phases, places)) continue;
    const stopped = wasStopped(phases.map(({ length }) => length)) ? phases.pop() : undefined;
    if (!arePhases(phases.map(({ length }) => length))) break;
    const labels = phaseLabels(phases.map(([first]) => first!));
    const parts = phases.map((phase, j): StackPart => ({ images: phase, kind: 'phase', label: labels[j]! }));
    return stopped ? [...parts, { images: stopped, kind: 'part', label: UNFINISHED }] : parts;
  }
  return [{ images, kind: 'single' }];
}

/** Other numbers also count blocks, b-values and echoes: only one image of each place again and again is a dynamic. */
function repeatPlaces(phases: ImageRecord[][], places: ImageRecord[][]): boolean {
  const { bValue, echoTime } = phases[0]![0]!;
  const phaseOf = new Map(phases.flatMap((phase) => phase.map((image) => [image, phase] as const)));
  return (
    phases.flat().every((image) => image.bValue === bValue && image.echoTime === echoTime) &&
    places.every(({ length }) => length > 1 && length >= LEAST_SHARE * (phases.length - 1)) &&
    places.every((place) => new Set(place.map((image) => phaseOf.get(image))).size === place.length)
  );
}
