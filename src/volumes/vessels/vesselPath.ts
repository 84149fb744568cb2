/** The way through a bright lumen between two points. */
import { along, distance } from '../../base/geometry/vectors.ts';
import { clamp } from '../../base/numbers.ts';
import type { PatientPoint } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { type Voxel, voxelOf } from '../sampling.ts';
import { voxelPoint } from '../volumeGeometry.ts';
import { boneAsAir } from './boneAsAir.ts';
import { type CostGrid, cheapestRoute } from './cheapestRoute.ts';
import { type Polyline, resample, sectionAxes, smoothed, tangentAt, thinCurve } from './polyline.ts';
import { recentre } from './recentre.ts';
import { atFraction, BRIGHT_HU, brightCentre, discPoints, sortedFinite } from './values.ts';

/** A click moves this far to the brightest voxel. */
const SNAP_MM = 2;
/** The search may stray from the box of the two ends by this, or by a part of their distance. */
const MARGIN_MM = 10;
const MARGIN_SHARE = 0.35;
const WIDE_MARGIN_SHARE = 1.5;
/** A larger box is searched on a coarser grid. */
const MOST_NODES = 2_500_000;
const SCALE_SAMPLES = 20_000;
const PULL_DISC = discPoints(3, 0.5);

type Ends = [from: Voxel, to: Voxel];
type VoxelReader = (i: number, j: number, k: number) => number;
const perAxis = (value: (axis: 0 | 1 | 2) => number): Voxel => [value(0), value(1), value(2)];

function voxelReader(volume: Volume, ct: boolean): VoxelReader {
  const { data, cols, rows } = volume;
  const stored: VoxelReader = (i, j, k) => data[(k * rows + j) * cols + i]!;
  const filter = boneAsAir(volume);
  return ct ? (i, j, k) => filter(stored(i, j, k), i, j, k) : stored;
}

/** The brightest voxel near a point; null when none there has a value. */
function snap(volume: Volume, read: VoxelReader, point: PatientPoint): Voxel | null {
  const at = voxelOf(volume, point);
  const bound = (side: number) =>
    perAxis((axis) =>
      clamp(Math.round(at[axis] + side * Math.ceil(SNAP_MM / volume.spacing[axis])), 0, volume.sizes[axis] - 1),
    );
  const [low, high] = [bound(-1), bound(1)];
  let best: Voxel | null = null;
  let brightest = Number.NEGATIVE_INFINITY;
  for (let k = low[2]; k <= high[2]; k++)
    for (let j = low[1]; j <= high[1]; j++)
      for (let i = low[0]; i <= high[0]; i++) {
        const value = read(i, j, k);
        if (value > brightest) [best, brightest] = [[i, j, k], value];
      }
  return best;
}

/** Its `costs` hold the voxels' values until they are converted. */
interface SearchBox extends CostGrid {
  /** The voxel of the first node, and the voxels from one node to the next. */
  corner: Voxel;
  stride: number;
}

function searchBox(volume: Volume, read: VoxelReader, [a, b]: Ends, share: number): SearchBox {
  const { spacing } = volume;
  const margin = Math.max(MARGIN_MM, share * distance(voxelPoint(volume, ...a), voxelPoint(volume, ...b)));
  const corner = perAxis((axis) => Math.max(0, Math.floor(Math.min(a[axis], b[axis]) - margin / spacing[axis])));
  const extent = perAxis((axis) => {
    const last = Math.min(volume.sizes[axis] - 1, Math.ceil(Math.max(a[axis], b[axis]) + margin / spacing[axis]));
    return last - corner[axis] + 1;
  });
  const stride = Math.max(1, Math.ceil(Math.cbrt((extent[0] * extent[1] * extent[2]) / MOST_NODES)));
  const sizes = perAxis((axis) => Math.ceil(extent[axis] / stride));
  const costs = new Float32Array(sizes[0] * sizes[1] * sizes[2]);
  for (let z = 0, node = 0; z < sizes[2]; z++)
    for (let y = 0; y < sizes[1]; y++)
      for (let x = 0; x < sizes[0]; x++)
        costs[node++] = read(corner[0] + x * stride, corner[1] + y * stride, corner[2] + z * stride);
  return { sizes, spacing: perAxis((axis) => spacing[axis] * stride), costs, corner, stride };
}

interface Brightness {
  background: number;
  /** From the background to the lumen. */
  span: number;
}

