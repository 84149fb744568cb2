/** Small square slices across a curve, one after another along it. */
import { add, along } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { ReformattedImage, SliceStack, Volume } from '../base/records/volumes.ts';
import { everyNth } from './curvedStack.ts';
import { type CurveSamples, nameOfCurve } from './curveSamples.ts';
import { ImageCache } from './imageCache.ts';
import { reformattedImage } from './reformattedImage.ts';
import { EDGE, lineProjector, slabSlices, type Voxel, voxelOf, voxelShift } from './sampling.ts';

export interface SectionStack extends SliceStack {
  plane: 'section';
  step: number;
  /** The curve's sample of each section. */
  idx: number[];
  /** The curve's direction at each of its samples. */
  T: Vector[];
  get(s: number): ReformattedImage;
  /** The section's centre, not its corner. */
  positionOf(s: number): PatientPoint;
}

/** More would cost a frame, and a section of 200 mm would show no more. */
const MOST_STEPS = 450;
const KEPT = 24;

/** A section at every so many samples of the curve, `half` millimetres to each side of it. */
export function sectionStack(volume: Volume, curve: CurveSamples, every = 2, half = 40): SectionStack {
  const { C, T, U, B, step, length } = curve;
  const finest = Math.min(...volume.spacing);
  const pixel = Math.max(finest / 2, (2 * half) / MOST_STEPS);
  const side = Math.ceil((2 * half) / pixel - EDGE) + 1;
  const idx = everyNth(C.length, every);
  const cache = new ImageCache(KEPT);

  function build(s: number): ReformattedImage {
    const i = idx[s]!;
    const [u, v] = [U[i]!, B[i]!];
    const position = along(C[i]!, u, -half, v, -half);
    const start = voxelOf(volume, position);
    const [right, down] = [voxelShift(volume, u, pixel), voxelShift(volume, v, pixel)];
    const project = lineProjector(volume, side, slabSlices(s, idx.length));
    const pixels = new Float32Array(side * side);
    for (let y = 0; y < side; y++) pixels.set(project(add(start, down, y) as Voxel, right, [0, 0, 0]), y * side);
    return reformattedImage(volume, s, {
      rows: side,
      cols: side,
      pixels,
      colSpacing: pixel,
      rowSpacing: pixel,
      rowDir: u,
      colDir: v,
      position,
      sliceThickness: finest,
      oblique: true,
      slab: null,
      fitMm: 2 * half,
      section: { at: i * step, length, i },
    });
  }

  return {
    plane: 'section',
    // The width decides which pixel lies where.
    curve: `${nameOfCurve(curve)},${half}`,
    count: idx.length,
    step: step * every,
    idx,
    T,
    get: (s) => cache.get(s) ?? cache.keep(build(s), s),
    positionOf: (s) => C[idx[s]!]!,
    normalAt: (s) => T[idx[s]!],
  };
}
