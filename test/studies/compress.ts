/** Compresses frames in every syntax that the program reads, with encoders that it does not use itself where possible. */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import dicomParser from 'dicom-parser';
import { joinBytes } from './elements.ts';
import { type Compressed, dicomFile } from './file.ts';

/**
 * All frames of a call share one layout, and each must fill it: rows × cols × samples ×
 * bitsAllocated / 8 bytes, so 2 × 3 grey pixels of 16 bits take 12.
 */
export interface FrameLayout {
  rows: number;
  cols: number;
  /** 1, or 3 with the samples of a pixel side by side. */
  samples: 1 | 3;
  bitsAllocated: 8 | 16 | 32;
  /**
   * At most bitsAllocated; the highest bit is written as bitsStored − 1, so 12 stored bits end at
   * bit 11.
   */
  bitsStored: number;
  signed: boolean;
}

export interface CompressedFrames {
  frames: Uint8Array[];
  /** What the compression made of the colours. */
  photometric: string;
}

/** Options of DCMTK's encoders. */
const DCMTK: Partial<Record<Compressed, [command: string, ...options: string[]]>> = {
  'JPEG baseline': ['dcmcjpeg', '+eb', '+q', '95'],
  'JPEG extended': ['dcmcjpeg', '+ee', '+q', '95'],
  // The one prediction that halves a sum.
  'JPEG lossless': ['dcmcjpeg', '+el', '+sv', '7'],
  'JPEG lossless SV1': ['dcmcjpeg', '+e1'],
  'JPEG-LS': ['dcmcjpls', '+el'],
  // With colours stored by plane.
  'JPEG-LS near': ['dcmcjpls', '+en', '+md', '2', '+in'],
};

/** Frames are little endian, row by row. */
export async function compressFrames(
  syntax: Compressed,
  frames: readonly Uint8Array[],
  layout: FrameLayout,
): Promise<CompressedFrames> {
  const photometric = layout.samples === 3 ? 'RGB' : 'MONOCHROME2';
  if (syntax === 'RLE') return { frames: frames.map((frame) => runLengths(frame, layout)), photometric };
  const dcmtk = DCMTK[syntax];
  if (dcmtk) return compressWithDcmtk(dcmtk, frames, layout, photometric);
  const encode = await waveletEncoder(syntax, layout);
  // The colour transform is the codestream's own and lossless syntaxes use the reversible one.
  const colours = syntax.endsWith('lossless') || syntax.endsWith('RPCL') ? 'YBR_RCT' : 'YBR_ICT';
  return { frames: frames.map(encode), photometric: layout.samples === 3 ? colours : photometric };
}

/** One segment for each byte of a pixel, the highest first, each row packed by itself. */
function runLengths(frame: Uint8Array, { rows, cols, samples, bitsAllocated }: FrameLayout): Uint8Array {
  const size = bitsAllocated / 8;
  const segments: Uint8Array[] = [];
  for (let sample = 0; sample < samples; sample++) {
    for (let byte = size - 1; byte >= 0; byte--) {
      const packed: number[] = [];
      for (let row = 0; row < rows; row++) {
        const line = new Uint8Array(cols);
        // Byte `size − 1` is the high one in little endian. With 4 columns and one 16-bit sample,
        // the high byte of row 1, column 2 lies at 6 × 2 + 1 = 13.
        for (let col = 0; col < cols; col++) line[col] = frame[((row * cols + col) * samples + sample) * size + byte]!;
        packLine(line, packed);
      }
      // A zero fills up an odd segment, since RLE segments must have an even length.
      if (packed.length % 2) packed.push(0);
      segments.push(Uint8Array.from(packed));
    }
  }
  // The head is 16 words of 4 bytes: the number of segments, then their offsets; words without a
  // segment stay 0. RGB of 8 bits has 3 segments, of 16 bits 6.
  const head = new Uint32Array(16);
  head[0] = segments.length;
  // Offsets count from the start of the head, so the first is 64; segments of 10 and 6 bytes begin
  // at 64 and 74.
  segments.reduce((at, segment, i) => {
    head[i + 1] = at;
    return at + segment.length;
  }, 64);
  return joinBytes([new Uint8Array(head.buffer), ...segments]);
}

/**
 * Appends a row to `packed` as counted stretches: 1 2 2 3 3 3 becomes 2 1 2 2 (a count less one
 * and three bytes as they are), then 254 3 (three times 3).
 */
