/** Bytes as text, by the names that browsers and Node.js have for character sets. */

/** Stands in place of bytes that mean nothing. */
export const UNREAD = '\ufffd';
/** Begins characters of two bytes each, which look like plain letters. */
export const TWO_BYTES = '\x1b$';
// biome-ignore lint/suspicious/noControlCharactersInRegex: escape sequences begin with one
export const ESCAPES = /\x1b[\x20-\x2f]*[\x30-\x7e]/g;

/** Node.js has the decoder, but no type of its name. */
type Decoder = InstanceType<typeof TextDecoder>;
const decoders = new Map<string, Decoder>();

export function decoderOf(decoding: string): Decoder {
  let decoder = decoders.get(decoding);
  if (!decoder) {
    try {
      decoder = new TextDecoder(decoding);
    } catch {
      // A system without this table still shows the Latin part.
      decoder = new TextDecoder();
    }
    decoders.set(decoding, decoder);
  }
  return decoder;
}

/** In one go, Node.js 20 takes windows-1252 for plain Latin 1, which has no "€". */
export function decode(bytes: Uint8Array, decoding: string): string {
  const decoder = decoderOf(decoding);
  return decoder.decode(bytes, { stream: true }) + decoder.decode();
}
