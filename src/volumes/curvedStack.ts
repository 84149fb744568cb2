/** The surface that a curve sweeps along one direction, laid flat. Its slices move that surface in depth. */
import { moved, unit } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { ReformattedImage, SlabRequest, SliceStack, Volume } from '../base/records/volumes.ts';
import { type CurveSamples, nameOfCurve, sampleCurve } from './curveSamples.ts';
import { ImageCache } from './imageCache.ts';
import { reformattedImage } from './reformattedImage.ts';
import { EDGE, lineProjector, rangeAlong, slabSlices, voxelOf, voxelShift } from './sampling.ts';

/** The curve runs across the image, or down it. */
export type CurveAxis = 'x' | 'y';

export interface CurvedStack extends SliceStack, CurveSamples {
  plane: 'curved';
  step: number;
  /** The slice through the curve itself. */
  center: number;
  along: CurveAxis;
  get(s: number, slab?: SlabRequest | null): ReformattedImage;
  /** Where slice `s` lies in the patient: every so many samples of the curve, and the last, at that depth. */
  surfaceAt(s: number, every?: number): PatientPoint[];
}

/** Millimetres to each side of the curve. */
const WIDEST_HALF = 100;
const DEPTH = 25;
const MOST_ACROSS = 800;
const KEPT = 16;

/** 0, every, 2 × every … and always the last of `count`. */
export function everyNth(count: number, every: number): number[] {
  const indices = Array.from({ length: Math.ceil(count / every) }, (_, n) => n * every);
  return indices.at(-1) === count - 1 ? indices : [...indices, count - 1];
}

/** Takes two points or more; `n` is the direction across the image before it is turned by `turn` radians. */
export function curvedStack(
  volume: Volume,
  points: readonly PatientPoint[],
  n: Vector,
  along: CurveAxis,
  turn = 0,
): CurvedStack {
  const sweep = unit(n);
  const curve = sampleCurve(points, sweep, Math.min(...volume.spacing), turn);
  const { C, U, B, step, length } = curve;
  const [from, to] = rangeAlong(volume, turn ? U[U.length >> 1]! : sweep);
  // With very fine voxels the image gets narrower on both sides, so that the curve stays in its middle.
  const half = Math.min(WIDEST_HALF, (to - from) / 2, ((MOST_ACROSS - 1) * step) / 2);
  const across = Math.max(2, Math.ceil((2 * half) / step - EDGE) + 1);
  const center = Math.max(1, Math.round(DEPTH / step));
  const count = 2 * center + 1;
  const cache = new ImageCache(KEPT);
  const atDepth = (i: number, s: number) => moved(C[i]!, B[i]!, (s - center) * step);

  function build(s: number, slab?: SlabRequest | null): ReformattedImage {
    const taken = slabSlices(s, count, slab);
    const project = lineProjector(volume, across, taken);
    const pixels = new Float32Array(across * C.length);
    for (let i = 0; i < C.length; i++) {
      const start = voxelOf(volume, moved(atDepth(i, s), U[i]!, -half));
      const line = project(start, voxelShift(volume, U[i]!, step), voxelShift(volume, B[i]!, step));
      if (along === 'y') pixels.set(line, i * across);
      else for (let m = 0; m < across; m++) pixels[m * C.length + i] = line[m]!;
    }
    const slices = taken.last - taken.first + 1;
    return reformattedImage(volume, s, {
      cols: along === 'y' ? across : C.length,
      rows: along === 'y' ? C.length : across,
      pixels,
      colSpacing: step,
      rowSpacing: step,
      rowDir: undefined,
      colDir: undefined,
      position: undefined,
      sliceThickness: step * slices,
      curved: { depth: (s - center) * step, length },
      slab: slab ? { ...slab, slices } : null,
    });
  }

  return {
    ...curve,
    plane: 'curved',
    curve: nameOfCurve(curve),
    count,
    center,
    along,
    get: (s, slab) => cache.get(s, slab) ?? cache.keep(build(s, slab), s, slab),
    positionOf: (s) => atDepth(0, s),
    surfaceAt: (s, every = 4) => everyNth(C.length, every).map((i) => atDepth(i, s)),
  };
}
