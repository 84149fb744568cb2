/**
 * Thick slices blur the thin cortex of ribs and vertebrae down to the density of contrast, and only specks of it stay
 * dense. Such bone is found around those specks, apart from the vessels, which hang together with the aorta.
 * In doubt a bone stays: a vessel that went with it would look occluded.
 */
import type { BlockRegion } from './blockRegion.ts';
import type { Blocks } from './boneBlocks.ts';
import { markPieces } from './bonePieces.ts';

const BLURRED_CORTEX_HU = 220;
/** How far from a dense speck bone is looked for. It is also the most that a mistaken vessel loses. */
const REACH_MM = 14;
/** Undiluted contrast in a vein, or metal. Its streaks cut arteries off the aorta and join them to bones. */
const STREAKING_HU = 2000;
const STREAK_MM = 8;

export interface Densities {
  /** The block in which the aorta was found. */
  aorta: number;
  /** In HU: above the first a block may be a vessel, above the second it is too dense for one. */
  lumen: number;
  dense: number;
}

export async function addBlurredBone(blocks: Blocks, region: BlockRegion, known: Densities, mask: Uint8Array) {
  const { peak, mean, edges } = blocks;
  const { aorta, lumen, dense } = known;
  const rounds = (mm: number) => Math.ceil(mm / Math.min(...edges));
  const marks = () => new Uint8Array(peak.length);

  const spared = marks();
  region.start(spared, aorta);
  await region.flood((block) => !mask[block] && mean[block]! > lumen);
  await region.flood(() => true, 1);
  await region.startWhere(marks(), (block) => peak[block]! > STREAKING_HU);
  await region.flood(() => true, rounds(STREAK_MM));
  region.addTo(spared);

  const candidates = marks();
  await markPieces(
    blocks,
    region,
    { above: BLURRED_CORTEX_HU, leastMm3: 1500, dense, share: 0.03 },
    candidates,
    spared,
  );
  const isCandidate = (block: number) => candidates[block] === 1;
  await region.startWhere(marks(), (block) => isCandidate(block) && peak[block]! > dense);
  await region.flood(isCandidate, rounds(REACH_MM));
  region.addTo(mask);
}
