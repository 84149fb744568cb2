/** Damaged files are left out or say that they can't be shown. None may hang, fail the call or show a picture of the wrong size. */
import { expect, test } from 'vitest';
import { joinBytes } from '../../test/studies/elements.ts';
import { dicomFile } from '../../test/studies/file.ts';
import { gradient } from '../../test/studies/phantoms.ts';
import { makeStudy, type SeriesDescription } from '../../test/studies/study.ts';
import { parseDicom } from './parseDicom.ts';
import type { DecodeFrame } from './pixels/frames.ts';
import { loadPixels } from './pixels/pixels.ts';

/**
 * Returns the frame's bytes untouched, as 16-bit samples of one component, so the tests need no
 * real decoder.
 */
const decodeFrame: DecodeFrame = async (_, frame) => ({ pixels: frame, bitsPerSample: 16, components: 1 });

const KINDS: [string, SeriesDescription][] = [
  ['plain', {}],
  ['implicit', { syntax: 'implicit', openSequences: true }],
  ['big endian', { syntax: 'big endian' }],
  ['deflated', { syntax: 'deflated' }],
  ['enhanced', { layout: 'enhanced', slices: 3, openSequences: true }],
  ['compressed', { layout: 'enhanced', slices: 3, syntax: 'RLE', fragments: 2 }],
  [
    'radiograph',
    {
      modality: 'DX',
      tags: { VOILUTSequence: [{ LUTDescriptor: [256, 0, 8], LUTData: { vr: 'OW', value: new Uint8Array(256) } }] },
    },
  ],
];

/** The same numbers in every run. */
function numbers(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    // `Math.imul` keeps the low 32 bits exactly, where a plain product would lose them to
    // rounding. `>>> 0` makes the state unsigned, so the result runs from 0 to `below - 1`: a
    // state of 2 ** 31 gives 2 for `below` = 4.
    state = (Math.imul(state, 1103515245) + 12345) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

test.each(KINDS)('flipped and cut copies: %s', async (_, series) => {
  const [file] = await makeStudy({ uid: '1.2', series: [{ rows: 8, phantom: gradient('col'), ...series }] });
  const random = numbers(file!.bytes.length);
  const end = performance.now() + 1500;
  // Deflated bytes that were changed hardly ever unpack.
  const least = series.syntax === 'deflated' ? 0 : 21;
  let shown = 0;
  // The time limit counts only once `least` pictures were shown, so a slow machine goes on, up to
  // 1500 copies.
  for (let copy = 0; copy < 1500 && (shown < least || performance.now() < end); copy++) {
    const bytes = Uint8Array.from(file!.bytes);
    // One to four bytes change, as `random(4)` starts the count at 0 to 3. The first 132 bytes,
    // the preamble and the "DICM" mark, stay whole, or the copy would be refused before its
    // elements are read.
    for (let flips = random(4); flips >= 0; flips--)
      bytes[132 + random(bytes.length - 132)] = random(3) ? random(256) : 255;
    // One copy in four is cut, possibly down to no bytes at all.
    const cut = random(4) ? bytes : bytes.subarray(0, random(bytes.length));
    const images = [(await parseDicom(cut, 'file', decodeFrame)) ?? []].flat();
    for (const { rows, cols, pixels, rgb, supported } of images) {
      expect((pixels ?? rgb)?.length ?? 0).toBe(pixels ? rows * cols : rgb ? rows * cols * 4 : 0);
      if (pixels || rgb) shown++;
      else expect(supported).toBe(false);
    }
  }
  // Without this the test would also pass if every copy were left out.
  expect(shown).toBeGreaterThanOrEqual(least);
});

test('a file that is cut anywhere is left out, and its known image turns into one that can not be shown', async () => {
  const [file] = await makeStudy({ series: [{ rows: 8 }] });
  for (let length = 0; length < file!.bytes.length; length += 7)
    expect(await parseDicom(file!.bytes.subarray(0, length), 'file', decodeFrame)).toBeUndefined();
  const image = [(await parseDicom(file!.bytes, 'file', decodeFrame, { pixels: false }))!].flat()[0]!;
  // `loadPixels` reports the failure in the image it was given, so the next line looks at `image`
  // itself.
  expect(await loadPixels(image, file!.bytes.subarray(0, -9), decodeFrame)).toEqual([]);
  expect([image.supported, image.error]).toEqual([false, 'The file ends too early']);
});

test('endless nesting and a header that ends in zeros are given up early', async () => {
  const sequence = new Uint8Array([0x08, 0x00, 0x40, 0x11, 0x53, 0x51, 0, 0, 0xff, 0xff, 0xff, 0xff]);
  const item = new Uint8Array([0xfe, 0xff, 0x00, 0xe0, 0xff, 0xff, 0xff, 0xff]);
  const head = dicomFile({ SOPClassUID: '1.2' });
  // Each level takes 20 bytes, so the whole nesting is only about 1 MB.
  const deep = joinBytes([head, ...Array.from({ length: 50_000 }, () => [sequence, item]).flat()]);
  const zeros = new Uint8Array(100_000_000);
  // Zeros right after the head stand where `readElements` checks each tag. In the last case they
  // lie inside an open item, which the library reads through before that check is reached.
  for (const bytes of [deep, joinBytes([head, zeros]), joinBytes([head, sequence, item, zeros])])
    expect(await parseDicom(bytes, 'file', decodeFrame)).toBeUndefined();
});
