/*
 * Checks the angiography rules and arithmetic on made-up records, without files or a viewer. The
 * first tests build small series and ask whether they count as an angiography. The others pass
 * bare numbers to the functions for phase times, the peak and the arrival map.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isAngio } from './recognise.ts';
import { laterPhase, peakPhase, phaseSeconds, temporalSlice } from './temporal.ts';

/**
 * The defaults sit exactly on the limits of `isAngio`, 16 slices and 3 phases, so one fewer of
 * either is refused. All phases share one image, so a header given here holds for every phase.
 */
function dynamic(header: Partial<ImageRecord>, slices = 16, count = 3): SeriesRecord {
  const blank = { seriesDesc: '', protocolName: '', pulseSequenceName: '', sequenceName: '', imageType: '' };
  const images = Array<ImageRecord>(slices).fill({ ...blank, ...header } as ImageRecord);
  return { images, phases: Array(count).fill({ images }) } as SeriesRecord;
}

test.each<[Partial<ImageRecord>, boolean]>([
  [{ seriesDesc: 'TWIST' }, true],
  [{ seriesDesc: '4D_TRAK' }, true],
  [{ seriesDesc: 'twist_vibe' }, false],
  [{ seriesDesc: 'twist-vibe', protocolName: 'angio' }, true],
  [{ seriesDesc: 'Ангиография шеи' }, true],
  [{ seriesDesc: 'angiogram' }, false],
  [{ seriesDesc: 'MRA', angioFlag: 'N' }, false],
  [{ angioFlag: 'Y' }, true],
  [{ imageType: 'ORIGINAL\\PRIMARY\\ANGIO_TIME' }, true],
])('phases with %o are an angiography: %s', (header, expected) => {
  expect(isAngio(dynamic(header))).toBe(expected);
});

test('too few phases or slices, or a heart cycle, are no angiography whatever their name', () => {
  const named = { seriesDesc: 'MRA' };
  const series = [dynamic(named, 15), dynamic(named, 16, 2), { ...dynamic(named), cardiac: true as const }];
  expect(series.map(isAngio)).toEqual([false, false, false]);
});

// Clock values read as HHMMSS: 235950 is ten seconds before midnight and 4 is four seconds after
// it, hence 14. Times that run backwards give null.
test.each([
  { phaseTimes: [-5, 0, 7], clock: [], seconds: [0, 5, 12] },
  { phaseTimes: [], clock: [235950, 235958.5, 4], seconds: [0, 8.5, 14] },
  { phaseTimes: [], clock: [100010, 100005, 100020], seconds: null },
  { phaseTimes: [], clock: [], seconds: null },
])('phase times of $phaseTimes and $clock', ({ phaseTimes, clock, seconds }) => {
  const phases = [0, 1, 2].map((i) => ({
    phaseTime: phaseTimes[i] ?? null,
    images: [{ acquisitionTime: clock[i] } as ImageRecord],
  }));
  expect(phaseSeconds(phases)).toEqual(seconds);
});

// Nine tenths of 1000 is 900, which 950 reaches first, at index 2. The later phase is at least 3
// on, but stays within the list: 0 + 3 becomes 2 of three phases.
test('the peak is the first phase that is nearly the brightest, and is compared with a later one', () => {
  expect(peakPhase([100, 500, 950, 1000, 800])).toBe(2);
  expect([laterPhase(2, 12), laterPhase(0, 3)]).toEqual([6, 2]);
});

test('a vessel arrives when it passes half of its peak; other pixels never do', () => {
  const { tmip, arrival } = temporalSlice(
    [
      [100, 600, 10, Number.NaN],
      [300, 900, 150, Number.NaN],
      [900, 700, 20, Number.NaN],
      [1000, 500, 20, Number.NaN],
    ],
    [0, 5, 10, 15],
    150,
  );
  expect([...tmip]).toEqual([1000, 900, 150, 0]);
  // The first pixel passes 500 a third of the way from 300 at 5 s to 900 at 10 s. The second
  // starts above its half, and the third only equals the threshold.
  expect([...arrival]).toEqual([Math.fround(20 / 3), 0, 0, 0]);
});
