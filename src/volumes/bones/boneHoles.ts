/** The marrow that a ring of bone encloses in a slice. */
import { timeSlicer } from '../../base/yielding.ts';
import { type Blocks, neighbourFinder } from './boneBlocks.ts';

/** In mm². Smaller is an artery in its canal, larger the cavity of the skull. */
const SMALLEST = 100;
const LARGEST = 2500;
const DARKEST_HU = 100;
/** Marrow is mottled; a lumen inside a calcified ring varies by less. */
const EVEN_HU = 45;

/** Adds the holes that look like marrow to the mask. What is brighter than `lumen` may be a vessel. */
export async function fillMarrowHoles({ grid, edges, mean }: Blocks, lumen: number, mask: Uint8Array): Promise<void> {
  const size = grid.mx * grid.my;
  const holesOf = holeFinder(grid.mx, grid.my);
  const pause = timeSlicer();
  for (let from = 0; from < mask.length; from += size) {
    const bone = mask.subarray(from, from + size);
    for (const hole of bone.includes(1) ? holesOf(bone) : []) {
      const area = hole.length * edges[0] * edges[1];
      if (area < SMALLEST || area > LARGEST) continue;
      const values = Array.from(hole, (block) => mean[from + block]!);
      if (isMarrow(values, lumen)) for (const block of hole) bone[block] = 1;
    }
    await pause();
  }
}

function isMarrow(values: number[], lumen: number): boolean {
  const average = values.reduce((sum, value) => sum + value, 0) / values.length;
  const deviation = Math.sqrt(values.reduce((sum, value) => sum + (value - average) ** 2, 0) / values.length);
  return average > DARKEST_HU && !(average > lumen && deviation < EVEN_HU);
}

/** Gives the groups of a layer's blocks that can't be reached from its frame. */
function holeFinder(mx: number, my: number): (bone: Uint8Array) => Int32Array[] {
  const eachNeighbour = neighbourFinder({ mx, my, mz: 1 });
  const taken = new Uint8Array(mx * my);
  const queue = new Int32Array(mx * my);
  let size = 0;
  const close = (block: number) => {
    taken[block] = 1;
  };
  const join = (block: number) => {
    if (taken[block]) return;
    taken[block] = 1;
    queue[size++] = block;
  };
  const flood = () => {
    for (let next = 0; next < size; next++) eachNeighbour(queue[next]!, join);
  };
  return (bone) => {
    // One block thicker than the bone, which closes small gaps in the cortex.
    taken.set(bone);
    for (let block = bone.indexOf(1); block >= 0; block = bone.indexOf(1, block + 1)) eachNeighbour(block, close);
    size = 0;
    for (let i = 0; i < mx; i++) for (const block of [i, (my - 1) * mx + i]) join(block);
    for (let j = 0; j < my; j++) for (const block of [j * mx, j * mx + mx - 1]) join(block);
    flood();
    const holes: Int32Array[] = [];
    for (let seed = taken.indexOf(0); seed >= 0; seed = taken.indexOf(0, seed)) {
      size = 0;
      join(seed);
      flood();
      holes.push(queue.slice(0, size));
    }
    return holes;
  };
}
