/*
 * Builds small studies in memory, reads them through the real decoding path and compares the
 * resulting records with values worked out by hand. Grey words, colour layouts, compressed frames,
 * ADC units and overlays each have a table or test of their own, and failures are checked by the
 * message left on the image. Some tests drop the decoded pixels and call loadPixels on the same
 * record, because a second decoding has to agree with what the record already says.
 */
import { expect, test } from 'vitest';
import { noDecoder, readImage, readImages } from '../../../test/studies/images.ts';
import { gradient, grain } from '../../../test/studies/phantoms.ts';
import { makeStudy, type PixelLayout, type SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { adcUnits } from '../header/adc.ts';
import { loadPixels } from './pixels.ts';

/** A line of pixels from their stored words. */
function words(words: number[], tags: SeriesDescription['tags'], rest: SeriesDescription = {}): SeriesDescription {
  // Tags given here come last, so they can replace PixelData, and any tags inside the rest are
  // lost. Columns must be given as a tag when the words don't hold one pixel each: two words make
  // four pixels of 8 bits.
  return { rows: 1, cols: words.length, ...rest, tags: { PixelData: { vr: 'OW', value: words }, ...tags } };
}

test.each(['implicit', 'big endian'] as const)('a slice keeps its values in syntax "%s"', async (syntax) => {
  const slice: SeriesDescription = { modality: 'CT', rows: 9, cols: 7, phantom: grain(gradient('col', -900, 250), 60) };
  const image = await readImage({ ...slice, syntax });
  expect(image.pixels).toEqual((await readImage(slice)).pixels);
  // Column 3 is -900 + 3 * 250 = -150 before the grain of 60. Without these bounds the test would
  // also pass if both syntaxes were misread alike.
  expect(image.pixels![3]).toBeGreaterThanOrEqual(-210);
  expect(image.pixels![3]).toBeLessThanOrEqual(-90);
});

/**
 * With the high bit at 11 the sample fills the lower 12 bits: 0xf7ff is shifted up and down by 20,
 * which drops the upper f and leaves 0x7ff, 2047. With the high bit at 15 the lowest four bits are
 * the foreign ones, so 0x123f gives 0x123.
 */
const TWELVE = { BitsAllocated: 16, BitsStored: 12, HighBit: 11 };
// In the CT case 63536 is -2000 as a signed word, the padding value, and becomes -2048. The word
// 24 gives -1000 and 65460, which is -76, gives -1100, still above the limit of -1500. The word
// 64960 is -576 and would give -1600, so it counts as filler too. 65535 doesn't fit a signed
// short, and halves are no whole numbers, so both take the way through floats.
test.each<[string, SeriesDescription, number[]]>([
  [
    'foreign bits above the stored ones',
    words([0x0fff, 0xf7ff, 0xa800], { ...TWELVE, PixelRepresentation: 1 }),
    [-1, 2047, -2048],
  ],
  ['stored bits at the top of the word', words([0x123f, 0xfff0], { ...TWELVE, HighBit: 15 }), [0x123, 0xfff]],
  ['words above the range of short integers', words([65535, 1], { BitsStored: 16, HighBit: 15 }), [65535, 1]],
  [
    'bytes in big-endian words',
    words([0x0201, 0x0403], { Columns: 4, BitsAllocated: 8, BitsStored: 8, HighBit: 7 }, { syntax: 'big endian' }),
    [1, 2, 3, 4],
  ],
  ['halves', words([3, 4], { RescaleSlope: 0.5, RescaleIntercept: 0 }), [1.5, 2]],
  [
    'CT: the padding value, air, noise below air and other fillers',
    words(
      [63536, 24, 65460, 64960],
      { PixelRepresentation: 1, BitsStored: 16, HighBit: 15, PixelPaddingValue: -2000 },
      {
        modality: 'CT',
      },
    ),
    [-2048, -1000, -1100, -2048],
  ],
  [
    'an ADC map has no value where the scanner could not fit one',
    words([0, 800], { PixelPaddingValue: 0, SeriesDescription: 'ADC' }),
    [Number.NaN, 800],
  ],
  [
    'a palette keeps its indices, and other images keep their padding value',
    words([7, 0], { PixelPaddingValue: 7, PhotometricInterpretation: 'PALETTE COLOR' }),
    [7, 0],
  ],
])('stored words become values: %s', async (_, series, expected) => {
  const image = await readImage(series);
  expect([...image.pixels!]).toEqual(expected);
  // Gaps and fillers take no part in the range: the CT case must report -1100 to -1000, not -2048.
  const measured = expected.filter((value) => !Number.isNaN(value) && value !== -2048);
  if (series.modality) expect([image.min, image.max]).toEqual([Math.min(...measured), Math.max(...measured)]);
});

// Each row describes the same two pixels, 10, 20, 30 and 40, 50, 60. For brightness 18 with
// differences 135 and 122, red is 18 + 1.402 * (122 - 128), about 9.6, which rounds to 10. The
// last row has four bytes where full samples would take six, which is how shared colour is told
// from unpacked data.
test.each<[string, number[], Record<string, string | number>]>([
  ['by pixel', [10, 20, 30, 40, 50, 60], {}],
  ['by plane', [10, 40, 20, 50, 30, 60], { PlanarConfiguration: 1 }],
  ['as brightness and colour', [18, 135, 122, 48, 135, 122], { PhotometricInterpretation: 'YBR_FULL' }],
  ['with colour shared by neighbours', [18, 48, 135, 122], { PhotometricInterpretation: 'YBR_FULL_422' }],
])('colours stored %s are shown as red, green and blue, again after they left the memory', async (_, bytes, tags) => {
  const series: SeriesDescription = {
    rows: 1,
    cols: 2,
    phantom: [0, 0, 0],
    tags: { ...tags, PixelData: { vr: 'OB', value: Uint8Array.from(bytes) } },
  };
  const [file] = await makeStudy({ series: [series] });
  const image = await readImage(series);
  const first = [...image.rgb!];
  for (const [i, value] of [10, 20, 30, 255, 40, 50, 60, 255].entries())
    expect(Math.abs(first[i]! - value)).toBeLessThan(2);
  // Only frames without pixels are decoded again. The layout is then read from the file, not from
  // the record, whose photometric value may have become RGB by now.
  image.rgb = undefined;
  expect(await loadPixels(image, file!.bytes, noDecoder)).toEqual([image]);
  expect([...image.rgb!]).toEqual(first);
});

// Three words are 6 bytes where two rows of three need 12. Grey samples may have 8, 16 or 32 bits,
// colour only 8, and an error thrown by the decoder ends up in the same field.
test.each<[string, SeriesDescription, RegExp]>([
  ['too few pixels', words([1, 2, 3], { Rows: 2 }), /does not fit the header \(16 bit\)/],
  ['packed bits', words([1, 2, 3], { BitsAllocated: 12 }), /12 bit/],
  ['colours of 16 bits', words([1, 2, 3], { SamplesPerPixel: 3, Columns: 1 }), /16 bit/],
  ['a decoder that fails', { syntax: 'RLE', rows: 4 }, /Nothing is compressed here/],
])('what can not be decoded says so: %s', async (_, series, message) => {
  const image = await readImage(series);
  expect([image.supported, image.pixels, image.rgb]).toEqual([false, undefined, undefined]);
  expect(image.error).toMatch(message);
});

test('compressed frames are found with and without a table of their places', async () => {
  const frames = async (rest: SeriesDescription) => {
    const sent: string[] = [];
    const images = await readImages(
      {
        syntax: 'JPEG lossless SV1',
        layout: 'enhanced',
        slices: 3,
        rows: 16,
        phantom: gradient('slice', 5, 9),
        ...rest,
      },
      {
        decodeFrame: async (_, frame, { rows, cols }) => {
          // Without the fill byte of an odd fragment.
          sent.push(
            Buffer.from(frame)
              .toString('hex')
              .replace(/(ffd9)(00)*$/, '$1'),
          );
          return { pixels: new Uint8Array(rows * cols * 2).fill(sent.length), bitsPerSample: 16, components: 1 };
        },
      },
    );
    expect(images.map((image) => image.pixels![0])).toEqual([0x101, 0x202, 0x303]);
    return sent;
  };
  const known = await frames({});
  expect(new Set(known).size).toBe(3);
  // One fragment for each frame needs no table. Frames cut in two do: without one, the places are
  // searched for in the JPEG data, and a table of zeros is turned down because its offsets don't
  // rise.
  expect(await frames({ offsetTable: false })).toEqual(known);
  expect(await frames({ fragments: 2 })).toEqual(known);
  expect(await frames({ fragments: 2, offsetTable: false })).toEqual(known);
  expect(await frames({ fragments: 2, offsetTable: 'zeros' })).toEqual(known);
});

test('ADC maps of scanners with different units read the same', async () => {
  const map = async (value: number, width: number, pixels?: Partial<PixelLayout>) => {
    const images = await readImages({
      description: 'ADC',
      slices: 2,
      phantom: value,
      pixels,
      tags: { WindowCenter: width / 2, WindowWidth: width },
    });
    // Decoding has to happen after the units are settled, so that the new pixels show whether the
    // scale was kept in the record.
    for (const image of images) image.pixels = undefined;
    // Studies are put together again and again.
    adcUnits({ images });
    // A second call must change nothing: 80 becomes 800 once, not 8000.
    adcUnits({ images });
    const [file] = await makeStudy({ series: [{ description: 'ADC', phantom: value, pixels }] });
    await loadPixels(images[0]!, file!.bytes, noDecoder);
    // The map is constant, so a window taken from its range would be 1 wide; 3000 can only come
    // from the scaled window of the file.
    const { pixels: values, windowWidth, min } = images[0]!;
    return [values![0], min, windowWidth].map((one) => Math.round(one!));
  };
  expect(await map(80, 300)).toEqual([800, 800, 3000]);
  expect(await map(800, 3000)).toEqual([800, 800, 3000]);
  expect(await map(0.8, 3, { slope: 0.001 })).toEqual([800, 800, 3000]);
  expect(await map(0.0008, 0.003, { slope: 1e-6 })).toEqual([800, 800, 3000]);
});

test('an overlay is kept with its place, an empty one or one of many frames is not', async () => {
  // The origin counts from one, so 1 and -3 become top 0 and left -4. Fifteen pixels take two
  // bytes.
  const plane = (group: string, first: number, frames = 1) => ({
    [`${group}0010`]: { vr: 'US', value: 3 },
    [`${group}0011`]: { vr: 'US', value: 5 },
    [`${group}0015`]: { vr: 'IS', value: frames },
    [`${group}0050`]: { vr: 'SS', value: [1, -3] },
    [`${group}3000`]: { vr: 'OW', value: Uint8Array.of(first, 0) },
  });
  // Of these only 6002 is kept: 6000 has no bit set, and 6004 has two frames.
  const tags = { ...plane('6000', 0), ...plane('6002', 6), ...plane('6004', 6, 2) };
  const overlays: ImageRecord['overlays'] = [{ rows: 3, cols: 5, top: 0, left: -4, bits: Uint8Array.of(6, 0) }];
  expect((await readImage({ tags })).overlays).toEqual(overlays);
  expect((await readImage({ tags, layout: 'multi-frame', slices: 2 })).overlays).toBeUndefined();
});
