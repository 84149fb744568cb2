import type { BlockRegion } from './blockRegion.ts';
import type { Blocks } from './boneBlocks.ts';

/** A connected piece above `above` HU is bone when it is large enough and has its `share` of blocks above `dense`. */
export interface PieceRule {
  above: number;
  leastMm3: number;
  dense: number;
  share: number;
}

/** Marks the pieces that follow the rule. Blocks marked in `leftOut` belong to none; it is overwritten. */
export async function markPieces(
  { peak, edges }: Blocks,
  region: BlockRegion,
  rule: PieceRule,
  mask: Uint8Array,
  leftOut: Uint8Array = new Uint8Array(peak.length),
): Promise<void> {
  const belongs = (block: number) => peak[block]! > rule.above;
  await region.eachPiece(leftOut, belongs, (piece) => {
    if (piece.length * edges[0] * edges[1] * edges[2] < rule.leastMm3) return;
    const dense = piece.reduce((count, block) => count + Number(peak[block]! > rule.dense), 0);
    if (dense >= rule.share * piece.length) for (const block of piece) mask[block] = 1;
  });
}
