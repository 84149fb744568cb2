/*
 * Holds the liver calculations to answers that are known beforehand. Echo signals, written out or
 * made from a chosen fat share and R2*, go through the pixel fit or the decay of a region, which
 * must give those numbers back or refuse. Other tables feed plain values to the acquisition
 * checks, the totals and the number reader. The tests share constants and helpers but no changing
 * state.
 */
import { expect, test } from 'vitest';
import { SIX_ECHOES, signalOf } from '../../../../test/studies/dixon.ts';
import { decay } from './decay.ts';
import { fitSlice, type SliceMaps } from './dixonFit.ts';
import { tellsFat } from './fatContrast.ts';
import { type Acquisition, liverTotal } from './liverTotal.ts';
import { parseNumber } from './numberText.ts';
import { fatSuppressed, fieldOf, iron, phasePair } from './physics.ts';

const fitPixel = (signal: number[], options = {}) => {
  const maps = fitSlice(
    signal.map((s) => [s]),
    SIX_ECHOES,
    1.5,
    1,
    1,
    options,
  ) as SliceMaps;
  return Object.fromEntries(Object.entries(maps).map(([key, [value]]) => [key, value]));
};
const NONE = { pdff: NaN, r2: NaN, t2: NaN };

// The background's first echo, 9, is not above the threshold of 9, so water and fat keep their
// initial 0. A NaN echo makes each residual NaN, so no candidate is taken and the amplitude stays
// NaN. A rate of 1500 lies beyond the search, which ends at 1000, so R2* and the fraction are
// withheld.
test.each([
  ['mostly water', [1566, 1139, 1415, 1509, 1156, 956], {}, { pdff: 20, r2: 50, t2: 20 }],
  ['mostly fat', [1425, 772, 1233, 1323, 786, 467], {}, { pdff: 80 }],
  ['background', [9, 8, 7, 6, 5, 4], { threshold: 9 }, { ...NONE, water: 0, fat: 0 }],
  ['an echo without a value', [900, 800, NaN, 600, 500, 400], {}, { ...NONE, water: NaN, fat: NaN }],
  ['too fast a decay', signalOf(SIX_ECHOES, 1.5, 0, 1500), {}, NONE],
  [
    'suppressed fat',
    signalOf(SIX_ECHOES, 1.5, 0, 120),
    { fatFree: true },
    { water: 1000, fat: NaN, pdff: NaN, r2: 120 },
  ],
])('a pixel with %s', (_, signal, options, expected) => {
  expect(fitPixel(signal, options)).toMatchObject(expected);
});

test('too few echoes and an unknown field are refused', () => {
  expect(fitSlice([], SIX_ECHOES.slice(1), 1.5, 0, 0)).toEqual({ refuse: 'echoes' });
  expect(fitSlice([], SIX_ECHOES, NaN, 0, 0)).toEqual({ refuse: 'field' });
});

/** A square of 20 × 20 pixels with Rician noise of 1 % of the amplitude. */
function noisyFit(field: number, tissueAt: (x: number) => [fat: number, r2: number]): SliceMaps {
  // A fixed seed repeats the same noise in each run. The modulus is prime, so the state never
  // reaches 0 and the logarithm below stays finite.
  let seed = 1;
  function random(): number {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  }
  const noise = () => 10 * Math.sqrt(-2 * Math.log(random())) * Math.cos(2 * Math.PI * random());
  const columns = Array.from({ length: 20 }, (_, x) => signalOf(SIX_ECHOES, field, ...tissueAt(x)));
  const echoes = SIX_ECHOES.map((_, k) =>
    Array.from({ length: 400 }, (_, i) => Math.hypot(columns[i % 20]![k]! + noise(), noise())),
  );
  return fitSlice(echoes, SIX_ECHOES, field, 20, 20) as SliceMaps;
}

/**
 * One NaN pixel makes the mean NaN, which fails the comparisons below.
 */
const mean = (values: Float32Array) => values.reduce((sum, value) => sum + value) / values.length;

test.each([1.5, 3])('with noise at %d T the mean of a liver stays near the truth, also with much iron', (field) => {
  for (const fat of [0, 10, 30, 100])
    for (const r2 of [20, 200, 400]) {
      const maps = noisyFit(field, () => [fat, r2]);
      expect(Math.abs(mean(maps.pdff) - fat), `${fat} % at ${r2}`).toBeLessThan(2.5);
      expect(Math.abs(mean(maps.r2) - r2), `${fat} % at ${r2}`).toBeLessThan(6);
    }
});

test('a liver with iron does not take the side of the fat that it touches', () => {
  const { pdff } = noisyFit(1.5, (x) => (x < 10 ? [10, 300] : [90, 40]));
  // The tissues meet between columns 9 and 10, and each strip takes the three columns next to that
  // border. A precision of −0.7 allows 10^0.7 / 2, about 2.5 points.
  const strip = (from: number) => mean(pdff.filter((_, i) => i % 20 >= from && i % 20 < from + 3));
  expect([strip(7), strip(10)]).toEqual([expect.closeTo(10, -0.7), expect.closeTo(90, -0.7)]);
});

