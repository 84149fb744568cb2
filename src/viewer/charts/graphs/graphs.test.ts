/*
 * Checks the calculations behind the graphs against numbers worked out by hand: the verdict on a
 * signal curve, the body region, the slice for each phase, profile samples and histogram bins.
 * Most tests are tables whose rows run through one body. Verdicts are joined into a single line of
 * text, so the rows depend on the exact Russian wording and on the order of the findings. Images
 * are plain literals except in the slice test, where `readStudy` supplies them.
 */
import { expect, test } from 'vitest';
import { readStudy } from '../../../../test/studies/images.ts';
import { type BodyRegion, bodyRegionOf, classify } from './enhancement.ts';
import { slicesForRoi } from './phaseSamples.ts';
import { bilinear, distributionOf, samplesAlong } from './sampling.ts';

/**
 * Seconds from the first phase with contrast, which is at index 1. The phase at 120 still counts
 * as early, the one at 240 is late.
 */
const TIMES = [-90, 0, 60, 120, 240];

// In the first row the early peak is 200, so the late change is (150 - 200) / 200 = -25%, type
// III. The row ending in 175 gives -12.5%, told as -13% because halves round away from zero.
test.each<[BodyRegion, number[], number[] | null, string]>([
  [
    'breast',
    [100, 180, 200, 195, 150],
    TIMES,
    'тип III (вымывание) · раннее усиление 100% · пик 100% (60 с) · отсроченная фаза -25% к раннему пику',
  ],
  [
    'breast',
    [100, 150, 170, 180, 199],
    TIMES,
    'тип I (нарастающий) · раннее усиление 80% · пик 99% (240 с) · отсроченная фаза +11% к раннему пику',
  ],
  // Exactly 10 % either way is a plateau.
  ['breast', [100, 150, 170, 180, 198], TIMES, 'тип II (плато) · раннее усиление 80%'],
  ['breast', [100, 150, 170, 180, 162], TIMES, 'тип II (плато) · раннее усиление 80%'],
  ['breast', [200, 300, 400, 400, 311], TIMES, 'пик 100% (60 с) · отсроченная фаза -22%'],
  ['breast', [100, 150, 200, 175], [-60, 0, 60, 200], 'отсроченная фаза -13%'],
  ['breast', [100, 105, 109, 90, 80], TIMES, 'пик 9% (60 с) · пик меньше 10% от нативной фазы, тип не определяется'],
  ['breast', [100, 180, 235], null, 'пик 135% (фаза 3) · тип кривой не определён: нет времени фаз'],
  ['breast', [100, 180, 150], [-60, 0, 100], 'тип кривой не определён: последняя фаза снята через 100 с после'],
  ['prostate', [100, 180, 200, 195, 150], TIMES, 'пик 100% (60 с) · последняя фаза -25% к пику'],
  ['other', [100, Number.NaN, 200], null, 'нет данных во всех фазах'],
  ['other', [0, 100, 200], null, 'в первой фазе нет сигнала'],
])('%s, %j at %j', (region, signal, times, expected) => {
  const { type, findings } = classify({ signal, times, region, formatTime: (seconds) => `${seconds} с` });
  const told = [type, ...findings].filter(Boolean).join(' · ');
  // Only a part has to match, so a row may give just the piece it is about.
  expect(told).toContain(expected);
  expect(told.includes('раннее')).toBe(region === 'breast' && times !== null);
  expect(!!type).toBe(/^тип I|отсроченная фаза -/.test(expected));
});

// Differences in HU: 70 - 6 = +64, then 58 - 70 = -12. In the last row nothing exceeds the first
// phase, so that is the peak, and 120 - 310 = -190.
test.each([
  [[6, 70, 58], 'пик +64 HU (фаза 2) · последняя фаза -12 HU к пику'],
  [[-12, 60], 'пик +72 HU (фаза 2)'],
  [[310, 160, 120], 'пик в первой фазе · последняя фаза -190 HU к пику'],
])('a CT of %j tells differences', (signal, expected) => {
  const { findings } = classify({ signal, times: null, region: 'other', isCt: true, formatTime: String });
  expect(findings.join(' · ')).toBe(expected);
});

test.each([
  ['BREAST', '', 'dyn', 'breast'],
  ['', 'МРТ молочных желёз', 'dyn', 'breast'],
  ['PELVIS', '', 'Prostate DCE', 'prostate'],
  ['LIVER', 'Abdomen', 'dyn', 'other'],
])('the body region of %s, "%s", "%s" is %s', (bodyPart, studyDesc, seriesDesc, region) => {
  expect(bodyRegionOf({ bodyPart, studyDesc }, seriesDesc)).toBe(region);
});

test('a region finds its slice in each phase by position, and none where a phase misses it', async () => {
  const images = await readStudy({ series: [{ slices: 4, thickness: 4, rows: 2, cols: 2 }] });
  // The second phase lacks the first slice, so going by index 2 would pick the wrong image; the
  // third lacks the wanted slice itself. The tolerance is half the thickness, 2, and no neighbour
  // may stand in.
  const phases = [images, images.slice(1), images.filter((_, i) => i !== 2)].map((some) => ({ images: some }));
  expect(slicesForRoi(phases, images[2]!, 2)).toEqual([images[2], images[2], null]);
});

test('a profile blends between pixel centres and has no value outside the image', () => {
  const image = { cols: 3, rows: 2, pixels: Float32Array.of(0, 10, 20, 100, 110, Number.NaN) };
  // A quarter along the rows gives 2.5 and 102.5, and halfway between them is 52.5.
  expect(bilinear(image, 0.25, 0.5)).toBe(52.5);
  expect(bilinear(image, 1.5, 0.5)).toBeNaN();
  // Past the outermost pixel centres the nearest pixel is used: -0.4 rounds to column 0.
  expect(bilinear(image, -0.4, 1)).toBe(100);
  // Length 2 makes 4 steps. Less the half-pixel shift, x runs 0, -0.5, -1, -1.5, -2, and -0.5
  // still rounds to column 0.
  const values = samplesAlong(image, [0.5, 0.5], [-1.5, 0.5]).map(([, value]) => value);
  expect(values).toEqual([0, 0, Number.NaN, Number.NaN, Number.NaN]);
  // Even a line of 0.3 pixels gets the minimum of 2 steps, hence 3 samples.
  expect(samplesAlong(image, [1, 1], [1.3, 1])).toHaveLength(3);
});

// For 1 to 10 the bin count is raised to 8, the width becomes ceil(10 / 8) = 2, and 5 bins
// suffice. Of the 2500 fractions, p10 is the value at index 250, that is 125.
test.each<[string, number[], object]>([
  [
    'whole values',
    [10, 9, 8, 7, 6, 5, 4, 3, 2, 1],
    { lo: 0.5, w: 2, counts: [2, 2, 2, 2, 2], p10: 2, median: 5.5, p90: 10 },
  ],
  ['one whole value', [-7, -7, -7], { lo: -7.5, w: 1, counts: [3], median: -7 }],
  ['one fraction', [0.5, 0.5], { counts: [2, 0, 0, 0, 0, 0, 0, 0] }],
  ['many fractions', Array.from({ length: 2500 }, (_, i) => i / 2), { counts: { length: 48 }, p10: 125, p90: 1125 }],
])('the histogram of %s', (_, values, expected) => {
  const found = distributionOf(values);
  expect(found).toMatchObject(expected);
  // No value may fall outside the bins, the greatest included.
  expect(found.counts.reduce((a, b) => a + b)).toBe(values.length);
});
