/** Splits a lung mask into the right and the left lung, on the box of the sampled volume. */
import { add, dot } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import type { SampleGrid } from './sampledVolume.ts';

export const LUNG_DISPLAYS = { bones: 0, right: 1, left: 2, both: 3, bonesAndLungs: 4 } as const;
export type LungDisplay = (typeof LUNG_DISPLAYS)[keyof typeof LUNG_DISPLAYS];

/** What the 3D view reads of the lung analysis' mask. */
export interface LungVoxels {
  /** In the order of the volume's slices. */
  images: readonly ImageRecord[];
  w: number;
  h: number;
  /** Voxel (x, y) stands for the image's pixel (x × s, y × s). */
  s: number;
  /** Voxel (x, y, z) at (z × h + y) × w + x; 2 is lung. */
  flag: Uint8Array;
}

export interface LungTexture {
  width: number;
  height: number;
  depth: number;
  /** Two bytes a texel: 255 in the first for the right lung, in the second for the left. */
  data: Uint8Array;
  /** The two lungs were told apart. */
  separate: boolean;
}

const LUNG = 2;
const BINS = 1024;
const MIDDLE = BINS / 2;
/** The gap between the lungs is looked for this many bins to either side of the middle. */
const SEARCH = 154;
const SMOOTHING = 12;
/** A lung's peak lies at least this far from the gap. */
const PEAK_DISTANCE = 50;
/** A gap that is fuller than this share of the smaller peak is none. */
const FULLEST_GAP = 0.65;

/** Gives the left-right patient coordinate of a slice's mask voxels. */
function patientX({ images, s }: LungVoxels, z: number): (x: number, y: number) => number {
  const { position, rowDir, colDir, colSpacing, rowSpacing } = images[z]!;
  const [start, perColumn, perRow] = [position![0], s * colSpacing * rowDir![0], s * rowSpacing * colDir![0]];
  return (x, y) => start + x * perColumn + y * perRow;
}

async function eachLungVoxel(mask: LungVoxels, visit: (patientX: number) => void): Promise<void> {
  const { w, h, flag } = mask;
  const pause = timeSlicer();
  for (let z = 0; z < mask.images.length; z++) {
    const xOf = patientX(mask, z);
    for (let y = 0; y < h; y++) for (let x = 0; x < w; x++) if (flag[(z * h + y) * w + x] === LUNG) visit(xOf(x, y));
    await pause();
  }
}

interface Split {
  sideOf(patientX: number): 0 | 1;
  apart: boolean;
}

/** The valley in the histogram of lung voxels from right to left. */
async function findSplit(mask: LungVoxels): Promise<Split | null> {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  await eachLungVoxel(mask, (x) => {
    low = Math.min(low, x);
    high = Math.max(high, x);
  });
  if (!(high > low)) return null;
  const binOf = (x: number) => clamp(Math.floor(((x - low) / (high - low)) * BINS), 0, BINS - 1);
  const counts = new Uint32Array(BINS);
  await eachLungVoxel(mask, (x) => counts[binOf(x)]!++);
  const smooth = Array.from(counts, (_, i) =>
    counts.subarray(Math.max(0, i - SMOOTHING), i + SMOOTHING + 1).reduce((sum, count) => sum + count, 0),
  );
  // Among equal counts the bin nearest to the middle wins.
  const rank = (bin: number) => smooth[bin]! + Math.abs(bin - MIDDLE) / MIDDLE;
  let split = MIDDLE - SEARCH;
  for (let bin = split; bin <= MIDDLE + SEARCH; bin++) if (rank(bin) < rank(split)) split = bin;
  const rightPeak = Math.max(...smooth.slice(0, split - PEAK_DISTANCE + 1));
  const leftPeak = Math.max(...smooth.slice(split + PEAK_DISTANCE));
  return {
    sideOf: (x) => (binOf(x) < split ? 0 : 1),
    apart: rank(split) < FULLEST_GAP * Math.min(rightPeak, leftPeak),
  };
}

/** Null when the mask holds no usable lung. */
export async function lungTextureData(mask: LungVoxels, grid: SampleGrid): Promise<LungTexture | null> {
  const split = await findSplit(mask);
  if (!split) return null;
  const { w, h, flag } = mask;
  const [width, height, depth] = [Math.ceil(grid.W / 2), Math.ceil(grid.H / 2), grid.D];
  const data = new Uint8Array(width * height * depth * 2);
  const found = [false, false];
  const pause = timeSlicer();
  for (let z = 0; z < depth; z++) {
    // Each slice has an offset of its own where the gantry was tilted.
    const { position, colSpacing, rowSpacing } = mask.images[z]!;
    const offset = add(grid.O, position!, -1);
    const nearest = (axis: 0 | 1, count: number, pixelMm: number) => {
      const start = dot(offset, axis ? grid.C : grid.R) - grid.s[axis] / 2;
      const centre = (texel: number) => start + ((texel + 0.5) * grid.size[axis]) / count;
      return Int32Array.from({ length: count }, (_, texel) => Math.round(centre(texel) / (pixelMm * mask.s)));
    };
    const [columns, rows] = [nearest(0, width, colSpacing), nearest(1, height, rowSpacing)];
    const xOf = patientX(mask, z);
    rows.forEach((my, y) => {
      if (my < 0 || my >= h) return;
      columns.forEach((mx, x) => {
        if (mx < 0 || mx >= w || flag[(z * h + my) * w + mx] !== LUNG) return;
        const side = split.sideOf(xOf(mx, my));
        data[((z * height + y) * width + x) * 2 + side] = 255;
        found[side] = true;
      });
    });
    await pause();
  }
  return found.includes(true) ? { width, height, depth, data, separate: split.apart && !found.includes(false) } : null;
}
