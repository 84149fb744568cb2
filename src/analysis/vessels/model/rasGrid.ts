/** The grid that the model expects: even cells towards the patient's right, front and head. */

import { dot, type Triple } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { voxelSampler } from '../../../volumes/sampling.ts';
import { voxelPoint } from '../../../volumes/volumeGeometry.ts';
import { leastBy } from '../core/line.ts';

export type Cell = [r: number, a: number, s: number];

export interface RasGrid {
  /** For each of the three directions: the volume's axis along it, whether it runs against that, and its cells. */
  axis: Cell;
  flip: boolean[];
  m: Cell;
  /** The nominal size of a cell in millimetres. */
  t: number;
}

/** Cells of a grid. Values in it run fastest to the right, then to the front, then to the head. */
export interface Box {
  from: Cell;
  size: Cell;
}

const RAS: Triple[] = [
  [-1, 0, 0],
  [0, -1, 0],
  [0, 0, 1],
];

export const eachAxis = (value: (a: 0 | 1 | 2) => number): Cell => [value(0), value(1), value(2)];
export const wholeGrid = ({ m }: RasGrid): Box => ({ from: [0, 0, 0], size: m });
export const cellOf = ([nx, ny]: Triple, index: number): Cell => [
  index % nx,
  Math.floor(index / nx) % ny,
  Math.floor(index / (nx * ny)),
];

export function gridOf({ axes, sizes, spacing }: Volume, t: number): RasGrid {
  const free = new Set([0, 1, 2]);
  const axis = eachAxis((a) => {
    const nearest = leastBy([...free], (one) => -Math.abs(dot(axes[one]!, RAS[a]!)))!;
    free.delete(nearest);
    return nearest;
  });
  const m = eachAxis((a) => Math.max(1, Math.round((sizes[axis[a]]! * spacing[axis[a]]!) / t)));
  return { axis, flip: axis.map((one, a) => dot(axes[one]!, RAS[a]!) < 0), m, t };
}

/** The first and the last cell lie on the centres of the first and the last voxel. */
function voxelIndex({ sizes }: Volume, { axis, flip, m }: RasGrid, a: number, cell: number): number {
  const last = sizes[axis[a]!]! - 1;
  const index = m[a]! > 1 ? (cell * last) / (m[a]! - 1) : 0;
  return flip[a] ? last - index : index;
}

export function worldOf(volume: Volume, grid: RasGrid, point: Triple): PatientPoint {
  const voxel: Cell = [0, 0, 0];
  for (const [a, axis] of grid.axis.entries()) voxel[axis] = voxelIndex(volume, grid, a, point[a]!);
  return voxelPoint(volume, ...voxel);
}

/** With pauses for the page. */
export async function resample(volume: Volume, grid: RasGrid, { from, size }: Box): Promise<Int16Array> {
  const [sample, pause] = [voxelSampler(volume), timeSlicer()];
  const [rights, fronts, heads] = size.map((count, a) =>
    Float64Array.from({ length: count }, (_, i) => voxelIndex(volume, grid, a, from[a]! + i)),
  );
  const [r, a, s] = grid.axis;
  const values = new Int16Array(size[0] * size[1] * size[2]);
  const voxel = new Float64Array(3);
  let at = 0;
  for (const head of heads!) {
    voxel[s] = head;
    for (const front of fronts!) {
      voxel[a] = front;
      for (const right of rights!) {
        voxel[r] = right;
        values[at++] = clamp(Math.round(sample(voxel[0]!, voxel[1]!, voxel[2]!)), -32_768, 32_767);
      }
    }
    await pause();
  }
  return values;
}

/** The smallest box around the cells whose value `counts`, their number and their mean place; null without any. */
export function extentOf(values: Uint8Array, size: Triple, counts: (value: number) => boolean) {
  const [low, high, sum]: [Cell, Cell, Cell] = [[...size], [0, 0, 0], [0, 0, 0]];
  let count = 0;
  for (let at = 0; at < values.length; at++) {
    if (!values[at] || !counts(values[at]!)) continue;
    const cell = cellOf(size, at);
    for (let a = 0; a < 3; a++) {
      low[a] = Math.min(low[a]!, cell[a]!);
      high[a] = Math.max(high[a]!, cell[a]!);
      sum[a]! += cell[a]!;
    }
    count++;
  }
  return count ? { low, high, count, centre: eachAxis((a) => sum[a] / count) } : null;
}
