// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import { CLUTS, clutSwatch } from '../../../dicom/painting/colourTables.ts';
import { paintPoints } from '../../../dicom/painting/paintImage.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { ctGuess } from '../presets/ctWindows.ts';
import { ensurePixels, evictPixels, isLoaded, pixelCache, withPinned } from './pixelCache.ts';

test('colour tables run through their stops', () => {
  // A table is flat, three bytes to a colour, so entry `i` starts at `i * 3`.
  const entry = (table: keyof typeof CLUTS, i: number) => [...CLUTS[table].slice(i * 3, i * 3 + 3)];
  expect([entry('gray', 77), entry('hot', 64), entry('hot', 192)]).toEqual([
    [77, 77, 77],
    [144, 0, 0],
    [255, 201, 3],
  ]);
  expect([entry('rainbow', 128), entry('coolwarm', 128), entry('ice', 192), entry('viridis', 192)]).toEqual([
    [0, 255, 125],
    [221, 220, 220],
    [3, 211, 255],
    [96, 201, 97],
  ]);
  // Exact halves go up.
  expect([entry('green', 204), entry('magenta', 204)]).toEqual([
    [95, 228, 125],
    [238, 100, 225],
  ]);
  expect(clutSwatch('none')).toBe('');
});

// In the first case 0.495 of the 100 foreground values lands on index 49, and 101 + 49 = 150; with
// the 900 zeros counted it would be 0. In the second, 99 values are too few to stand alone, and
// among all 399 the same share falls on a zero.
test.each([
  ['air stays out', [...Array(900).fill(0), ...Array.from({ length: 100 }, (_, i) => 101 + i)], [101, 150]],
  ['too little foreground: everything counts', [...Array(300).fill(0), ...Array(99).fill(50)], [0, 0]],
  ['nothing but holes', Array(200).fill(Number.NaN), [0, 0]],
])('percentiles: %s', (_name, values, expected) => {
  expect(percentiles(Float32Array.from(values), [0, 0.495])).toEqual(expected);
});

/** The grey levels that an image gets. */
function levels(image: Partial<ImageRecord>, view: { ww: number; wc: number; invert?: boolean }): number[] {
  // The stub keeps just the byte array, which is what `levels` reads back.
  vi.stubGlobal(
    'ImageData',
    class {
      constructor(readonly data: Uint8ClampedArray) {}
    },
  );
  // The image is spread last, so a case can replace the default photometric interpretation.
  const whole = { rows: 1, cols: image.pixels!.length, photometric: 'MONOCHROME2', ...image } as ImageRecord;
  const { data } = paintPoints(whole, { invert: false, ...view }, 'gray', '');
  // Grey has equal red, green and blue, so the first of every four bytes is enough.
  return [...data].filter((_, i) => i % 4 === 0);
}

// The window of 100 around 50 runs from 0 to 100. 99.6 gives 253.98, which is cut to 253.
// MONOCHROME1 turns the scale round, 255 - 253 = 2, and `invert` on top of it turns it back.
test('levels run from the lower to the upper edge of the window, cut and not rounded', () => {
  const pixels = Float32Array.of(-9, 0, 99.6, 100, 1e9, Number.NaN);
  expect(levels({ pixels }, { ww: 100, wc: 50 })).toEqual([0, 0, 253, 255, 255, 0]);
  expect(levels({ pixels, photometric: 'MONOCHROME1' }, { ww: 100, wc: 50 })).toEqual([255, 255, 2, 0, 0, 255]);
  expect(levels({ pixels, photometric: 'MONOCHROME1' }, { ww: 100, wc: 50, invert: true })[3]).toBe(255);
});

