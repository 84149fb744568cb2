/*
 * Checks the pixel fit, the choice of b-values and the geometric matching of slices and maps. The
 * fit is tested on plain arrays of numbers. The other tests describe series in a few words, have
 * them read and grouped like a real study, and then question the resulting records. The expected
 * values therefore depend on the limits set in the fitting and matching modules and must move with
 * them.
 */
import { expect, test } from 'vitest';
import { readStudy } from '../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import { groupImages } from '../../dicom/grouping/groupImages.ts';
import { sliceAdc } from './fit.ts';
import { sameSlice, scannerMapOf } from './matching.ts';
import { bValuesInUse } from './state.ts';

/**
 * Works in the comparison below because toEqual takes NaN as equal to NaN.
 */
const NONE = Number.NaN;

// In the bad fit the slope is -ln 2 / 1000, an ADC of 693, with a relative error of about 0.95:
// refused at a limit of 0.5, allowed at 1. The fall beyond the limit is really 6931; the ADC is
// cut to 5000, while eADC uses the uncut slope and stays 0.5.
test.each([
  ['two b-values', [0, 1000], [1000, 368], 0, 1000, 0.368],
  ['three', [0, 1000, 2000], [1000, 368, 135], 0, 1001, 0.135],
  ['a level signal', [0, 500, 1000], [700, 700, 700], 0.1, 0, 1],
  ['a rising signal', [0, 1000], [700, 701], 0, NONE, NONE],
  ['a signal of 0', [0, 1000], [700, 0], 0, NONE, NONE],
  ['noise', [0, 1000], [10, 5], 0, NONE, NONE],
  ['a fall beyond the limit', [0, 100], [1000, 500], 0, 5000, 0.5],
  ['a bad fit', [0, 500, 1000], [1000, 400, 500], 0.5, NONE, NONE],
  ['a bad fit that is allowed', [0, 500, 1000], [1000, 400, 500], 1, 693, 0.5],
  ['a limit that two points cannot test', [0, 1000], [1000, 368], 0.05, 1000, 0.368],
])('ADC and eADC of %s', (_, bValues, signal, fit, adc, eadc) => {
  // The pixel stands beside tissue of 1000, which puts the noise cut at 10.
  const slices = signal.map((value) => [value, ...Array<number>(200).fill(1000)]);
  const maps = sliceAdc(slices, bValues, { noise: 0.01, fit });
  // The maps hold 32-bit floats, so the expected eADC is rounded the same way; 0.368 as a double
  // would not be equal.
  expect([maps.adc[0], maps.eadc[0]]).toEqual([adc, Math.fround(eadc)]);
});

/**
 * Gives the series of the first study only. A description may override the default 4 rows and 10
 * slices.
 */
const seriesOf = async (...series: SeriesDescription[]) =>
  groupImages(await readStudy({ series: series.map((one) => ({ rows: 4, slices: 10, ...one })) }))[0]!.series;

const dwi = (number: number, bValues = [0, 1000]): SeriesDescription => ({ number, description: 'DWI', bValues });

/**
 * The extra fields come last, so given tags replace the default ones as a whole.
 */
const map = (number: number, more: SeriesDescription = {}): SeriesDescription => ({
  number,
  description: 'ADC',
  tags: { ImageType: ['DERIVED', 'PRIMARY', 'DIFFUSION', 'ADC'] },
  ...more,
});

test.each([
  { measured: [0, 1000, 2000], used: [0, 1000] },
  { measured: [0, 2000], used: [0, 2000] },
])('of b = $measured the fit begins with $used', async ({ measured, used }) => {
  expect(bValuesInUse((await seriesOf(dwi(5, measured)))[0]!.bGroup!)).toEqual(used);
});

test('a b-value that the scanner computed is never fitted', async () => {
  const group = (await seriesOf(dwi(5, [0, 800, 1400])))[0]!.bGroup!;
  group[2]!.synthetic = true;
  expect(bValuesInUse(group)).toEqual([0, 800]);
});

test.each<[string, SeriesDescription, boolean]>([
  ['0.4 mm higher', { centre: [0, 0, 0.4] }, true],
  ['0.6 mm higher', { centre: [0, 0, 0.6] }, false],
  ['1 mm aside', { centre: [1, 0, 0] }, false],
  ['of other pixels', { spacing: 3.02 }, false],
  ['in another frame of reference', { tags: { FrameOfReferenceUID: '1.9' } }, false],
])('a slice %s', async (_, other, matches) => {
  // The fourth image of the first series is the reference, and the match must be the very same
  // object, not an equal one.
  const [a, b] = await seriesOf({}, other);
  expect(sameSlice(b!, a!.images[3]!)).toBe(matches ? b!.images[3] : undefined);
});

// A map with 8 of 10 slices falls short of the required 0.9. Map 750 belongs to DWI 7, and DWI 710
// may claim it too, as 7 × 100 + 10.
test.each<[string, SeriesDescription[], number | undefined]>([
  ['the only one', [dwi(7), map(9)], 9],
  ['the one with its number', [dwi(7), map(9), map(750), map(11)], 750],
  ['none of two alike', [dwi(7), map(9), map(11)], undefined],
  ['not that of another DWI', [dwi(8), dwi(7), map(750)], undefined],
  ['that of the DWI whose copy it is', [dwi(710), dwi(7), map(750)], 750],
  ['none that lacks slices', [dwi(7), map(9, { slices: 8 })], undefined],
  [
    'none that was computed later',
    [dwi(7), map(9, { tags: { ImageType: ['DERIVED', 'SECONDARY', 'ADC'] } })],
    undefined,
  ],
])("the scanner's map is %s", async (_, described, number) => {
  // The first description is the DWI in question; it is looked up by number so that the order
  // after grouping does not matter.
  const series = await seriesOf(...described);
  expect(scannerMapOf(series.find((one) => one.number === described[0]!.number)!, series)?.number).toBe(number);
});
