/** Finds the bones of a CT, in blocks of about 1.2 mm, and leaves the vessels that are filled with contrast. */
import type { Volume } from '../../base/records/volumes.ts';
import { type Voxel, voxelOf } from '../sampling.ts';
import { findAortaAsync } from '../vessels/findAorta.ts';
import { BlockRegion } from './blockRegion.ts';
import { addBlurredBone } from './blurredBone.ts';
import { type BlockGrid, type Blocks, blockAt, blocksOf } from './boneBlocks.ts';
import { fillMarrowHoles } from './boneHoles.ts';
import { markPieces, type PieceRule } from './bonePieces.ts';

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
/** Of the contrast level: what is brighter may be a vessel. */
const LUMEN = 0.7;
/** Growth stays below this, and so out of an artery that is fainter than the aorta. */
const BRIGHTEST_MARROW = 280;
const GROWTH_MM = 4;
/** From here on density alone misses most of the ribs and vertebrae. */
const THICK_SLICE_MM = 2;

interface Contrast {
  level: number;
  /** Where it was read. */
  aorta?: Voxel;
}

/** Works between frames. */
export async function boneMask(volume: Volume): Promise<BoneBlockMask> {
  const blocks = await blocksOf(volume);
  const { level, aorta } = await contrastOf(volume);
  const mask = new Uint8Array(blocks.peak.length);
  const region = new BlockRegion(blocks.grid);
  const porous = Math.max(450, 1.4 * level);
  for (const rule of pieceRules(porous)) await markPieces(blocks, region, rule, mask);
  if (aorta && volume.spacing[2] >= THICK_SLICE_MM) {
    const known = { aorta: blockAt(blocks.grid, aorta), lumen: LUMEN * level, dense: porous };
    await addBlurredBone(blocks, region, known, mask);
  }
  await fillMarrowHoles(blocks, LUMEN * level, mask);
  await grow(blocks, region, level, mask);
  return { ...blocks.grid, mask };
}

/** The median of 7 × 7 voxels in the aorta. */
async function contrastOf(volume: Volume): Promise<Contrast> {
  const point = await findAortaAsync(volume, true);
  if (!point) return { level: USUAL_CONTRAST };
  const { cols, rows, data } = volume;
  const aorta = voxelOf(volume, point).map(Math.round) as Voxel;
  const [i, j, k] = aorta;
  const patch: number[] = [];
  for (let y = Math.max(0, j - 3); y <= Math.min(rows - 1, j + 3); y++)
    for (let x = Math.max(0, i - 3); x <= Math.min(cols - 1, i + 3); x++) patch.push(data[(k * rows + y) * cols + x]!);
  const level = patch.sort((a, b) => a - b)[Math.floor(patch.length / 2)] ?? 0;
  return level > FAINTEST_CONTRAST ? { level, aorta } : { level: USUAL_CONTRAST };
}

/** Porous bone can be told from contrast only where that is faint enough. */
function pieceRules(above: number): PieceRule[] {
  const compact = { above: COMPACT, leastMm3: 1500, dense: CORTEX, share: 0.05 };
  const porous = { above, leastMm3: 8000, dense: 0, share: 0 };
  const thinRibs = { above, leastMm3: 3000, dense: COMPACT, share: 0.15 };
  return above < COMPACT ? [compact, porous, thinRibs] : [compact];
}

/** Grows the bone into its marrow, and then by one block into the rim where cortex and soft tissue mix. */
async function grow({ peak, mean, edges }: Blocks, region: BlockRegion, level: number, mask: Uint8Array) {
  await region.startWhere(mask, (block) => mask[block] === 1);
  const step = Math.min(...edges);
  const top = Math.min(LUMEN * level, BRIGHTEST_MARROW);
  for (let round = 0, front = 0; round < Math.round(GROWTH_MM / step); round++) {
    const least = round * step < 3 ? 90 : 150;
    front = await region.spread(front, (block) => mean[block]! > least && mean[block]! < top);
  }
  const rimTop = Math.min(0.85 * level, BRIGHTEST_MARROW);
  await region.spread(0, (block) => peak[block]! > 100 && mean[block]! < rimTop);
}