// Fat's main peak, 3.4 ppm from water, turns once against it in about 4.6 ms at 1.5 T and 2.3 ms
// at 3 T. Echoes spaced by whole turns see a single phase.
test.each([
  ['even steps', 1.5, [1.2, 2.4, 3.6, 4.8, 6, 7.2], true],
  ['short steps', 3, [0.98, 1.68, 2.38, 3.08, 3.78, 4.48], true],
  ['phase and opposition in turn', 1.5, [2.3, 4.6, 6.9, 9.2, 11.5, 13.8], true],
  ['phase alone', 1.5, [4.6, 9.2, 13.8, 18.4, 23, 27.6], false],
  ['opposition alone', 3, [1.15, 3.45, 5.75, 8.05, 10.35, 12.65], false],
])('whether %s at %d T tells fat from water', (_, field, times, expected) => {
  expect(tellsFat(times, field)).toBe(expected);
});

// Deviations of 10 put the floor at 1.9 × 10 = 19, and an echo counts above 3 × 19 = 57. So 40
// ends the second row after two echoes and the third after one, where the least rate is 1000 ·
// ln(1000 / 57) / 1.2 ≈ 2387.
test.each([
  [[1000, 500, 250, 125], { R: expect.closeTo(0.5776, 3), used: 4, swing: false }],
  [[1000, 500, 40, 30], { R: expect.closeTo(0.5776, 3), two: true }],
  [[1000, 40, 30, 20], { refuse: 'noise', atLeast: expect.closeTo(2387, 0) }],
  [[1000, 995, 990, 985], { refuse: 'flat' }],
  [[1000, 600, 850, 500], { swing: true }],
])('the decay of %j', (signal, expected) => {
  expect(decay(SIX_ECHOES.slice(0, 4), signal, [10, 10, 10, 10])).toMatchObject(expected);
});

// The fitted floor of 40 sets the limit at 120, which the fourth echo no longer passes.
test('a noise plateau ends the echoes that count, also without deviations', () => {
  const signal = SIX_ECHOES.map((t) => 2000 * Math.exp(-0.8 * t) + 40);
  expect(decay(SIX_ECHOES, signal)).toMatchObject({ used: 3 });
});

test('phases, fields, fat suppression and iron', () => {
  expect(phasePair([4.6, 2.3], 1.5)).toMatchObject({ op: 1, ip: 0 });
  expect(phasePair([2.3, 5.24], 1.5)!.shift).toBeCloseTo(49.8, 0);
  expect([phasePair([1.83, 4.6], 1.5), phasePair([2.3, 4.6], 0)]).toEqual([null, null]);
  expect([{ imagingFrequency: 123.2, field: 3 }, { field: 15_000 }, {}].map(fieldOf)).toEqual([
    expect.closeTo(2.894),
    1.5,
    0,
  ]);
  const suppressed = (scanOptions: string) =>
    fatSuppressed({ scanOptions, spectralSuppression: '', spectralExcitation: '' });
  // FS counts as a whole word between separators, not as the start of FS1.
  expect(['PFP\\FS', 'FAT SAT', 'fs', 'SAT_FAT', 'FS1'].map(suppressed)).toEqual([true, true, true, false, false]);
  expect(iron(100, 1.5).map(({ lic }) => lic)).toEqual([expect.closeTo(3.09), expect.closeTo(2.44)]);
  expect([iron(2000, 3), iron(100, 2)]).toMatchObject([[{ over: 26 }], []]);
});

const MULTI: Acquisition = { kind: 'pdff', field: 1.5, teIp: 1.2, teOp: NaN };
const DUAL: Acquisition = { kind: 'sff', field: 1.5, teIp: 4.6, teOp: 2.3 };
const region = (mean: number, n = 100, r2 = 50) => ({
  slice: 0,
  spleen: false,
  main: { mean, n },
  r2: { mean: r2, n },
});

// By pixels: (10 · 100 + 20 · 300) / 400 = 17.5. Against the spleen: (400 − 300 · 500 / 495) / 800
// = 12.12 %; with fat in the spleen it drops out and leaves (400 − 300) / 800 = 12.5 %. An
// undefined grade still comes with a value.
test.each([
  ['weighted by pixels', [region(10), region(20, 300)], MULTI, {}, 17.5, 'S2'],
  ['graded as it is shown', [region(6.36)], MULTI, {}, 6.36, 'S1'],
  ['with much iron', [region(10, 100, 320)], MULTI, {}, 10, undefined],
  ['with the same R2* at 3 T', [region(10, 100, 320)], { ...MULTI, field: 3 }, {}, 10, 'S1'],
  ['relative to the spleen', [], DUAL, { li: 400, lo: 300, si: 500, so: 495 }, 12.12, 'S1'],
  ['with fat in the spleen', [], DUAL, { li: 400, lo: 300, si: 500, so: 400 }, 12.5, 'S1'],
  ['with a late opposed echo', [], { ...DUAL, teOp: 6.9 }, { li: 400, lo: 300 }, 12.5, undefined],
  ['with echoes off phase', [], { ...DUAL, teIp: 5.24 }, { li: 400, lo: 300 }, 12.5, undefined],
  ['darker in phase', [], DUAL, { li: 80, lo: 100 }, -12.5, undefined],
])('the total %s', (_, rows, acquisition, typed, value, grade) => {
  const total = liverTotal(rows, acquisition, typed);
  expect([total.value, total.grade?.grade]).toEqual([expect.closeTo(value), grade]);
});

test('typed numbers are read in the language of the page', () => {
  expect(['1 493,81', '1.5', '1.493,5', ''].map((text) => parseNumber(text, 'ru'))).toEqual([
    1493.81,
    1.5,
    1493.5,
    NaN,
  ]);
  // In English a comma before three final digits groups thousands, but before two it is a decimal
  // sign.
  expect(['1,493.81', '1493,81', '1,493'].map((text) => parseNumber(text, 'en'))).toEqual([1493.81, 1493.81, 1493]);
});
