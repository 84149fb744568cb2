/** Standard planes: the voxels as they are, in the order in which radiologists look at them. */
import { dominant } from '../base/geometry/planes.ts';
import { cross, dot } from '../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type {
  ReformattedImage,
  SlabMode,
  SlabRequest,
  SliceStack,
  StandardPlane,
  Volume,
} from '../base/records/volumes.ts';
import { ImageCache } from './imageCache.ts';
import { reformattedImage } from './reformattedImage.ts';

type Axis = 0 | 1 | 2;
type Towards = readonly [axis: Axis, sign: 1 | -1];

/** The patient axes that run right and down on the screen. */
const LAYOUT: Record<StandardPlane, readonly [right: Towards, down: Towards]> = {
  axial: [
    [0, 1],
    [1, 1],
  ],
  coronal: [
    [0, 1],
    [2, -1],
  ],
  sagittal: [
    [1, 1],
    [2, -1],
  ],
};
const KEPT = 64;

/** The volume axis that an image's rows or columns run along, backwards when flipped. */
export interface Run {
  axis: Axis;
  flipped: boolean;
}

/** The volume axis that runs most along a patient axis, turned the way it is wanted. */
function runAlong({ axes }: Pick<Volume, 'axes'>, [patientAxis, sign]: Towards): Run {
  const parts = axes.map((axis) => axis[patientAxis]);
  const axis = dominant(parts);
  return { axis, flipped: Math.sign(parts[axis]!) !== sign };
}

/** Null for a plane that the volume's axes can't give. */
export function planeRuns(volume: Pick<Volume, 'axes'>, plane: StandardPlane): { right: Run; down: Run } | null {
  const layout = LAYOUT[plane];
  if (!layout) return null;
  const [right, down] = layout.map((towards) => runAlong(volume, towards)) as [Run, Run];
  return right.axis === down.axis ? null : { right, down };
}

/** How one output image reads the buffer: start, steps and size, in voxels. */
interface Walk {
  start: number;
  right: number;
  down: number;
  through: number;
  width: number;
  height: number;
}

/** `backwards` counts the slices from the other end. */
export function reslice(volume: Volume, plane: StandardPlane, backwards = false): SliceStack | null {
  const runs = planeRuns(volume, plane);
  if (!runs) return null;
  const { right, down } = runs;
  const through = (3 - right.axis - down.axis) as Axis;
  const { sizes, spacing, axes } = volume;
  const strides = [1, sizes[0], sizes[0] * sizes[1]] as const;
  const direction = ({ axis, flipped }: Run) => axes[axis].map((value) => (flipped ? -value : value)) as Vector;
  const rowDir = direction(right);
  const colDir = direction(down);
  const step = spacing[through];
  const normalSign = Math.sign(dot(cross(rowDir, colDir), axes[through]));
  const count = sizes[through];
  const first = (run: Run) => (run.flipped ? sizes[run.axis] - 1 : 0);
  const walk: Walk = {
    start: first(right) * strides[right.axis] + first(down) * strides[down.axis],
    right: strides[right.axis] * (right.flipped ? -1 : 1),
    down: strides[down.axis] * (down.flipped ? -1 : 1),
    through: strides[through],
    width: sizes[right.axis],
    height: sizes[down.axis],
  };
  const cache = new ImageCache(KEPT);
  const levelOf = (s: number) => (backwards ? count - 1 - s : s);

  function positionOf(s: number): PatientPoint {
    const at: [number, number, number] = [0, 0, 0];
    at[right.axis] = first(right);
    at[down.axis] = first(down);
    at[through] = levelOf(s);
    return voxelPlace(volume, at);
  }

  /** Slices of a slab over the whole stack are all alike: working each out anew would stall the wheel. */
  let latest: { range: string; pixels: Volume['data'] } | undefined;
  function projection(lo: number, hi: number, mode: SlabMode): Volume['data'] {
    const range = [lo, hi, mode].join();
    if (latest?.range !== range) latest = { range, pixels: project(volume, walk, lo, hi, mode) };
    return latest.pixels;
  }

  function build(s: number, slab?: SlabRequest | null): ReformattedImage {
    const level = levelOf(s);
    const lo = slab ? Math.max(0, level - slab.half) : level;
    const hi = slab ? Math.min(count - 1, level + slab.half) : level;
    const slices = hi - lo + 1;
    const offsets: [number, number] = [(lo - level - 0.5) * step * normalSign, (hi - level + 0.5) * step * normalSign];
    return reformattedImage(volume, s, {
      rows: walk.height,
      cols: walk.width,
      pixels: slab ? projection(lo, hi, slab.mode) : cut(volume, walk, level),
      colSpacing: spacing[right.axis],
      rowSpacing: spacing[down.axis],
      rowDir,
      colDir,
      position: positionOf(s),
      sliceThickness: step * slices,
      slab: slab ? { ...slab, slices, offsets } : null,
    });
  }

  return {
    count,
    step,
    plane,
    positionOf,
    get: (s, slab) => cache.get(s, slab) ?? cache.keep(build(s, slab), s, slab),
  };
}

