/** Volume and density of the lungs in a mask. */
import { timeSlicer } from '../../base/yielding.ts';
import { FLAG } from './bodyAir.ts';
import { LOWEST_HU, type LungMask } from './lungMask.ts';
import { thicknessesOf } from './sliceStep.ts';

/** Lung below this is of low attenuation. */
export const EMPH_HU = -950;

export interface LungNumbers {
  /** Litres. */
  volL: number;
  /** Per cent of the lung voxels below `EMPH_HU`. */
  laa: number;
  /** HU. */
  mean: number;
  /** The 15th percentile, HU. */
  p15: number;
}

/** `share` is the slice's thickness as a part of the usual one. */
function countSlice(histogram: Float64Array, { w, h, flag, hu }: LungMask, z: number, share: number): void {
  for (let at = z * w * h, end = at + w * h; at < end; at++)
    if (flag[at] === FLAG.lung) histogram[hu[at]! - LOWEST_HU]! += share;
}

export async function lungNumbers(mask: LungMask): Promise<LungNumbers> {
  // One bin for each HU up to 0; no lung voxel comes near that.
  const histogram = new Float64Array(1 - LOWEST_HU);
  const pause = timeSlicer();
  const thicknesses = thicknessesOf(mask.images);
  for (let z = 0; z < mask.n; z++) {
    countSlice(histogram, mask, z, thicknesses[z]! / mask.step);
    await pause();
  }
  const total = (counts: Float64Array) => counts.reduce((sum, one) => sum + one, 0);
  const count = total(histogram);
  let below = 0;
  const p15 = histogram.findIndex((voxels) => {
    below += voxels;
    return below >= 0.15 * count;
  });
  return {
    volL: (count * mask.vox) / 1e6,
    laa: (100 * total(histogram.subarray(0, EMPH_HU - LOWEST_HU))) / count,
    mean: total(histogram.map((voxels, bin) => voxels * (bin + LOWEST_HU))) / count,
    p15: p15 + LOWEST_HU,
  };
}
