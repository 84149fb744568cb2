/*
 * Checks that compressed frames decode to the samples that went in, and that bad ones fail with a
 * telling error. Pictures are made twice, plain and compressed, and read by the same reader, so
 * that a difference can only come from the compression. Cut, mismatched and unsupported frames go
 * straight to the decoder, as do runs of bytes built by hand. The last test patches a finished
 * JPEG file and needs the dcmcjpeg program of DCMTK.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { compressFrames } from '../../../../test/studies/compress.ts';
import { type Compressed, SYNTAXES } from '../../../../test/studies/file.ts';
import { readImage } from '../../../../test/studies/images.ts';
import { gradient, grain } from '../../../../test/studies/phantoms.ts';
import { makeStudy, type SeriesDescription } from '../../../../test/studies/study.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import { COMPRESSED } from '../../file/syntaxes.ts';
import { parseDicom } from '../../parseDicom.ts';
import { decodeFrame } from './decodeFrame.ts';

/**
 * Rows and columns differ, so a mix-up of the two shows. A series that names its own size
 * overrides this one.
 */
const read = (series: SeriesDescription) => readImage({ rows: 30, cols: 41, ...series }, { decodeFrame });

/** The largest difference between two pictures of one size. */
function worst(found: ArrayLike<number> | undefined, expected: ArrayLike<number>): number {
  // Only the places of `expected` are compared below, so samples too many would go unnoticed
  // without this.
  expect(found?.length).toBe(expected.length);
  return Array.from(expected).reduce((most, value, i) => Math.max(most, Math.abs(value - found![i]!)), 0);
}

/**
 * Starts below zero, so a lost sign shows; the slice that uses it is stored as signed.
 */
const GREY = grain(gradient('col', -300, 15), 120);
/**
 * At 41 columns and 30 rows the ramps end at 200 and 165, within a byte.
 */
const COLOURS: SeriesDescription['phantom'] = [gradient('col', 0, 5), gradient('row', 20, 5), 90];

/** The most by which a lossy compression may move a sample; the others keep every bit. */
const LOSSY: Partial<Record<Compressed, number>> = {
  'JPEG baseline': 24,
  'JPEG extended': 24,
  'JPEG-LS near': 2,
  'JPEG 2000': 8,
  HTJ2K: 8,
};

/**
 * A syntax that is in both tables is tested without being named here.
 */
const compressed = (Object.keys(SYNTAXES) as (keyof typeof SYNTAXES)[]).filter((name): name is Compressed =>
  COMPRESSED.has(SYNTAXES[name]),
);

test.each(compressed)('a slice and a colour picture come back from "%s"', async (syntax) => {
  // A syntax missing from LOSSY must match to the last bit.
  const loss = LOSSY[syntax] ?? 0;
  // Lossy ones get a smooth ramp from 10 to 210 in 8 bits: the JPEG codec refuses any other depth.
  // The others get grain in 16 signed bits.
  const slice: SeriesDescription = loss
    ? { phantom: gradient('col', 10, 5), pixels: { allocated: 8 } }
    : { phantom: GREY, pixels: { stored: 16, signed: true } };
  expect(worst((await read({ ...slice, syntax })).pixels, (await read(slice)).pixels!)).toBeLessThanOrEqual(loss);
  const colours = await read({ phantom: COLOURS, syntax });
  expect(worst(colours.rgb, (await read({ phantom: COLOURS })).rgb!)).toBeLessThanOrEqual(loss);
});

// A codec that turned these samples into RGB by itself would have them converted twice, and the
// picture would differ from the uncompressed one.
test.each(['RLE', 'JPEG lossless', 'JPEG-LS'] as const)('"%s" keeps brightness and colour apart', async (syntax) => {
  const ybr: SeriesDescription = { phantom: COLOURS, tags: { PhotometricInterpretation: 'YBR_FULL' } };
  expect((await read({ ...ybr, syntax })).rgb).toEqual((await read(ybr)).rgb);
});

const INFO = { rows: 64, cols: 64, bitsAllocated: 16, samples: 1 };

test.each(compressed.filter((syntax) => !syntax.startsWith('HTJ2K')))(
  'a frame of "%s" that was cut short fails, and the next one does not suffer',
  async (syntax) => {
    // The head check refuses baseline and extended frames of any other depth.
    const bits = /baseline|extended/.test(syntax) ? 8 : 16;
    const samples = Uint8Array.from({ length: (64 * 64 * bits) / 8 }, (_, i) => (i * i) % 251);
    const { frames } = await compressFrames(syntax, [samples], {
      ...INFO,
      samples: 1,
      bitsAllocated: bits,
      bitsStored: bits,
      signed: false,
    });
    const frame = frames[0]!;
    const decode = (length: number) =>
      decodeFrame(SYNTAXES[syntax], frame.subarray(0, length), { ...INFO, bitsAllocated: bits });
    // With nothing at all, RLE misses its 64-byte head and the JPEG family its first marker. The
    // later cuts leave more and more of the data, so the failure has to come from the decoder
    // itself. Each message must begin with the name of the compression.
    for (const part of [0, 0.01, 0.5, 0.9]) await expect(decode(part * frame.length)).rejects.toThrow(/^(JPEG|RLE)/);
    // After a failure decodeWith drops the loaded codec, so this frame shows that a fresh one
    // works. Only the length is compared, since lossy syntaxes change the values.
    expect((await decode(frame.length)).pixels.length).toBe(samples.length);
  },
);

