/** The plane that an image lies in. */
import { dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PlanRange } from '../../base/records/series.ts';

/** By the axis that the normal follows most: x, y, z. */
export const PLANE_NAMES = ['Сагит.', 'Корон.', 'Акс.'] as const;

const ONE_DEGREE = Math.cos(Math.PI / 180);

/** Equal for images of one plane; empty without an orientation. */
export function planeKey({ rowDir, colDir }: ImageRecord): string {
  return rowDir && colDir ? [...rowDir, ...colDir].map((part) => part.toFixed(2).replace('-0.00', '0.00')).join() : '';
}

/** The stretches of a list that lie at one angle. */
export function planRanges(images: ImageRecord[]): PlanRange[] {
  const starts: number[] = [];
  let first: ImageRecord | undefined;
  images.forEach((image, i) => {
    if (first && sameAngle(first, image)) return;
    first = image;
    starts.push(i);
  });
  return rangesFrom(starts, images.length);
}

function sameAngle(a: ImageRecord, b: ImageRecord): boolean {
  return dot(a.rowDir!, b.rowDir!) >= ONE_DEGREE && dot(a.colDir!, b.colDir!) >= ONE_DEGREE;
}

export function rangesFrom(starts: number[], count: number): PlanRange[] {
  return starts.map((start, i) => ({ start, end: starts[i + 1] ?? count }));
}
