/** The copy of a volume that the 3D view draws, cuts and exports: reduced in-plane, on a scale from 0 to 1. */
import { add, length } from '../../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { isCt as isInHounsfieldUnits } from '../../../dicom/header/imageTypes.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { voxelPoint } from '../../../volumes/volumeGeometry.ts';
import { CT_HI, CT_LO, CT_SPAN, HALF, halfToByte } from './ctScale.ts';

const LARGEST_SIDE = 512;
/** 600 MB as half floats. A larger CT is held in bytes, on the same scale. */
const MOST_HALF_SAMPLES = 300_000_000;
const BINS = 4096;
/** The share of voxels that may be clipped to white. A percentile would clip the vessels of an angiography. */
const HOT_VOXELS = 0.00001;

type Triple = [number, number, number];

/** The source values that samples 0 and 1 stand for. */
export interface ValueRange {
  lo: number;
  hi: number;
}

/** Where the samples lie in the patient. Their box reaches half a sample beyond the outermost ones. */
export interface SampleGrid {
  /** Samples along `R`, `C` and `N`. */
  W: number;
  H: number;
  D: number;
  R: Vector;
  C: Vector;
  N: Vector;
  /** Millimetres between samples. */
  s: Triple;
  /** Centre of sample (0, 0, 0). */
  O: PatientPoint;
  /** Edges and diagonal of the box, in millimetres. */
  size: Triple;
  diag: number;
  /** What the camera looks at. */
  center: PatientPoint;
  /** A sample is the mean of f × f voxels of one slice. */
  f: number;
}

export interface SampledVolume extends SampleGrid, ValueRange {
  /** Sample (x, y, k) at (k × H + y) × W + x. 0 is "nothing here". */
  sample: Uint8Array | Uint16Array;
  /** `sample` holds the bit patterns of half floats, not bytes. */
  half: boolean;
}

export interface SamplingOptions {
  ct: boolean;
  /** Shared by the phases of a dynamic series. */
  range?: ValueRange | null;
  mostHalfSamples?: number;
}

export function isCt(series: SeriesRecord | null): boolean {
  const first = series?.images[0];
  return !!first && isInHounsfieldUnits(first);
}

/** One range for all phases, so that the contrast is seen to arrive and leave. It takes the files' own windows. */
export function phaseRangeOf({ phases }: SeriesRecord): ValueRange | null {
  const images = phases?.flatMap((phase) => phase.images) ?? [];
  if (!images.length || !images.every((image) => image.windowFromFile)) return null;
  const tops = images.map(({ windowCenter = 0, windowWidth = 0 }) => windowCenter + windowWidth / 2);
  return { lo: 0, hi: tops.reduce((most, top) => Math.max(most, top)) };
}

export function sampleGrid(volume: Volume): SampleGrid {
  const { cols, rows, spacing, axes } = volume;
  const f = Math.max(1, Math.ceil(Math.max(cols, rows) / LARGEST_SIDE));
  const [W, H, D] = [Math.floor(cols / f), Math.floor(rows / f), volume.sizes[2]];
  const s: Triple = [spacing[0] * f, spacing[1] * f, spacing[2]];
  const size: Triple = [W * s[0], H * s[1], D * s[2]];
  const O = voxelPoint(volume, (f - 1) / 2, (f - 1) / 2, 0);
  const center = axes.reduce<Triple>((point, axis, i) => add(point, axis, size[i]! / 2), O);
  return { W, H, D, R: axes[0], C: axes[1], N: axes[2], s, O, size, diag: length(size), center, f };
}

export async function sampleVolume(volume: Volume, options: SamplingOptions): Promise<SampledVolume> {
  const { ct, mostHalfSamples = MOST_HALF_SAMPLES } = options;
  const grid = sampleGrid(volume);
  const { W, H, D, f } = grid;
  const range = ct ? { lo: CT_LO, hi: CT_HI } : (options.range ?? (await ownRange(volume)));
  const half = ct && W * H * D <= mostHalfSamples;
  const sample = half ? new Uint16Array(W * H * D) : new Uint8Array(W * H * D);
  const table = half ? HALF : HALF.map(halfToByte);
  const means = new Float32Array(W * H);
  const pause = timeSlicer();
  for (let k = 0; k < D; k++) {
    const values = f === 1 ? planeOf(volume, k) : blockMeans(planeOf(volume, k), volume.cols, grid, means);
    const target = sample.subarray(k * W * H, (k + 1) * W * H);
    if (ct) encodeCt(values, table, target);
    else encodeBytes(values, range, target);
    await pause();
  }
  return { ...grid, ...range, sample, half };
}