// This window ends at -15, so 0 and 5 both lie above it and are white, or black when inverted. The
// missing value has to be black in both cases.
test('a map is black where it has no value, whatever the window', () => {
  const pixels = Float32Array.of(0, Number.NaN, 5);
  expect(levels({ pixels, perf: 'mtt' }, { ww: 10, wc: -20, invert: true })).toEqual([0, 0, 0]);
  expect(levels({ pixels, isAdc: true }, { ww: 10, wc: -20 })).toEqual([255, 0, 255]);
  const delay = { perf: 'tmax', skipZero: false, validMask: Uint8Array.of(1, 0, 1) };
  expect(levels({ pixels, ...delay }, { ww: 10, wc: -20 })).toEqual([255, 0, 255]);
  expect(levels({ pixels, dixon: 'pdff' }, { ww: 10, wc: -20 })).toEqual([255, 0, 255]);
});

test('overlay planes are white and cut at the edges of the image', () => {
  // Bits are read from the lowest up: columns 0, 1, 2, 4 and 8 are set. Shifted by -2, columns 2
  // and 4 land on pixels 0 and 2, and the others fall outside the four pixels. The window paints
  // the zeros below black, so white comes from the plane alone.
  const plane = { rows: 1, cols: 9, top: 0, left: -2, bits: Uint8Array.of(0b00010111, 1) };
  expect(levels({ pixels: new Int16Array(4), overlays: [plane] }, { ww: 1, wc: 9 })).toEqual([255, 0, 255, 0]);
});

// "PECTAL" contains the letters CTA inside a word and must not count as angio. Spine outweighs
// head, and the study's description decides where the series' own says nothing.
test.each([
  ['Lung 1.0', '', 'lung'],
  ['Head and spine', '', 'bone'],
  ['CTA neck', '', 'angio'],
  ['PECTAL', '', 'soft'],
  ['Axial', 'КТ головного мозга', 'brain'],
])('a CT series "%s" of "%s" is meant for the window %s', (seriesDesc, studyDesc, expected) => {
  expect(ctGuess({ seriesDesc, studyDesc, kernel: '' })).toBe(expected);
});

const fileImage = (filePath: string) => ({ filePath, supported: true }) as ImageRecord;

test('a file that cannot be read is asked for once and holds nobody up, and may be there again later', async () => {
  vi.useFakeTimers();
  const imagePixels = vi.fn().mockResolvedValue(null);
  vi.stubGlobal('api', { imagePixels });
  const [image, neighbour] = [fileImage('/a'), fileImage('/b')];
  // Both calls share the promise in `image.loading`, so there is one read. The next call returns
  // at once, since the image is unsupported by then.
  await Promise.all([ensurePixels(image), ensurePixels(image)]);
  await ensurePixels(image);
  expect([imagePixels.mock.calls.length, image.supported, neighbour.supported]).toEqual([1, false, true]);
  // Longer than the cache's delay of 2000 ms, after which the image counts as supported and may be
  // read again.
  vi.advanceTimersByTime(5000);
  await ensurePixels(image);
  expect(imagePixels).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});

test('the oldest pixels go first, pinned ones stay until their work ends', async () => {
  const images = ['/1', '/2', '/3'].map((path) => {
    const image = Object.assign(fileImage(path), { pixels: new Int16Array(50) });
    pixelCache.lru.add(image);
    return image;
  });
  vi.stubGlobal('api', { imagePixels: () => Promise.reject(new Error('not needed')) });
  // Three images of 50 two-byte values make 300 bytes. Eviction passes over the pinned oldest one
  // and drops the other two, which leaves 100, within the budget of 150.
  Object.assign(pixelCache, { bytes: 300, budget: 150 });
  // The image is given twice and so pinned twice; both pins must be gone even though the work
  // throws.
  const failed = withPinned([images[0]!, images[0]!], () => {
    evictPixels();
    expect(images.map(isLoaded)).toEqual([true, false, false]);
    throw new Error('work failed');
  });
  await expect(failed).rejects.toThrow('work failed');
  expect([pixelCache.bytes, pixelCache.pinned.size]).toEqual([100, 0]);
});