test('what the codecs can not show right is refused', async () => {
  const layout = { ...INFO, samples: 1, bitsAllocated: 16, bitsStored: 12, signed: false } as const;
  const samples = new Uint8Array(64 * 64 * 2);
  const { frames: extended } = await compressFrames('JPEG extended', [samples], layout);
  const { frames: wavelets } = await compressFrames('JPEG 2000 lossless', [samples], layout);
  const wavelet = (info: object) => decodeFrame(SYNTAXES['JPEG 2000'], wavelets[0]!, { ...INFO, ...info });
  // Its head says 12 bits, though the header allocates 16.
  await expect(decodeFrame(SYNTAXES['JPEG extended'], extended[0]!, INFO)).rejects.toThrow('12 bits per sample');
  // 32 × 128 makes as many pixels as 64 × 64, so only a comparison of the sides can tell.
  await expect(wavelet({ cols: 32, rows: 128 })).rejects.toThrow('does not fit the header');
  await expect(wavelet({ bitsAllocated: 8 })).rejects.toThrow('does not fit the header');
  // The syntax is looked up before the frame, so plain samples will do.
  await expect(decodeFrame('1.2.840.10008.1.2.4.100', samples, INFO)).rejects.toThrow(
    'Unsupported transfer syntax 1.2.840.10008.1.2.4.100',
  );
});

/**
 * Puts the 64-byte head before the segments: their number, then where each begins. Two segments of
 * 5 bytes begin at 64 and 69.
 */
function rle(...segments: number[][]): Uint8Array {
  const head = new Uint32Array(16);
  head[0] = segments.length;
  let at = 64;
  for (const [i, segment] of segments.entries()) {
    head[i + 1] = at;
    at += segment.length;
  }
  return Uint8Array.from([...new Uint8Array(head.buffer), ...segments.flat()]);
}

// Each picture has four pixels of 16 bits, so two segments of four bytes, the high bytes first. In
// the first case 0 copies the 1, 128 is skipped and 254 repeats the 2 three times (257 − 254): 1,
// 2, 2, 2. These land behind the low bytes 5, 6, 7, 8.
test.each<[string, number[][], number[] | string]>([
  [
    'a byte of 128 means nothing',
    [
      [0, 1, 128, 254, 2],
      [3, 5, 6, 7, 8],
    ],
    [5, 1, 6, 2, 7, 2, 8, 2],
  ],
  [
    'what a run has too much is dropped',
    [
      [129, 9],
      [5, 1, 2, 3, 4, 5, 6],
    ],
    [1, 9, 2, 9, 3, 9, 4, 9],
  ],
  ['a byte plane is missing', [[253, 1]], 'segments'],
  [
    'a run ends too early',
    [
      [253, 1],
      [3, 1, 2, 3],
    ],
    'cut short',
  ],
])('runs of bytes: %s', async (_, segments, expected) => {
  // Not awaited yet, since some cases expect it to reject.
  const decoded = decodeFrame(SYNTAXES.RLE, rle(...segments), { ...INFO, rows: 2, cols: 2 });
  if (typeof expected === 'string') await expect(decoded).rejects.toThrow(expected);
  else expect([...(await decoded).pixels]).toEqual(expected);
});

test('lossless JPEG keeps its last pixel wherever in a byte its data end', async () => {
  // Each further pixel of an even row takes one more bit.
  const cols = [9, 10, 11, 12, 13, 14, 15, 16];
  // The ramp grows by 1 for each column from 100, so its last pixel is 99 + cols: 108 at 9
  // columns, 115 at 16.
  for (const phantom of [100, gradient('col', 100, 1)])
    for (const image of await Promise.all(
      cols.map((cols) => read({ rows: 1, cols, phantom, syntax: 'JPEG lossless SV1' })),
    ))
      expect(image.pixels?.at(-1)).toBe(phantom === 100 ? 100 : 99 + image.cols);
});

test('a JPEG without a colour marker is read as RGB where its file says so', async () => {
  const folder = testFolder();
  const [plain, packed] = [join(folder, 'plain.dcm'), join(folder, 'packed.dcm')];
  const [file] = await makeStudy({ series: [{ rows: 8, cols: 8, phantom: [255, 255, 255] }] });
  writeFileSync(plain, file!.bytes);
  execFileSync('dcmcjpeg', ['+eb', '+cr', plain, packed]);
  const bytes = readFileSync(packed);
  // The marker becomes a comment, and the samples are named 1, 2, 3 in place of R, G, B.
  bytes[bytes.indexOf('Adobe') - 3] = 0xfe;
  // The names of the samples stand 3 bytes apart in the picture's head, from byte 10, and 2 apart
  // in the scan's, from byte 5. Both must change alike, or the scan would name samples that the
  // picture lacks.
  const picture = bytes.indexOf(Buffer.of(0xff, 0xc0));
  const scan = bytes.indexOf(Buffer.of(0xff, 0xda), picture);
  for (const i of [0, 1, 2]) bytes[picture + 10 + 3 * i] = bytes[scan + 5 + 2 * i] = i + 1;
  const image = (await parseDicom(bytes, packed, decodeFrame)) as ImageRecord;
  // Taken for brightness and colour, 255, 255, 255 would lose about half its green.
  expect([...image.rgb!.subarray(0, 3)]).toEqual([255, 255, 255]);
});
