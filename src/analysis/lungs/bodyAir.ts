/** Air inside the body, and its connected volumes. Voxel (x, y, z) lies at (z × h + y) × w + x. */
import { timeSlicer } from '../../base/yielding.ts';

const LUNG_HU = -500;

/** What the flag of a voxel says. `UNSORTED` is inside air whose volume has not been measured yet. */
export const FLAG = { none: 0, unsorted: 1, lung: 2, otherAir: 3 } as const;

export interface Flags {
  w: number;
  h: number;
  flag: Uint8Array;
  hu: Int16Array;
}

/** Voxels of a flood between two looks at the clock. */
const PIECE = 100_000;

/** Flags the air of one slice that is not connected to its border. `queue` has room for a slice. */
export function flagInsideAir({ w, h, flag, hu }: Flags, queue: Int32Array): void {
  for (let at = 0; at < hu.length; at++) flag[at] = hu[at]! < LUNG_HU ? FLAG.unsorted : FLAG.none;
  let top = 0;
  const reach = (at: number) => {
    if (flag[at] !== FLAG.unsorted) return;
    flag[at] = FLAG.none;
    queue[top++] = at;
  };
  for (let x = 0; x < w; x++) {
    reach(x);
    reach((h - 1) * w + x);
  }
  for (let y = 0; y < h; y++) {
    reach(y * w);
    reach(y * w + w - 1);
  }
  while (top) {
    const at = queue[--top]!;
    if (at % w > 0) reach(at - 1);
    if (at % w < w - 1) reach(at + 1);
    if (at >= w) reach(at - w);
    if (at < (h - 1) * w) reach(at + w);
  }
}

/** Gives the connected volume around `seed` another flag, a piece at a time, and counts its voxels. */
function* flood({ w, h, flag }: Flags, queue: Int32Array, seed: number, to: number): Generator<void, number> {
  const from = flag[seed];
  const plane = w * h;
  let count = 0;
  const reach = (at: number) => {
    if (flag[at] !== from) return;
    flag[at] = to;
    queue[count++] = at;
  };
  reach(seed);
  for (let next = 0; next < count; next++) {
    const at = queue[next]!;
    // Inside air never lies on the border of its slice, so its neighbours in the slice exist.
    reach(at - 1);
    reach(at + 1);
    reach(at - w);
    reach(at + w);
    if (at >= plane) reach(at - plane);
    if (at + plane < flag.length) reach(at + plane);
    if (next % PIECE === PIECE - 1) yield;
  }
  return count;
}

/** A volume of less than this share of the largest is stomach or bowel. */
const LEAST_SHARE = 0.25;
/** Nor is one that is mostly gas, however large: a colon is filled with litres of it before a colonography. */
const GAS = { below: -975, share: 0.5, sampleEvery: 50 };

function isGas(hu: Int16Array, voxels: Int32Array): boolean {
  let [gas, all] = [0, 0];
  for (let i = 0; i < voxels.length; i += GAS.sampleEvery, all++) if (hu[voxels[i]!]! < GAS.below) gas++;
  return gas > GAS.share * all;
}

/** Flags the largest volumes of inside air as lung and the rest as other air. False when the largest is too small. */
export async function flagLungs(flags: Flags, queue: Int32Array, fewestVoxels: number): Promise<boolean> {
  const pause = timeSlicer();
  const fill = async (seed: number, to: number) => {
    const pieces = flood(flags, queue, seed, to);
    for (let piece = pieces.next(); ; piece = pieces.next()) {
      await pause();
      if (piece.done) return piece.value;
    }
  };
  const volumes: { seed: number; count: number }[] = [];
  const nextSeed = (from: number) => flags.flag.indexOf(FLAG.unsorted, from);
  for (let seed = nextSeed(0); seed >= 0; seed = nextSeed(seed)) {
    const count = await fill(seed, FLAG.otherAir);
    if (!isGas(flags.hu, queue.subarray(0, count))) volumes.push({ seed, count });
  }
  const largest = volumes.reduce((most, { count }) => Math.max(most, count), 0);
  if (!largest || largest < fewestVoxels) return false;
  for (const { seed, count } of volumes) if (count >= LEAST_SHARE * largest) await fill(seed, FLAG.lung);
  return true;
}