/** For a graphics card that has no room for half floats. The scale stays, so windows and presets still apply. */
export async function reduceToBytes(vol: SampledVolume): Promise<void> {
  const { sample, W, H } = vol;
  const table = Uint8Array.from({ length: HALF.at(-1)! + 1 }, (_, bits) => halfToByte(bits));
  const bytes = new Uint8Array(sample.length);
  const pause = timeSlicer();
  for (let from = 0; from < sample.length; from += W * H) {
    for (let i = from; i < from + W * H; i++) bytes[i] = table[sample[i]!]!;
    await pause();
  }
  Object.assign(vol, { sample: bytes, half: false });
}

type Values = Volume['data'];

const planeOf = ({ data, rows, cols }: Volume, k: number): Values =>
  data.subarray(k * rows * cols, (k + 1) * rows * cols);

function blockMeans(plane: Values, cols: number, { W, H, f }: SampleGrid, means: Float32Array): Values {
  for (let y = 0; y < H; y++)
    for (let x = 0; x < W; x++) {
      let sum = 0;
      for (let row = y * f; row < (y + 1) * f; row++)
        for (let col = x * f; col < (x + 1) * f; col++) sum += plane[row * cols + col]!;
      means[y * W + x] = sum / (f * f);
    }
  return means;
}

// In both encodings a voxel without a value (NaN) fails the comparison and stays 0.

function encodeCt(values: Values, table: Uint16Array, target: SampledVolume['sample']): void {
  for (let i = 0; i < target.length; i++) {
    const step = values[i]! - CT_LO + 0.5;
    if (step >= 1) target[i] = table[step < CT_SPAN ? step | 0 : CT_SPAN - 1]!;
  }
}

function encodeBytes(values: Values, { lo, hi }: ValueRange, target: SampledVolume['sample']): void {
  const scale = 255 / Math.max(0.000001, hi - lo);
  for (let i = 0; i < target.length; i++) {
    const level = (values[i]! - lo) * scale;
    if (level > 0) target[i] = Math.min(level, 255);
  }
}

/** From the darkest tissue, which leaves the air out, to all but single hot voxels. */
async function ownRange(volume: Volume): Promise<ValueRange> {
  const lo = percentiles(volume.data, [0])[0]!;
  const pause = timeSlicer();
  let max = Number.NEGATIVE_INFINITY;
  for (let k = 0; k < volume.sizes[2]; k++) {
    max = largest(planeOf(volume, k), max);
    await pause();
  }
  if (!(max > lo)) return { lo, hi: lo + 1 };
  const binsPerUnit = (BINS - 1) / (max - lo);
  const counts = new Uint32Array(BINS);
  for (let k = 0; k < volume.sizes[2]; k++) {
    countAbove(planeOf(volume, k), lo, binsPerUnit, counts);
    await pause();
  }
  let allowance = volume.data.length * HOT_VOXELS;
  for (let bin = BINS - 1; bin > 0; bin--) {
    allowance -= counts[bin]!;
    if (allowance < 0) return { lo, hi: lo + (bin + 1) / binsPerUnit };
  }
  return { lo, hi: max };
}

function largest(values: Values, soFar: number): number {
  let max = soFar;
  for (let i = 0; i < values.length; i++) if (values[i]! > max) max = values[i]!;
  return max;
}

function countAbove(values: Values, lo: number, binsPerUnit: number, counts: Uint32Array): void {
  for (let i = 0; i < values.length; i++) if (values[i]! > lo) counts[((values[i]! - lo) * binsPerUnit) | 0]!++;
}
