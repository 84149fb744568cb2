/** JPEG decoders take three samples for brightness and colour differences unless a marker says otherwise. */

const JFIF = 0xe0;
const ADOBE = 0xee;
const BASELINE = 0xc0;
const EXTENDED = 0xc1;
const SCAN = 0xda;
/** Sampled once across and once down. */
const FULL_SIZE = 0x11;

/** The Adobe marker with the transform 0: the samples are red, green and blue. */
const RGB_MARKER = [
  0xff,
  ADOBE,
  0,
  14,
  ...Array.from('Adobe', (letter) => letter.charCodeAt(0)),
  0,
  100,
  0,
  0,
  0,
  0,
  0,
];

/** For a frame whose file says RGB. What the frame itself says of its colours holds. */
export function markedAsRgb(frame: Uint8Array): Uint8Array {
  if (tellsItsColours(frame)) return frame;
  const marked = new Uint8Array(frame.length + RGB_MARKER.length);
  marked.set([...frame.subarray(0, 2), ...RGB_MARKER]);
  marked.set(frame.subarray(2), 2 + RGB_MARKER.length);
  return marked;
}

function tellsItsColours(frame: Uint8Array): boolean {
  let at = 2;
  while (frame[at] === 0xff && frame[at + 1] !== SCAN) {
    const marker = frame[at + 1];
    if (marker === JFIF || marker === ADOBE) return true;
    // Only colour differences are stored coarser than the first sample.
    if ((marker === BASELINE || marker === EXTENDED) && frame[at + 11] !== FULL_SIZE) return true;
    at += marker === 0xff ? 1 : 2 + frame[at + 2]! * 256 + frame[at + 3]!;
  }
  return false;
}
