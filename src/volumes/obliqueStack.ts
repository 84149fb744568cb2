/** Slices of any turned plane, sampled on a square grid. */

import { dominant } from '../base/geometry/planes.ts';
import { add, cross, dot, unit } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { ReformattedImage, SlabRequest, SliceStack, Volume } from '../base/records/volumes.ts';
import { timeSlicer } from '../base/yielding.ts';
import { ImageCache } from './imageCache.ts';
import { reformattedImage } from './reformattedImage.ts';
import {
  EDGE,
  lineProjector,
  type Range,
  rangeAlong,
  slabSlices,
  type Voxel,
  voxelOf,
  voxelShift,
} from './sampling.ts';

export interface ObliqueStack extends SliceStack {
  /** The same image built in pieces; null when cancelled on the way. */
  getAsync(s: number, slab: SlabRequest | null, cancelled: () => boolean): Promise<ReformattedImage | null>;
  /** The fractional slice at which a point lies. */
  levelOf(point: PatientPoint): number;
}

/** Finer grids would not be seen and make turning slow. */
const FINEST_SIDE = 640;
const KEPT = 24;
/** Longer work between two pauses would be felt in other windows. */
const PIECE_MS = 8;

/** Gives the array for so many pixels. */
export type PixelMemory = (count: number) => Float32Array;
const freshMemory: PixelMemory = (count) => new Float32Array(count);

/** `firstMemory` holds the first image that `get` builds: a dragged plane writes over its picture of the frame before. */
export function obliqueStack(volume: Volume, u: Vector, v: Vector, n: Vector, firstMemory = freshMemory): ObliqueStack {
  const { sizes, spacing, axes } = volume;
  const [uRange, vRange, nRange] = [u, v, n].map((direction) => rangeAlong(volume, direction)) as [Range, Range, Range];
  const width = uRange[1] - uRange[0];
  const height = vRange[1] - vRange[0];
  const pixel = Math.max(Math.min(...spacing), width / FINEST_SIDE, height / FINEST_SIDE);
  // An exact number of pixels must not gain one by rounding.
  const pixelsOver = (mm: number) => Math.max(2, Math.ceil(mm / pixel - EDGE) + 1);
  const cols = pixelsOver(width);
  const rows = pixelsOver(height);
  const step = axes.reduce((sum, axis, i) => sum + Math.abs(dot(n, axis)) * spacing[i]!, 0);
  const count = Math.max(1, Math.floor((nRange[1] - nRange[0]) / step + EDGE) + 1);
  const fitMm = Math.max(...sizes.map((size, axis) => size * spacing[axis]!));
  const normalSign = Math.sign(dot(cross(u, v), n));
  const cache = new ImageCache(KEPT);
  let nextMemory = firstMemory;

  const right = voxelShift(volume, u, pixel);
  const down = voxelShift(volume, v, pixel);
  const through = voxelShift(volume, n, step);

  function positionOf(s: number): PatientPoint {
    const level = nRange[0] + s * step;
    return [0, 1, 2].map((i) => uRange[0] * u[i]! + vRange[0] * v[i]! + level * n[i]!) as PatientPoint;
  }

  function begin(s: number, slab: SlabRequest | null | undefined, memory: PixelMemory) {
    const taken = slabSlices(s, count, slab);
    const { first: lo, last: hi } = taken;
    const position = positionOf(s);
    const start = voxelOf(volume, position);
    const pixels = memory(cols * rows);
    const project = lineProjector(volume, cols, taken);
    const row = (y: number) => pixels.set(project(add(start, down, y) as Voxel, right, through), y * cols);
    const finish = () => {
      const slices = hi - lo + 1;
      const offsets: [number, number] = [(lo - 0.5) * step * normalSign, (hi + 0.5) * step * normalSign];
      const image = reformattedImage(volume, s, {
        rows,
        cols,
        pixels,
        colSpacing: pixel,
        rowSpacing: pixel,
        rowDir: u,
        colDir: v,
        position,
        sliceThickness: step * slices,
        oblique: true,
        fitMm,
        slab: slab ? { ...slab, slices, offsets } : null,
      });
      return cache.keep(image, s, slab);
    };
    return { row, finish };
  }

  return {
    count,
    step,
    plane: 'oblique',
    positionOf,
    levelOf: (point) => (dot(point, n) - nRange[0]) / step,
    get(s, slab) {
      const kept = cache.get(s, slab);
      if (kept) return kept;
      const { row, finish } = begin(s, slab, nextMemory);
      nextMemory = freshMemory;
      for (let y = 0; y < rows; y++) row(y);
      return finish();
    },
    async getAsync(s, slab, cancelled) {
      const kept = cache.get(s, slab);
      if (kept) return kept;
      const { row, finish } = begin(s, slab, freshMemory);
      const pause = timeSlicer(PIECE_MS);
      for (let y = 0; y < rows; y++) {
        await pause();
        if (cancelled()) return null;
        row(y);
      }
      return finish();
    },
  };
}

/**
 * The sagittal slices of a stack that was scanned with a tilted gantry, upright to the table. Along the stack's own
 * axes they would be the same planes in the same order, but turned by the tilt.
 */
export function uprightSagittal(volume: Volume): ObliqueStack {
  const { axes } = volume;
  const n = axes[dominant(axes.map(([x]) => x))]!;
  const inPlane = (direction: Vector, other: Vector) => unit(add(direction, other, -dot(direction, other)));
  const back = inPlane([0, 1, 0], n);
  const down = inPlane(inPlane([0, 0, -1], n), back);
  return { ...obliqueStack(volume, back, down, n), plane: 'sagittal' };
}
