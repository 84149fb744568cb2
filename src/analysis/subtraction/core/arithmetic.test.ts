/*
 * Checks the pixel arithmetic, the display window and the motion estimate on pictures made in the
 * test itself. Short rows of numbers go straight into the arithmetic, where the result can be
 * worked out by hand. For window and motion, a mask and a contrast picture are painted from
 * formulas with repeatable noise, so the true shift or enhancement is known beforehand and the
 * estimate is held to a tolerance.
 */
import { expect, test } from 'vitest';
import { PAD, storeShift, subtractPair, toStored } from './arithmetic.ts';
import { motionLevel, motionOf } from './motion.ts';
import { bodyThreshold, earlyContrast, type SubtractedSlice, windowOf } from './statistics.ts';

const row = (...values: number[]) => ({
  pixels: Float32Array.from(values),
  rows: 1,
  cols: values.length,
  slope: 1,
  intercept: 0,
});

test('differences are integers when they can be, and padding of either image is left out', () => {
  expect(subtractPair(row(5, 1), row(2, 4))).toEqual({ pixels: Int16Array.of(3, -3), min: -3, max: 3 });
  expect(subtractPair(row(1.5), row(1)).pixels).toEqual(Float32Array.of(0.5));
  // 39999 is whole but above 32767, so the result stays in floats.
  expect(subtractPair(row(40_000), row(1)).pixels).toEqual(Float32Array.of(39_999));
  // The declared padding is a stored value: 0 × 2 − 10 = −10, which is the first pixel. NaN is
  // padding as well, so 8 − 3 = 5 is the one valid difference.
  const padded = { ...row(-10, Number.NaN, 8), padding: 0, slope: 2, intercept: -10 };
  expect(subtractPair(padded, row(3, 3, 3))).toMatchObject({
    pixels: Int16Array.of(0, 0, 5),
    validMask: Uint8Array.of(0, 0, 1),
  });
  expect(() => subtractPair(row(1, 2), row(1))).toThrow('Неполные пиксельные данные');
  expect(() => subtractPair(row(Number.NaN), row(1))).toThrow('Некорректные пиксельные данные');
});

test('results are stored at the smallest power of two that holds them', () => {
  // 32768 / 32767 is just above 1, so its logarithm rounds up to 1; 65535 / 32767 is just above 2
  // and gives 2.
  expect([0, 0.7, 32767, 32768, 65535].map((most) => storeShift(most))).toEqual([0, 0, 0, 1, 2]);
  // log2(2.5 / 32767) is about −13.7 and rounds up to −13. The tiny value would need far more
  // places and stops at −14.
  expect([2.5, 1e-9].map((most) => storeShift(most, true))).toEqual([-13, -14]);
  // At scale 2, 5 becomes 2.5 and rounds to 3, but −2.5 rounds to −2, as Math.round takes halves
  // upwards. The last pixel is masked out.
  expect([...toStored([5, -5, 1e6, -1e6, 7], 1, Uint8Array.of(1, 1, 1, 1, 0))]).toEqual([3, -2, 32767, -32767, PAD]);
});

type Picture = (x: number, y: number) => number;

function slice(before: Picture, after: Picture, size = 128): SubtractedSlice {
  // A fixed seed gives the same noise on every run. Mask and contrast draw on one sequence in
  // turn, so their noise differs.
  let seed = 1;
  const noise = () => {
    seed = (seed * 16807) % 2147483647;
    return (seed / 2147483647) * 8;
  };
  const paint = (at: Picture) =>
    Float32Array.from(
      { length: size * size },
      (_, i) => at((i % size) - size / 2, Math.floor(i / size) - size / 2) + noise(),
    );
  const [mask, contrast] = [paint(before), paint(after)];
  const difference = contrast.map((value, i) => value - mask[i]!);
  return {
    mask,
    contrast,
    difference,
    body: bodyThreshold(mask),
    rows: size,
    cols: size,
    rowSpacing: 1,
    colSpacing: 2,
  };
}

/**
 * A textured disc of radius 40 around the centre, with a soft edge that lets a shift of part of a
 * pixel show.
 */
const body: Picture = (x, y) => (500 + 100 * Math.sin(x / 5) * Math.cos(y / 7)) / (1 + Math.exp(Math.hypot(x, y) - 40));
const enhanced: Picture = (x, y) => body(x, y) + (Math.hypot(x, y) < 10 ? 200 : 0);

test('the window reaches to what enhanced, or to ten times the noise when nothing did', () => {
  expect(windowOf([slice(body, enhanced)]).ww).toBeCloseTo(205, -1);
  const { ww, sigma } = windowOf([slice(body, body)]);
  // Even noise from 0 to 8 has a deviation of 8 / √12, about 2.3; the difference of two such
  // pictures has √2 times that, about 3.3.
  expect(sigma).toBeCloseTo(3.4, 0);
  expect(ww).toBe(Math.round(10 * sigma));
});

test('a mask as bright as the contrast series is noticed', () => {
  const flat: Picture = (x, y) => (Math.hypot(x, y) < 40 ? 500 : 0);
  const brighter: Picture = (x, y) => flat(x, y) + (Math.hypot(x, y) < 10 ? 100 : 0);
  const [same, enhanced] = [slice(flat, flat), slice(flat, brighter)];
  expect([[same], [enhanced], [enhanced, same, same]].map(earlyContrast)).toEqual([true, false, false]);
});

test.each([
  [0, 0, 'none'],
  [0, 0.7, 'note'],
  [1.4, 0, 'warn'],
  [-9, 12, 'warn'],
])('a shift of (%d, %d) pixels is found, also under a change of brightness', async (dx, dy, level) => {
  const motion = (await motionOf([slice(body, (x, y) => 1.02 * body(x - dx, y - dy))]))!;
  expect(Math.abs(motion.px - Math.hypot(dx, dy))).toBeLessThan(0.2);
  // Columns are 2 mm apart and rows 1 mm, so 1.4 pixels sideways are 2.8 mm.
  expect(Math.abs(motion.mm - Math.hypot(2 * dx, dy))).toBeLessThan(0.4);
  // With paired set to null the level rests on the size of the shift alone.
  expect([motionLevel({ ...motion, paired: null }), motion.atLeast]).toEqual([level, false]);
});

test.each([
  [64, 26, 0],
  [64, 26, 5],
  [128, 55, 0],
  [128, 55, 6],
  [128, 200, 0],
])('on %d² pixels, in a flat body of radius %d, enhancement does not hide a shift of %d', async (size, radius, dx) => {
  // Radius 200 reaches beyond the corners of the picture, so that body shows no edge and the
  // enhancing disc is the only structure.
  const flat: Picture = (x, y) => 500 / (1 + Math.exp(Math.hypot(x, y) - radius));
  const after: Picture = (x, y) => flat(x - dx, y) + (Math.hypot(x - dx - 5, y) < size / 10 ? 100 : 0);
  expect(Math.abs((await motionOf([slice(flat, after, size)]))!.px - dx)).toBeLessThan(0.5);
});

test('without a pixel to compare there is no estimate of motion', async () => {
  // The margin of the search covers so narrow a rim.
  const rim: Picture = (x) => (x < -57 ? 500 : 0);
  expect(await motionOf([slice(rim, rim)])).toBeNull();
});

test('edges that are only brighter make a shift a note', () => {
  const shift = { px: 0.6, mm: 1.2, hit: false, atLeast: false };
  // 1.2 mm is enough for a warning by itself. False lowers it to a note; null, too little to tell,
  // does not.
  expect([false, null].map((paired) => motionLevel({ ...shift, paired }))).toEqual(['note', 'warn']);
});