function brightnessOf(values: Float32Array): Brightness {
  const every = Math.max(1, Math.floor(values.length / SCALE_SAMPLES));
  const sorted = sortedFinite(Array.from({ length: Math.ceil(values.length / every) }, (_, n) => values[n * every]!));
  const background = atFraction(sorted, 0.5);
  return { background, span: Math.max(1e-6, atFraction(sorted, 0.995) - background) };
}

/** Of one millimetre: about 1 in the lumen and 500 at the background. */
function costOf(value: number, { background, span }: Brightness): number {
  const brightness = clamp((value - background) / span, 0, 1);
  return 1 / (0.002 + brightness * brightness * brightness);
}

/** The voxels of the cheapest way through a box. What is darker than `darkest` is never entered. */
function routeIn(box: SearchBox, ends: Ends, scale: Brightness, darkest = Number.NEGATIVE_INFINITY): Voxel[] | null {
  const { corner, stride, sizes, costs } = box;
  for (let node = 0; node < costs.length; node++)
    costs[node] = costs[node]! >= darkest ? costOf(costs[node]!, scale) : Number.NaN;
  const nodeOf = (voxel: Voxel) =>
    perAxis((axis) => Math.min(sizes[axis] - 1, Math.round((voxel[axis] - corner[axis]) / stride)));
  const route = cheapestRoute(box, nodeOf(ends[0]), nodeOf(ends[1]));
  return route?.map((node) => perAxis((axis) => corner[axis] + node[axis] * stride)) ?? null;
}

/**
 * A route that had to cross a wall may have been cut off from a wide bend by its box, as the two limbs of the aorta are
 * from the arch. A way round within the lumen replaces it, unless that costs more, as a collateral of an occlusion does.
 */
function roundTheBend(volume: Volume, read: VoxelReader, ends: Ends, route: Voxel[], scale: Brightness, ct: boolean) {
  // Among the lungs the background is air, and a wall is far brighter than that.
  const tissue = ct ? Math.max(scale.background, BRIGHT_HU) : scale.background;
  const wall = (tissue + Math.min(read(...ends[0]), read(...ends[1]))) / 2;
  if (route.every((voxel) => read(...voxel) >= wall)) return route;
  const wide = routeIn(searchBox(volume, read, ends, WIDE_MARGIN_SHARE), ends, scale, wall);
  const stepCost = (from: Voxel, to: Voxel) =>
    distance(voxelPoint(volume, ...from), voxelPoint(volume, ...to)) * costOf(read(...to), scale);
  const total = (way: Voxel[]) => way.slice(1).reduce((sum, voxel, i) => sum + stepCost(way[i]!, voxel), 0);
  return wide && total(wide) < total(route) ? wide : route;
}

/** Draws each inner point to the middle of what is bright in the plane across the line. */
function pulled(volume: Volume, read: VoxelReader, line: Polyline, background: number): Polyline {
  const nearest = (point: PatientPoint) => {
    const voxel = voxelOf(volume, point).map(Math.round) as Voxel;
    return voxel.every((index, axis) => index >= 0 && index < volume.sizes[axis]!) ? read(...voxel) : 0;
  };
  return line.map((point, i) => {
    if (i === 0 || i === line.length - 1) return point;
    const [u, v] = sectionAxes(tangentAt(line, i));
    const values = PULL_DISC.map(([x, y]) => nearest(along(point, u, x, v, y)));
    const peak = Math.max(0, ...values.filter(Number.isFinite));
    const centre = brightCentre(PULL_DISC, values, (background + peak) / 2);
    return centre ? along(point, u, centre[0], v, centre[1]) : point;
  });
}

/** Points `every` millimetres apart in the middle of the lumen, from the side of `a`; null when there is no way. */
export function vesselPath(volume: Volume, a: PatientPoint, b: PatientPoint, every = 4, ct = false): Polyline | null {
  const read = voxelReader(volume, ct);
  const [from, to] = [snap(volume, read, a), snap(volume, read, b)];
  if (!from || !to) return null;
  const box = searchBox(volume, read, [from, to], MARGIN_SHARE);
  const scale = brightnessOf(box.costs);
  const direct = routeIn(box, [from, to], scale);
  if (!direct) return null;
  const route = roundTheBend(volume, read, [from, to], direct, scale, ct);
  let line = resample(
    route.map((voxel) => voxelPoint(volume, ...voxel)),
    1,
  );
  for (let round = 0; round < 2; round++) line = smoothed(pulled(volume, read, line, scale.background), 2);
  return thinCurve(recentre(volume, resample(line, 1), ct), every);
}
