import { normalOf } from '../../base/geometry/imagePlane.ts';
import { add, dot, length, type Triple } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';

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
  const { spacingBetween, sliceThickness } = images[0] ?? {};
  return gaps[Math.floor(gaps.length / 2)] ?? Math.abs(spacingBetween || sliceThickness || 1);
}
