/** Reading a volume between its voxels: at a point, along a line, and along a line through a slab. */
import { add, dot, type Triple } from '../base/geometry/vectors.ts';
import type { PatientPoint } from '../base/records/points.ts';
import type { SlabMode, Volume } from '../base/records/volumes.ts';
import { OUTSIDE_HU } from '../dicom/pixels/values.ts';
import { sampleMeasured } from './sampleMeasured.ts';
import { originOf, voxelPoint } from './volumeGeometry.ts';

/** A place or a shift in voxels; whole numbers are voxel centres. */
export type Voxel = [i: number, j: number, k: number];

/** Turned planes put exact edges a few rounding units beyond them. */
export const EDGE = 1e-7;

/** The shift in voxels that `mm` along a direction make. */
export function voxelShift({ axes, spacing }: Volume, direction: Triple, mm = 1): Voxel {
  const along = (axis: 0 | 1 | 2) => (dot(direction, axes[axis]) * mm) / spacing[axis];
  return [along(0), along(1), along(2)];
}

export function voxelOf(volume: Volume, point: Triple): Voxel {
  return voxelShift(volume, add(point, originOf(volume), -1));
}

export type Range = [from: number, to: number];

/** How far the centres of the volume's corner voxels reach along a direction. */
export function rangeAlong(volume: Volume, direction: Triple): Range {
  const [nx, ny, nz] = volume.sizes;
  const levels = [0, nx - 1].flatMap((i) =>
    [0, ny - 1].flatMap((j) => [0, nz - 1].map((k) => dot(voxelPoint(volume, i, j, k), direction))),
  );
  return [Math.min(...levels), Math.max(...levels)];
}

/** The trilinear value at a place between voxels; NaN outside the volume. */
export function voxelSampler({ data, sizes, measured }: Volume): (i: number, j: number, k: number) => number {
  const [nx, ny, nz] = sizes;
  if (measured) return (i, j, k) => sampleMeasured(data as Float32Array, nx, ny, nz, i, j, k);
  const plane = nx * ny;
  const [lastI, lastJ, lastK] = [nx - 1, ny - 1, nz - 1];
  return (fi, fj, fk) => {
    if (fi < -EDGE || fj < -EDGE || fk < -EDGE || fi > lastI + EDGE || fj > lastJ + EDGE || fk > lastK + EDGE)
      return Number.NaN;
    const i = Math.min(lastI, Math.max(0, fi));
    const j = Math.min(lastJ, Math.max(0, fj));
    const k = Math.min(lastK, Math.max(0, fk));
    const i0 = i >= lastI ? lastI - 1 : i | 0;
    const j0 = j >= lastJ ? lastJ - 1 : j | 0;
    const k0 = k >= lastK ? lastK - 1 : k | 0;
    const at = k0 * plane + j0 * nx + i0;
    const low = bilinear(data, at, nx, i - i0, j - j0);
    return k === k0 ? low : low + (bilinear(data, at + plane, nx, i - i0, j - j0) - low) * (k - k0);
  };
}

function bilinear(data: Volume['data'], at: number, nx: number, di: number, dj: number): number {
  const top = data[at]! + (data[at + 1]! - data[at]!) * di;
  const bottom = data[at + nx]! + (data[at + nx + 1]! - data[at + nx]!) * di;
  return top + (bottom - top) * dj;
}

/** The value at a point of the patient; NaN outside the volume. */
export function sampler(volume: Volume): (point: Triple) => number {
  const sample = voxelSampler(volume);
  return (point) => {
    const [i, j, k] = voxelOf(volume, point);
    return sample(i, j, k);
  };
}

/** Millimetres along a plane's two axes, and out of it. */
export type PlaneSampler = (x: number, y: number, out?: number) => number;

/** Reads around a point in the coordinates of a plane through it. */
export function planeSampler(volume: Volume, centre: PatientPoint, u: Triple, v: Triple, normal: Triple): PlaneSampler {
  const sample = voxelSampler(volume);
  const [ci, cj, ck] = voxelOf(volume, centre);
  const [ui, uj, uk] = voxelShift(volume, u);
  const [vi, vj, vk] = voxelShift(volume, v);
  const [ni, nj, nk] = voxelShift(volume, normal);
  return (x, y, out = 0) =>
    sample(ci + x * ui + y * vi + out * ni, cj + x * uj + y * vj + out * nj, ck + x * uk + y * vk + out * nk);
}

/** The pixels `from` up to `to` of a line that keep `margin` voxels from the volume's faces; below 0 it lies outside. */
function runWithin(sizes: Triple, count: number, start: Triple, step: Triple, margin: number): Range {
  let from = 0;
  let to = count;
  for (let axis = 0; axis < 3; axis++) {
    const first = start[axis]!;
    const by = step[axis]!;
    const last = sizes[axis]! - 1 - margin;
    // A line that keeps its level must not count as leaving it by rounding.
    if (Math.abs(by) * count < EDGE / 2) {
      if (first < margin || first > last) return [0, 0];
      continue;
    }
    const enters = (margin - first) / by;
    const leaves = (last - first) / by;
    from = Math.max(from, Math.ceil(Math.min(enters, leaves)));
    to = Math.min(to, Math.floor(Math.max(enters, leaves)) + 1);
  }
  return from < to ? [from, to] : [0, 0];
}

