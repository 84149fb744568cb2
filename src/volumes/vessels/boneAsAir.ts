/** How traces read a CT: bone and calcium as air, so that they go round it. */
import { clamp } from '../../base/numbers.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { BONE_HU, BRIGHT_HU } from './values.ts';

const AIR_HU = -1000;
/** How far the edge of bone is blurred. */
const RIM_MM = 0.9;

/** Takes a value and the place in voxels that it was read at. */
export type BoneFilter = (value: number, i: number, j: number, k: number) => number;

const SIDES = [-1, 0, 1];
const AROUND = SIDES.flatMap((k) => SIDES.flatMap((j) => SIDES.map((i) => [i, j, k] as const)));

/**
 * The blurred rim of bone goes with it: that is as bright as contrast, and a trace that touches a vertebra would
 * leave its vessel and run along the cortex. A rim has bone on one side and dark tissue on the other, which a lumen
 * beside calcium has not.
 */
export function boneAsAir({ data, sizes: [nx, ny, nz], spacing }: Volume): BoneFilter {
  const [di, dj, dk] = spacing.map((mm) => Math.max(1, Math.round(RIM_MM / mm))) as [number, number, number];
  const at = (i: number, j: number, k: number) =>
    data[(clamp(k, 0, nz - 1) * ny + clamp(j, 0, ny - 1)) * nx + clamp(i, 0, nx - 1)]!;
  function isRim(i: number, j: number, k: number, dark: number): boolean {
    for (const side of AROUND) {
      const byI = side[0] * di;
      const byJ = side[1] * dj;
      const byK = side[2] * dk;
      if (at(i + byI, j + byJ, k + byK) > BONE_HU && at(i - byI, j - byJ, k - byK) < dark) return true;
    }
    return false;
  }
  return (value, i, j, k) => {
    if (!(value > BRIGHT_HU)) return value;
    const dark = Math.max(BRIGHT_HU, value / 2);
    return value > BONE_HU || isRim(Math.round(i), Math.round(j), Math.round(k), dark) ? AIR_HU : value;
  };
}
