import { normalOf, recordedStep } from '../../base/geometry/imagePlane.ts';
import { add, dot, length, type Triple } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { groupBy } from '../../dicom/grouping/lists.ts';

/** Slices nearer to each other than this lie at one place. */
const SAME_PLACE_MM = 1e-6;

const isFiniteVector = <V extends Triple>(vector: V | undefined): vector is V => !!vector?.every(Number.isFinite);

/** Millimetres between neighbours, square to their plane. */
export function gapsOf(images: readonly ImageRecord[]): number[] {
  const normal = images.map(normalOf).find(isFiniteVector);
  const scale = normal ? length(normal) : 0;
  return images
    .flatMap(({ position }, i) => {
      const before = images[i - 1]?.position;
      if (!isFiniteVector(position) || !isFiniteVector(before)) return [];
      const between = add(position, before, -1);
      return scale ? Math.abs(dot(between, normal!)) / scale : length(between);
    })
    .filter((gap) => gap > SAME_PLACE_MM);
}

/** From slice to slice: the median gap, or else what the header says. */
export function stepOf(images: readonly ImageRecord[]): number {
  const gaps = gapsOf(images).sort((a, b) => a - b);
  return gaps[Math.floor(gaps.length / 2)] ?? ((images[0] && recordedStep(images[0])) || 1);
}

/** Gaps this many times as wide as the next one part what was scanned apart. */
const JUMP = 2.2;

/**
 * What each slice stands for, in millimetres: half the way to both neighbours. Beyond an end or a jump it reaches as far as
 * on its other side, and slices at one place share it.
 */
export function thicknessesOf(images: readonly ImageRecord[]): number[] {
  const usual = stepOf(images);
  const normal = images.map(normalOf).find(isFiniteVector);
  if (!normal || !images.every(({ position }) => isFiniteVector(position))) return images.map(() => usual);
  const scale = length(normal);
  const levels = images.map(({ position }) => Math.round((dot(position!, normal) / scale) * 1000) / 1000);
  const places = [...new Set(levels)].sort((a, b) => a - b);
  const own = new Map(
    places.map((level, i) => {
      const [below = Number.POSITIVE_INFINITY, above = Number.POSITIVE_INFINITY] = [
        i ? level - places[i - 1]! : undefined,
        i + 1 < places.length ? places[i + 1]! - level : undefined,
      ];
      const nearest = Math.min(below, above);
      const reach = (gap: number) => (gap <= JUMP * nearest ? gap : nearest) / 2;
      return [level, places.length > 1 ? reach(below) + reach(above) : usual] as const;
    }),
  );
  const counts = groupBy(levels, (level) => level);
  return levels.map((level) => own.get(level)! / counts.get(level)!.length);
}
