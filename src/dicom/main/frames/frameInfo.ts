import type { FrameInfo } from '../../../base/records/images.ts';

const LONGEST_SIDE = 16384;
const DEPTHS: unknown[] = [8, 16, 32];

/** Whether it describes a frame that the codecs can be asked for. */
export function isFrameInfo(info: unknown): info is FrameInfo {
  const { rows, cols, bitsAllocated, samples } = (info ?? {}) as Record<string, unknown>;
  const isSide = (side: unknown) => Number.isInteger(side) && (side as number) >= 1 && (side as number) <= LONGEST_SIDE;
  return isSide(rows) && isSide(cols) && DEPTHS.includes(bitsAllocated) && (samples === 1 || samples === 3);
}
