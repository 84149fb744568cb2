/** Tells from the headers whether a series is one even volume, and where that lies in the patient. */
import { planeOf } from '../base/geometry/planes.ts';
import { add, cross, distance, dot } from '../base/geometry/vectors.ts';
import type { ImageRecord } from '../base/records/images.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { SeriesRecord } from '../base/records/series.ts';
import type { SliceShift, Volume, VolumeGeometry } from '../base/records/volumes.ts';

const FEWEST_SLICES = 3;
const SAME_DIRECTION = 0.005;
const SAME_SIZE = 0.001;
/** Closer images repeat one place: they are echoes or phases. */
const LEAST_GAP_MM = 0.001;
/** Gaps and shifts may differ by this part of the usual gap. */
const UNEVEN = 0.1;
/** Thin slices differ by more when their places are written to a tenth of a millimetre. */
const IN_PLACE_MM = 0.1;
/** Decimal gaps such as 5.5 to 5 must not fail by the last binary digit. */
const ROUNDING = 1e-9;

type Placed = ImageRecord & { position: PatientPoint; rowDir: Vector; colDir: Vector };

export function originOf(volume: VolumeGeometry): PatientPoint {
  return volume.origin ?? volume.slices[0]!.position!;
}

/** Asked for on every frame, so the answer is kept on the series. Null: the series makes no volume. */
export function volumeGeometry(series: SeriesRecord): VolumeGeometry | null {
  if (series.localizer || series.localizerParts || series.nonParallel) return null;
  if (series.geometry === undefined) series.geometry = findGeometry(series.images);
  return series.geometry;
}

/** A volume counts its slices along their normal; from head to feet, say, a series' own images come the other way round. */
export function runsBackwards(series: SeriesRecord): boolean {
  const slices = volumeGeometry(series)?.slices;
  return !!slices && series.images.indexOf(slices[0]!) > series.images.indexOf(slices.at(-1)!);
}

/** The volume's slices in the order in which the series shows them, as slices and as slabs. */
export function slicesAsShown(series: SeriesRecord): ImageRecord[] | undefined {
  const slices = volumeGeometry(series)?.slices;
  return slices && runsBackwards(series) ? [...slices].reverse() : slices;
}

/** A pixel's size is written with few digits. */
const sameSize = (a: number, b: number) => Math.abs(a - b) <= SAME_SIZE * b;

/** Images of one size and direction, each with a place. */
function isStack(images: ImageRecord[]): images is Placed[] {
  const [first] = images;
  if (!first?.rowDir || !first.colDir || images.length < FEWEST_SLICES) return false;
  const { rows, cols, rowDir, colDir, rowSpacing, colSpacing } = first;
  return images.every(
    (image) =>
      image.supported &&
      image.samples === 1 &&
      image.rows === rows &&
      image.cols === cols &&
      sameSize(image.rowSpacing, rowSpacing) &&
      sameSize(image.colSpacing, colSpacing) &&
      !!image.position &&
      !!image.rowDir &&
      !!image.colDir &&
      distance(image.rowDir, rowDir) <= SAME_DIRECTION &&
      distance(image.colDir, colDir) <= SAME_DIRECTION,
  );
}

function findGeometry(all: ImageRecord[]): VolumeGeometry | null {
  // One at an end leaves a volume behind; one in the middle leaves a gap, which is no even volume.
  const images = all.filter(({ damaged }) => !damaged);
  if (!isStack(images)) return null;
  const { rowDir, colDir, rows, cols, colSpacing, rowSpacing } = images[0]!;
  const normal = cross(rowDir, colDir);
  const slices = images
    .map((image) => ({ image, at: dot(image.position, normal) }))
    .sort((a, b) => a.at - b.at)
    .map(({ image }) => image);
  const gap = evenGap(slices, normal);
  if (!gap) return null;
  const spacing: VolumeGeometry['spacing'] = [colSpacing || 1, rowSpacing || 1, gap];
  const shear = meanShift(slices, rowDir, colDir, gap);
  if (!shear) return null;
  const even: VolumeGeometry = {
    slices,
    rows,
    cols,
    normal,
    axes: [rowDir, colDir, normal],
    sizes: [cols, rows, slices.length],
    spacing,
    plane: planeOf(normal),
  };
  return shear === 'straight' ? even : straightened(even, shear);
}

/** The mean distance between slices, since each place may be rounded; 0 when it changes on the way. */
function evenGap(slices: Placed[], normal: Vector): number {
  const levels = slices.map(({ position }) => dot(position, normal));
  const gaps = levels.slice(1).map((level, i) => level - levels[i]!);
  const mean = (levels.at(-1)! - levels[0]!) / gaps.length;
  gaps.sort((a, b) => a - b);
  const middle = gaps[Math.floor(gaps.length / 2)]!;
  const least = gaps[0]!;
  const most = gaps.at(-1)!;
  const even = most <= middle * (1 + UNEVEN + ROUNDING) && least >= middle * (1 - UNEVEN - ROUNDING);
  const inPlace = levels.every((level, i) => Math.abs(level - levels[0]! - i * mean) <= IN_PLACE_MM + ROUNDING);
  return least >= LEAST_GAP_MM && (even || inPlace) ? mean : 0;
}

type Shear = [along: number, down: number];

/** How far each slice lies beside the one before, in millimetres; null when that changes on the way. */
function meanShift(slices: Placed[], rowDir: Vector, colDir: Vector, gap: number): Shear | 'straight' | null {
  const limit = UNEVEN * gap + ROUNDING;
  const steps = slices.slice(1).map((slice, i): Shear => {
    const offset = add(slice.position, slices[i]!.position, -1);
    return [dot(offset, rowDir), dot(offset, colDir)];
  });
  if (steps.every(([x, y]) => Math.hypot(x, y) <= limit)) return 'straight';
  const mean = [0, 1].map((axis) => steps.reduce((sum, step) => sum + step[axis]!, 0) / steps.length) as Shear;
  return steps.every(([x, y]) => Math.hypot(x - mean[0], y - mean[1]) <= limit) ? mean : null;
}

/** Slices scanned with a tilted gantry are shifted into planes that are large enough for all of them. */
function straightened(even: VolumeGeometry, [along, down]: Shear): VolumeGeometry {
  const { rows, cols, slices, spacing, axes } = even;
  const last = slices.length - 1;
  const du = along / spacing[0];
  const dv = down / spacing[1];
  const lean: SliceShift = { du, dv, u0: du < 0 ? -du * last : 0, v0: dv < 0 ? -dv * last : 0, rows, cols };
  const wide = cols + Math.ceil(Math.abs(du) * last - ROUNDING);
  const high = rows + Math.ceil(Math.abs(dv) * last - ROUNDING);
  const first = slices[0]!.position!;
  const origin = first.map(
    (value, axis) => value - lean.u0 * spacing[0] * axes[0][axis]! - lean.v0 * spacing[1] * axes[1][axis]!,
  ) as PatientPoint;
  return { ...even, rows: high, cols: wide, sizes: [wide, high, slices.length], lean, origin };
}

/** The place of a voxel, or of a point between voxels. */
export function voxelPoint(volume: VolumeGeometry | Volume, i: number, j: number, k: number): PatientPoint {
  const { axes, spacing } = volume;
  const [a, b, c] = [i * spacing[0], j * spacing[1], k * spacing[2]];
  return originOf(volume).map(
    (value, axis) => value + a * axes[0][axis]! + b * axes[1][axis]! + c * axes[2][axis]!,
  ) as PatientPoint;
}
