/** Slices of any turned plane, sampled on a square grid. */

import { add, dot } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { ReformattedImage, SlabRequest, SliceStack, Volume } from '../base/records/volumes.ts';
import { OUTSIDE_HU } from '../dicom/pixels/values.ts';
import { ImageCache } from './imageCache.ts';
import { reformattedImage } from './reformattedImage.ts';
import { sampleMeasured } from './sampleMeasured.ts';
import { originOf, voxelPoint } from './volumeGeometry.ts';

export interface ObliqueStack extends SliceStack {
  /** The same image built in pieces; null when cancelled on the way. */
  getAsync(s: number, slab: SlabRequest | null, cancelled: () => boolean): Promise<ReformattedImage | null>;
  /** The fractional slice at which a point lies. */
  levelOf(point: PatientPoint): number;
}

/** Finer grids would not be seen and make turning slow. */
const FINEST_SIDE = 640;
const KEPT = 24;
const ROWS_A_PIECE = 4;
/** Longer work between two pauses would be felt in other windows. */
const PIECE_MS = 8;
/** Turned planes put exact edges a few rounding units beyond them. */
const EDGE = 1e-7;

type Voxel = [i: number, j: number, k: number];

export function obliqueStack(volume: Volume, u: Vector, v: Vector, n: Vector): ObliqueStack {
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
  const cache = new ImageCache(KEPT);

  const inVoxels = (direction: Vector, mm: number): Voxel =>
    axes.map((axis, i) => (dot(direction, axis) * mm) / spacing[i]!) as Voxel;
  const grid: Grid = {
    volume,
    cols,
    rows,
    right: inVoxels(u, pixel),
    down: inVoxels(v, pixel),
    through: inVoxels(n, step),
  };

  function positionOf(s: number): PatientPoint {
    const level = nRange[0] + s * step;
    return [0, 1, 2].map((i) => uRange[0] * u[i]! + vRange[0] * v[i]! + level * n[i]!) as PatientPoint;
  }

  function begin(s: number, slab?: SlabRequest | null) {
    const lo = slab ? Math.max(-s, -slab.half) : 0;
    const hi = slab ? Math.min(count - 1 - s, slab.half) : 0;
    const position = positionOf(s);
    const from = add(position, originOf(volume), -1);
    const start = axes.map((axis, i) => dot(from, axis) / spacing[i]!) as Voxel;
    const pixels = new Float32Array(cols * rows);
    const row = rowBuilder(grid, start, pixels, lo, hi, slab);
    const finish = () => {
      const slices = hi - lo + 1;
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
        slab: slab ? { ...slab, slices, offsets: [(lo - 0.5) * step, (hi + 0.5) * step] } : null,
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
      const { row, finish } = begin(s, slab);
      for (let y = 0; y < rows; y++) row(y);
      return finish();
    },
    async getAsync(s, slab, cancelled) {
      const kept = cache.get(s, slab);
      if (kept) return kept;
      const { row, finish } = begin(s, slab);
      let since = performance.now();
      for (let y = 0; y < rows; y++) {
        if (y % ROWS_A_PIECE === 0 && performance.now() - since > PIECE_MS) {
          await new Promise((resolve) => setTimeout(resolve));
          since = performance.now();
        }
        if (y % ROWS_A_PIECE === 0 && cancelled()) return null;
        row(y);
      }
      return finish();
    },
  };
}

type Range = [from: number, to: number];

/** How far the centres of the volume's corner voxels reach along a direction. */
function rangeAlong(volume: Volume, direction: Vector): Range {
  const [nx, ny, nz] = volume.sizes;
  const levels = [0, nx - 1].flatMap((i) =>
    [0, ny - 1].flatMap((j) => [0, nz - 1].map((k) => dot(voxelPoint(volume, i, j, k), direction))),
  );
  return [Math.min(...levels), Math.max(...levels)];
}

/** The output grid in voxels of the volume. */
interface Grid {
  volume: Volume;
  cols: number;
  rows: number;
  right: Voxel;
  down: Voxel;
  through: Voxel;
}

function rowBuilder(
  { volume, cols, right, down, through }: Grid,
  start: Voxel,
  pixels: Float32Array,
  lo: number,
  hi: number,
  slab?: SlabRequest | null,
): (y: number) => void {
  const sample = sampler(volume);
  const one = lo === hi;
  // 0 HU beside the volume would look and measure like water.
  const beside = volume.measured ? Number.NaN : volume.slices[0]!.modality === 'CT' ? OUTSIDE_HU : 0;
  const mode = slab?.mode;
  return (y) => {
    let i = start[0] + y * down[0] + lo * through[0];
    let j = start[1] + y * down[1] + lo * through[1];
    let k = start[2] + y * down[2] + lo * through[2];
    for (let x = 0, to = y * cols; x < cols; x++, to++, i += right[0], j += right[1], k += right[2]) {
      let result = sample(i, j, k);
      let values = Number.isNaN(result) ? 0 : 1;
      for (let d = 1; !one && d <= hi - lo; d++) {
        const value = sample(i + d * through[0], j + d * through[1], k + d * through[2]);
        if (Number.isNaN(value)) continue;
        if (!values++) result = value;
        else if (mode === 'mip') result = Math.max(value, result);
        else if (mode === 'minip') result = Math.min(value, result);
        else result += value;
      }
      if (mode === 'avg' && values) result /= values;
      pixels[to] = values ? result : beside;
    }
  };
}

/** The value at a place between voxels; NaN outside the volume. */
function sampler({ data, sizes, measured }: Volume): (i: number, j: number, k: number) => number {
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
    const di = i - i0;
    const dj = j - j0;
    const dk = k - k0;
    const at = k0 * plane + j0 * nx + i0;
    const low = bilinear(data, at, nx, di, dj);
    return dk === 0 ? low : low + (bilinear(data, at + plane, nx, di, dj) - low) * dk;
  };
}

function bilinear(data: Volume['data'], at: number, nx: number, di: number, dj: number): number {
  const top = data[at]! + (data[at + 1]! - data[at]!) * di;
  const bottom = data[at + nx]! + (data[at + nx + 1]! - data[at + nx]!) * di;
  return top + (bottom - top) * dj;
}