function packLine(line: Uint8Array, packed: number[]): void {
  // Length of the run from `at`, 1 to 128, since one count byte can't tell of more.
  const runAt = (at: number) => {
    let end = at + 1;
    while (end < line.length && end - at < 128 && line[end] === line[at]) end++;
    return end - at;
  };
  for (let at = 0; at < line.length; ) {
    const run = runAt(at);
    if (run > 1) {
      packed.push(257 - run, line[at]!);
      at += run;
      continue;
    }
    let end = at + 1;
    // A pair stays among the single bytes, because breaking off for it would save nothing; three
    // alike end the stretch.
    while (end < line.length && end - at < 128 && runAt(end) < 3) end++;
    packed.push(end - at - 1, ...line.subarray(at, end));
    at = end;
  }
}

/** Sends all frames through one run of the tool and takes the fragments out of its file. */
async function compressWithDcmtk(
  [command, ...options]: [string, ...string[]],
  frames: readonly Uint8Array[],
  layout: FrameLayout,
  photometric: string,
): Promise<CompressedFrames> {
  // A folder of its own keeps calls that run at once from overwriting each other's files.
  const folder = await mkdtemp(join(tmpdir(), 'quillora-frames-'));
  try {
    const plain = join(folder, 'plain.dcm');
    const packed = join(folder, 'packed.dcm');
    const set = {
      SOPClassUID: '1.2.840.10008.5.1.4.1.1.7',
      SOPInstanceUID: '2.25.1',
      SamplesPerPixel: layout.samples,
      PhotometricInterpretation: photometric,
      PlanarConfiguration: layout.samples === 3 ? 0 : undefined,
      NumberOfFrames: frames.length,
      Rows: layout.rows,
      Columns: layout.cols,
      BitsAllocated: layout.bitsAllocated,
      BitsStored: layout.bitsStored,
      HighBit: layout.bitsStored - 1,
      PixelRepresentation: Number(layout.signed),
      PixelData: joinBytes([...frames]),
    };
    await writeFile(plain, dicomFile(set));
    await promisify(execFile)(command, [...options, plain, packed]);
    const result = dicomParser.parseDicom(await readFile(packed));
    const fragments = result.elements.x7fe00010?.fragments ?? [];
    // Fragment i is taken as frame i below, which holds when the tool writes one fragment for each
    // frame.
    if (fragments.length !== frames.length) throw new Error(`${command} gave ${fragments.length} fragments`);
    // The bytes are copied out of the file's buffer, and the photometric interpretation is read
    // back because an encoder may convert colours.
    return {
      frames: fragments.map(({ position, length }) =>
        Uint8Array.from(result.byteArray.subarray(position, position + length)),
      ),
      photometric: result.string('x00280004') ?? photometric,
    };
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

interface WaveletEncoder {
  getDecodedBuffer(info: object): Uint8Array;
  getEncodedBuffer(): Uint8Array;
  encode(): void;
  setQuality(lossless: boolean, quality: number): void;
  setProgressionOrder(order: number): void;
  setDecompositions(count: number): void;
  delete(): void;
}

/**
 * Loads the codec once and returns a function that makes an encoder for each frame, so no settings
 * carry over between frames.
 */
async function waveletEncoder(syntax: Compressed, layout: FrameLayout): Promise<(frame: Uint8Array) => Uint8Array> {
  const load = createRequire(import.meta.url);
  const highThroughput = syntax.startsWith('HTJ2K');
  const module = await load(highThroughput ? '@cornerstonejs/codec-openjph' : '@cornerstonejs/codec-openjpeg/wasmjs')();
  const Encoder: new () => WaveletEncoder = highThroughput ? module.HTJ2KEncoder : module.J2KEncoder;
  return (frame) => {
    const encoder = new Encoder();
    try {
      const info = {
        width: layout.cols,
        height: layout.rows,
        bitsPerSample: layout.bitsStored,
        componentCount: layout.samples,
        isSigned: layout.signed,
        isUsingColorTransform: layout.samples === 3,
      };
      // The encoder hands out its input buffer for this layout, so the frame must be written there
      // before `encode`.
      encoder.getDecodedBuffer(info).set(frame);
      // Must agree with the choice of colour transform in `compressFrames`; RPCL is lossless too,
      // although its name doesn't say so.
      const lossless = syntax.endsWith('lossless') || syntax.endsWith('RPCL');
      encoder.setQuality(lossless, lossless ? 0 : 0.001);
      // Each one halves the picture, and nothing smaller than a pixel is left to halve.
      encoder.setDecompositions(Math.min(5, Math.floor(Math.log2(Math.min(layout.rows, layout.cols)))));
      // 2 is "resolution, position, component, layer".
      if (syntax === 'HTJ2K RPCL') encoder.setProgressionOrder(2);
      encoder.encode();
      // Copied before `delete`, which frees memory that the garbage collector doesn't manage.
      return Uint8Array.from(encoder.getEncodedBuffer());
    } finally {
      encoder.delete();
    }
  };
}
