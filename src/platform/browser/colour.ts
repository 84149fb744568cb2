/*
 * Splits a hex colour into bytes: "#ff8000" gives r 255, g 128, b 0.
 */
import type { Protocol } from 'devtools-protocol/types/protocol.js';

/** Reads "#rrggbb". */
export function readColour(text: string): Protocol.DOM.RGBA {
  const value = Number.parseInt(text.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}