/** This is the loop that a dragged plane waits for, so it checks nothing and calls nothing. */
function sampleInner({ data, sizes }: Volume, line: Float32Array, run: Range, start: Triple, step: Triple): void {
  const nx = sizes[0] | 0;
  const plane = (nx * sizes[1]) | 0;
  const [byI, byJ, byK] = step;
  const [fromI, fromJ, fromK] = start;
  for (let x = run[0] | 0, to = run[1] | 0; x < to; x++) {
    const i = fromI + x * byI;
    const j = fromJ + x * byJ;
    const k = fromK + x * byK;
    const di = i - (i | 0);
    const dj = j - (j | 0);
    const low = (k | 0) * plane + (j | 0) * nx + (i | 0);
    const high = low + plane;
    const a = data[low]! + (data[low + 1]! - data[low]!) * di;
    const b = data[low + nx]! + (data[low + nx + 1]! - data[low + nx]!) * di;
    const c = data[high]! + (data[high + 1]! - data[high]!) * di;
    const d = data[high + nx]! + (data[high + nx + 1]! - data[high + nx]!) * di;
    const near = a + (b - a) * dj;
    line[x] = near + (c + (d - c) * dj - near) * (k - (k | 0));
  }
}

/** Fills a line of a reformatted image, with `beside` where the volume has no value. */
function lineSampler(volume: Volume, beside: number): (line: Float32Array, start: Triple, step: Triple) => void {
  const anywhere = voxelSampler(volume);
  function sampleChecked(line: Float32Array, from: number, to: number, start: Triple, step: Triple): void {
    for (let x = from; x < to; x++) {
      const value = anywhere(start[0] + x * step[0], start[1] + x * step[1], start[2] + x * step[2]);
      line[x] = Number.isNaN(value) ? beside : value;
    }
  }
  return (line, start, step) => {
    const [from, to] = runWithin(volume.sizes, line.length, start, step, -2 * EDGE);
    const inner: Range = volume.measured ? [0, 0] : runWithin(volume.sizes, line.length, start, step, EDGE);
    line.fill(beside, 0, from).fill(beside, to);
    sampleInner(volume, line, inner, start, step);
    // Only the pixels on the volume's faces are left.
    sampleChecked(line, from, inner[0], start, step);
    sampleChecked(line, Math.max(from, inner[1]), to, start, step);
  };
}

/** The slices of a slab, counted from the shown one, and how they are combined. */
export interface SlabSlices {
  first: number;
  last: number;
  mode: SlabMode;
}

/** `through` leads from one slice of the slab to the next. The answer is overwritten by the next call. */
export type LineProjector = (start: Voxel, step: Voxel, through: Voxel) => Float32Array;

/** Makes lines of `count` pixels, each projected through the slab. What lies outside the volume is left out. */
export function lineProjector(volume: Volume, count: number, { first, last, mode }: SlabSlices): LineProjector {
  // 0 HU beside the volume would look and measure like water.
  const beside = volume.measured ? Number.NaN : volume.slices[0]!.modality === 'CT' ? OUTSIDE_HU : 0;
  const line = new Float32Array(count);
  const sampleLine = lineSampler(volume, first === last ? beside : Number.NaN);
  if (first === last)
    return (start, step, through) => {
      sampleLine(line, add(start, through, first), step);
      return line;
    };
  const combined = new Float64Array(count);
  const taken = new Uint32Array(count);
  return (start, step, through) => {
    taken.fill(0);
    for (let slice = first; slice <= last; slice++) {
      sampleLine(line, add(start, through, slice), step);
      combine(combined, taken, line, mode);
    }
    for (let x = 0; x < count; x++) line[x] = !taken[x] ? beside : combined[x]! / (mode === 'avg' ? taken[x]! : 1);
    return line;
  };
}

function combine(combined: Float64Array, taken: Uint32Array, line: Float32Array, mode: SlabMode): void {
  for (let x = 0; x < line.length; x++) {
    const value = line[x]!;
    if (Number.isNaN(value)) continue;
    if (!taken[x]!++) combined[x] = value;
    else if (mode === 'avg') combined[x]! += value;
    else if (mode === 'mip' ? value > combined[x]! : value < combined[x]!) combined[x] = value;
  }
}

/** The slices that a slab around slice `s` takes of a stack; without a slab, that slice alone. */
export function slabSlices(s: number, count: number, slab?: { mode: SlabMode; half: number } | null): SlabSlices {
  const { mode = 'mip', half = 0 } = slab ?? {};
  return { first: Math.max(-s, -half), last: Math.min(count - 1 - s, half), mode };
}
