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
    return trilinear(data, k0 * plane + j0 * nx + i0, nx, plane, i - i0, j - j0, k - k0);
  };
}

function trilinear(data: Volume['data'], at: number, nx: number, plane: number, di: number, dj: number, dk: number) {
  const low = bilinear(data, at, nx, di, dj);
  return dk === 0 ? low : low + (bilinear(data, at + plane, nx, di, dj) - low) * dk;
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

/** Fills a line of a reformatted image. This is the loop that a dragged plane waits for. */
function lineSampler(volume: Volume): (line: Float32Array, start: Triple, step: Triple) => void {
  const { data, sizes, measured } = volume;
  const [nx, ny, nz] = sizes;
  const plane = nx * ny;
  const anywhere = voxelSampler(volume);
  // Inside these bounds all eight neighbours exist and have values.
  const [endI, endJ, endK] = measured ? [0, 0, 0] : [nx - 1, ny - 1, nz - 1];
  return (line, [fromI, fromJ, fromK], [byI, byJ, byK]) => {
    for (let x = 0; x < line.length; x++) {
      const i = fromI + x * byI;
      const j = fromJ + x * byJ;
      const k = fromK + x * byK;
      if (i >= 0 && j >= 0 && k >= 0 && i < endI && j < endJ && k < endK) {
        const i0 = i | 0;
        const j0 = j | 0;
        const k0 = k | 0;
        line[x] = trilinear(data, k0 * plane + j0 * nx + i0, nx, plane, i - i0, j - j0, k - k0);
      } else line[x] = anywhere(i, j, k);
    }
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
  const sampleLine = lineSampler(volume);
  // 0 HU beside the volume would look and measure like water.
  const beside = volume.measured ? Number.NaN : volume.slices[0]!.modality === 'CT' ? OUTSIDE_HU : 0;
  const line = new Float32Array(count);
  if (first === last)
    return (start, step, through) => {
      sampleLine(line, add(start, through, first), step);
      for (let x = 0; x < count; x++) if (Number.isNaN(line[x])) line[x] = beside;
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
