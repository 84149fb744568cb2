/** What a JPEG or JPEG 2000 frame says about itself. */
export interface FrameHead {
  width: number;
  height: number;
  components: number;
  /** Bits per sample. */
  precision: number;
}

const JPEG = 0xffd8;
/** The start of a JPEG 2000 frame, which some writers wrap in a file's boxes. */
const JPEG_2000 = Buffer.of(0xff, 0x4f, 0xff, 0x51);
/** Markers among those that begin a picture which don't: tables and an extension. */
const TABLES = [0xffc4, 0xffc8, 0xffcc];
const JPEG_LS_PICTURE = 0xfff7;

/** Nothing when the frame is damaged before it has said all this. */
export function readFrameHead(frame: Uint8Array): FrameHead | undefined {
  const bytes = Buffer.from(frame.buffer, frame.byteOffset, frame.length);
  try {
    if (bytes.readUInt16BE(0) === JPEG) return findPicture(bytes);
    const begin = bytes.indexOf(JPEG_2000);
    return begin < 0 ? undefined : readSize(bytes.subarray(begin));
  } catch {
    return undefined;
  }
}

/** The picture's two corners on a grid. */
function readSize(bytes: Buffer): FrameHead {
  return {
    width: bytes.readUInt32BE(8) - bytes.readUInt32BE(16),
    height: bytes.readUInt32BE(12) - bytes.readUInt32BE(20),
    components: bytes.readUInt16BE(40),
    precision: (bytes.readUInt8(42) & 0x7f) + 1,
  };
}

/** Goes from marker to marker; reading past the end fails. */
function findPicture(bytes: Buffer): FrameHead {
  let at = 2;
  for (;;) {
    const marker = bytes.readUInt16BE(at);
    if ((marker >= 0xffc0 && marker <= 0xffcf && !TABLES.includes(marker)) || marker === JPEG_LS_PICTURE) break;
    // Any number of filling bytes may stand before a marker.
    at += marker === 0xffff ? 1 : 2 + bytes.readUInt16BE(at + 2);
  }
  return {
    precision: bytes.readUInt8(at + 4),
    height: bytes.readUInt16BE(at + 5),
    width: bytes.readUInt16BE(at + 7),
    components: bytes.readUInt8(at + 9),
  };
}
