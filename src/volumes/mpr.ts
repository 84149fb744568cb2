/** The one way by which every part of a viewer reaches volumes and their reformats. */

import { orientationLabel, planeOf } from '../geometry/planes.ts';
import { cross, dot } from '../geometry/vectors.ts';
import { provide } from '../kit/registry.ts';
import type { Vector } from '../records/points.ts';
import { buildVolume } from './buildVolume.ts';
import { obliqueStack } from './obliqueStack.ts';
import { reslice } from './reslice.ts';
import { originOf, volumeGeometry } from './volumeGeometry.ts';

/** Turns a vector about an axis of length 1, counter-clockwise when looking against the axis. */
export function rotate(vector: Vector, axis: Vector, angle: number): Vector {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const side = cross(axis, vector);
  const along = dot(axis, vector) * (1 - cos);
  return vector.map((value, i) => value * cos + side[i]! * sin + axis[i]! * along) as Vector;
}

export const Mpr = {
  originOf,
  volumeGeometry,
  buildVolume,
  reslice,
  obliqueStack,
  rotate,
  planeOf,
  orientationLabel,
  cross,
  dot,
};

declare module '../kit/registry.ts' {
  interface PageModules {
    Mpr: typeof Mpr;
  }
}

export function startMpr(): void {
  provide('Mpr', Mpr);
}
