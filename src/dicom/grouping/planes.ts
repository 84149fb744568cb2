/** The plane that an image lies in. */
import type { ImageRecord } from '../../records/images.ts';
import type { Vector } from '../../records/points.ts';
import type { PlanRange } from '../../records/series.ts';
import { vecCross, vecDot } from '../vectors.ts';

/** By the axis that the normal follows most: x, y, z. */
export const PLANE_NAMES = ['Сагит.', 'Корон.', 'Акс.'] as const;

const ONE_DEGREE = Math.cos(Math.PI / 180);

export function normalOf({ rowDir, colDir }: ImageRecord): Vector | undefined {
  return rowDir && colDir && vecCross(rowDir, colDir);
}

export function dominantAxis(v: Vector): 0 | 1 | 2 {
  const [x, y, z] = v.map(Math.abs) as Vector;
  if (x >= y && x >= z) return 0;
  return y >= z ? 1 : 2;
}

/** Equal for images of one plane; empty without an orientation. */
export function planeKey({ rowDir, colDir }: ImageRecord): string {
  return rowDir && colDir ? [...rowDir, ...colDir].map((part) => part.toFixed(2)).join() : '';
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
  return vecDot(a.rowDir!, b.rowDir!) >= ONE_DEGREE && vecDot(a.colDir!, b.colDir!) >= ONE_DEGREE;
}

export function rangesFrom(starts: number[], count: number): PlanRange[] {
  return starts.map((start, i) => ({ start, end: starts[i + 1] ?? count }));
}