/** Slices of an even stack keep their own measured places. */
function voxelPlace({ slices, axes, spacing, origin }: Volume, [i, j, k]: readonly number[]): PatientPoint {
  const base = origin ?? slices[k!]!.position!;
  const depth = origin ? k! * spacing[2] : 0;
  return base.map(
    (value, axis) =>
      value + i! * spacing[0] * axes[0][axis]! + j! * spacing[1] * axes[1][axis]! + depth * axes[2][axis]!,
  ) as PatientPoint;
}

function cut(volume: Volume, walk: Walk, s: number): Volume['data'] {
  if (volume.filling) return cutFromSlices(volume, walk, s);
  const { data } = volume;
  const { width, height } = walk;
  const out = new (data.constructor as Int16ArrayConstructor)(width * height);
  let to = 0;
  for (let y = 0; y < height; y++) {
    let from = walk.start + s * walk.through + y * walk.down;
    for (let x = 0; x < width; x++, from += walk.right) out[to++] = data[from]!;
  }
  return out;
}

function cutFromSlices({ data, slices, rows, cols }: Volume, walk: Walk, s: number): Volume['data'] {
  const { width, height } = walk;
  const out = new (data.constructor as Int16ArrayConstructor)(width * height);
  const planes = slices.map(({ pixels }) => pixels!);
  const size = rows * cols;
  // A step to the right leads along a slice or on to the next one.
  const [next, along] = Math.abs(walk.right) < size ? [0, walk.right] : [Math.sign(walk.right), 0];
  let to = 0;
  for (let y = 0; y < height; y++) {
    const from = walk.start + s * walk.through + y * walk.down;
    let k = Math.floor(from / size);
    let at = from - k * size;
    for (let x = 0; x < width; x++, k += next, at += along) out[to++] = planes[k]![at]!;
  }
  return out;
}

function project({ data, measured }: Volume, walk: Walk, lo: number, hi: number, mode: SlabMode): Volume['data'] {
  const { width, height, through } = walk;
  const size = width * height;
  const mean = mode !== 'mip' && mode !== 'minip';
  const out = mean ? new Float32Array(size) : new (data.constructor as Int16ArrayConstructor)(size);
  let to = 0;
  for (let y = 0; y < height; y++) {
    let line = walk.start + lo * through + y * walk.down;
    for (let x = 0; x < width; x++, line += walk.right) {
      let result = data[line]!;
      let values = 1;
      for (let s = lo + 1, from = line + through; s <= hi; s++, from += through) {
        const value = data[from]!;
        if (measured && Number.isNaN(value)) continue;
        // Nothing was measured in the slices before.
        if (measured && Number.isNaN(result)) result = value;
        else if (mean) {
          result += value;
          values++;
        } else if (mode === 'mip' ? value > result : value < result) result = value;
      }
      out[to++] = mean ? result / values : result;
    }
  }
  return out;
}
