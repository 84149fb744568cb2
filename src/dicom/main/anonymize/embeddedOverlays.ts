/** Older scanners drew texts into the bits that the pixel values leave free. Without their overlay they would stay there. */
import { PIXELS } from '../../file/dataSet.ts';
import { readFrameHead } from '../frames/frameHead.ts';
import { findValue, type Node } from './elementTree.ts';

const OVERLAY_BITS = /^x60[01][02468ace]0100$/;
/** Of an item in compressed pixels: tag and length. */
const ITEM_HEADER = 8;

interface Embedded {
  pixels: Node;
  /** Bits of a pixel, and how many of them are its value. */
  allocated: number;
  stored: number;
  lowest: number;
}

function embeddedIn(nodes: Node[]): Embedded | undefined {
  const short = (tag: string) => findValue(nodes, tag)?.readUInt16LE();
  const pixels = nodes.find(({ tag }) => tag === PIXELS);
  const isEmbedded = nodes.some(({ tag, value }) => OVERLAY_BITS.test(tag) && value.length >= 2 && value[0] !== 1);
  const allocated = short('x00280100') ?? 16;
  const stored = short('x00280101') ?? allocated;
  if (!isEmbedded || !pixels || stored >= allocated) return undefined;
  return { pixels, allocated, stored, lowest: Math.max(0, (short('x00280102') ?? stored - 1) + 1 - stored) };
}

/** The pixels with those bits cleared; nothing for a file without such overlays. */
export function withoutEmbedded(nodes: Node[]): Buffer | undefined {
  const { pixels, allocated, stored, lowest } = embeddedIn(nodes) ?? {};
  if (!pixels || pixels.delimited) return undefined;
  const mask = (2 ** stored! - 1) * 2 ** lowest!;
  const bytes = Array.from({ length: allocated! / 8 }, (_, place) => Math.floor(mask / 256 ** place) % 256);
  const cleared = Buffer.from(pixels.value);
  for (let at = 0; at < cleared.length; at++) cleared[at]! &= bytes[at % bytes.length]!;
  return cleared;
}

/** Whether compressed pixels carry those bits along, where they can't be cleared. */
export function hidesOverlays(nodes: Node[]): boolean {
  const { pixels, stored } = embeddedIn(nodes) ?? {};
  if (!pixels?.delimited) return false;
  const afterTable = ITEM_HEADER + pixels.value.readUInt32LE(4);
  const head = readFrameHead(pixels.value.subarray(afterTable + ITEM_HEADER));
  // Run lengths say nothing of themselves, and keep every bit.
  return !head || head.precision > stored!;
}
