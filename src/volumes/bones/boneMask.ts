/** Finds the bones of a CT, in blocks of about 1.2 mm, and leaves the vessels that are filled with contrast. */
import { add, dot } from '../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { originOf } from '../volumeGeometry.ts';
import { type BlockGrid, type Blocks, blocksOf, neighbourFinder } from './boneBlocks.ts';
import { fillMarrowHoles } from './boneHoles.ts';

export interface BoneBlockMask extends BlockGrid {
  /** 1 for a block of bone. */
  mask: Uint8Array;
}

/** In HU. Arteries and plaques lack either the size or the dense core of bone above this. */
const COMPACT = 650;
const CORTEX = 900;
/** Taken for the contrast where no filled aorta tells better. */
const USUAL_CONTRAST = 500;
const FAINTEST_CONTRAST = 180;
/** Growth stays below this, and so out of an artery that is fainter than the aorta. */
const BRIGHTEST_MARROW = 280;
const GROWTH_MM = 4;
/** Blocks between two looks at the clock. */
const RUN = 50_000;

/** A connected piece above `above` is bone when it is large enough and has its `share` of blocks above `dense`. */
interface PieceRule {
  above: number;
  leastMm3: number;
  dense: number;
  share: number;
}

type Pause = ReturnType<typeof timeSlicer>;

/** Works between frames. `aorta` is a point inside the aorta, where the contrast level is read. */
export async function boneMask(volume: Volume, aorta: PatientPoint | null = null): Promise<BoneBlockMask> {
  const level = contrastLevel(volume, aorta);
  const blocks = await blocksOf(volume);
  const mask = new Uint8Array(blocks.peak.length);
  const queue = new Int32Array(mask.length);
  const pause = timeSlicer();
  for (const rule of pieceRules(level)) await markPieces(blocks, rule, mask, queue, pause);
  await fillMarrowHoles(blocks, level, mask);
  await grow(blocks, level, mask, queue, pause);
  return { ...blocks.grid, mask };
}

function contrastLevel(volume: Volume, aorta: PatientPoint | null): number {
  if (!aorta) return USUAL_CONTRAST;
  const { cols, rows, data, axes, spacing } = volume;
  const from = add(aorta, originOf(volume), -1);
  const [i = 0, j = 0, k = 0] = axes.map((axis, n) => Math.round(dot(from, axis) / spacing[n]!));
  const patch: number[] = [];
  for (let y = Math.max(0, j - 3); y <= Math.min(rows - 1, j + 3); y++)
    for (let x = Math.max(0, i - 3); x <= Math.min(cols - 1, i + 3); x++) patch.push(data[(k * rows + y) * cols + x]!);
  const median = patch.sort((a, b) => a - b)[Math.floor(patch.length / 2)] ?? 0;
  return median > FAINTEST_CONTRAST ? median : USUAL_CONTRAST;
}

/** Porous bone can be told from contrast only where that is faint enough. */
function pieceRules(level: number): PieceRule[] {
  const compact = { above: COMPACT, leastMm3: 1500, dense: CORTEX, share: 0.05 };
  const above = Math.max(450, 1.4 * level);
  const porous = { above, leastMm3: 8000, dense: 0, share: 0 };
  const thinRibs = { above, leastMm3: 3000, dense: COMPACT, share: 0.15 };
  return above < COMPACT ? [compact, porous, thinRibs] : [compact];
}

async function markPieces(blocks: Blocks, rule: PieceRule, mask: Uint8Array, queue: Int32Array, pause: Pause) {
  const { peak, edges } = blocks;
  const eachNeighbour = neighbourFinder(blocks.grid);
  const seen = new Uint8Array(peak.length);
  let size = 0;
  let dense = 0;
  const join = (block: number) => {
    if (seen[block] || peak[block]! <= rule.above) return;
    seen[block] = 1;
    queue[size++] = block;
    if (peak[block]! > rule.dense) dense++;
  };
  const seedFrom = (from: number, end: number) => {
    for (let block = from; block < end; block++) if (peak[block]! > rule.above && !seen[block]) return block;
    return end;
  };
  for (let from = 0; from < peak.length; from += RUN) {
    const end = Math.min(peak.length, from + RUN);
    for (let seed = seedFrom(from, end); seed < end; seed = seedFrom(seed, end)) {
      size = dense = 0;
      join(seed);
      for (let next = 0; next < size; next++) {
        eachNeighbour(queue[next]!, join);
        if (next % RUN === RUN - 1) await pause();
      }
      if (size * edges[0] * edges[1] * edges[2] < rule.leastMm3 || dense < rule.share * size) continue;
      for (let n = 0; n < size; n++) mask[queue[n]!] = 1;
    }
    await pause();
  }
}

/** Grows the bone into its marrow, and then by one block into the rim where cortex and soft tissue mix. */
async function grow(blocks: Blocks, level: number, mask: Uint8Array, queue: Int32Array, pause: Pause) {
  const { peak, mean } = blocks;
  const eachNeighbour = neighbourFinder(blocks.grid);
  // The queue holds all bone; each front is a stretch of it.
  let size = 0;
  for (let block = mask.indexOf(1); block >= 0; block = mask.indexOf(1, block + 1)) {
    queue[size++] = block;
    if (size % RUN === 0) await pause();
  }
  const spread = async (from: number, takes: (block: number) => boolean) => {
    const end = size;
    const join = (block: number) => {
      if (mask[block] || !takes(block)) return;
      mask[block] = 1;
      queue[size++] = block;
    };
    for (let next = from; next < end; next++) {
      eachNeighbour(queue[next]!, join);
      if (next % RUN === 0) await pause();
    }
    return end;
  };

  const step = Math.min(...blocks.edges);
  const top = Math.min(0.7 * level, BRIGHTEST_MARROW);
  for (let round = 0, front = 0; round < Math.round(GROWTH_MM / step); round++) {
    const least = round * step < 3 ? 90 : 150;
    front = await spread(front, (block) => mean[block]! > least && mean[block]! < top);
  }
  const rimTop = Math.min(0.85 * level, BRIGHTEST_MARROW);
  await spread(0, (block) => peak[block]! > 100 && mean[block]! < rimTop);
}
