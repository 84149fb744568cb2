/** Older scanners drew texts into the bits that the pixel values leave free. Without their overlay they would stay there. */
import { PIXELS } from '../../file/dataSet.ts';
import { findValue, type Node } from './elementTree.ts';

const OVERLAY_BITS = /^x60[01][02468ace]0100$/;

/** The pixels with those bits cleared; nothing for a file without such overlays. */
export function withoutEmbedded(nodes: Node[]): Buffer | undefined {
  const short = (tag: string) => findValue(nodes, tag)?.readUInt16LE();
  const pixels = nodes.find(({ tag }) => tag === PIXELS);
  const isEmbedded = nodes.some(({ tag, value }) => OVERLAY_BITS.test(tag) && value.length >= 2 && value[0] !== 1);
  const stored = short('x00280101') ?? 16;
  if (!isEmbedded || !pixels || pixels.delimited || short('x00280100') !== 16 || stored >= 16) return undefined;
  const lowest = Math.max(0, (short('x00280102') ?? stored - 1) + 1 - stored);
  const mask = ((1 << stored) - 1) << lowest;
  const cleared = Buffer.from(pixels.value);
  for (let at = 0; at + 1 < cleared.length; at += 2) {
    cleared[at]! &= mask & 0xff;
    cleared[at + 1]! &= (mask >> 8) & 0xff;
  }
  return cleared;
}
