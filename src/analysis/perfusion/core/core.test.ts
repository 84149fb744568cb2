/*
 * Checks the perfusion calculation from phase images to finished maps on synthetic series whose
 * right answers are known beforehand. `series` turns a signal function of x, y and phase into 40
 * phases of images, the artery finders and `computeSteps` run on them, and `at` reads single
 * pixels of the first slice. Where a test needs a known flow, delay or leak, `gamma` gives the
 * ΔR2* course and `signalOf` the signal that belongs to it. The timing, slice table, fits, stored
 * settings and motion text are also called directly. The first group shares one series and must
 * leave it unchanged; tests that damage a series build their own.
 */
import { describe, expect, test } from 'vitest';
import { bolusSignal, IN_BRAIN } from '../../../../test/studies/perfusion.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import { applyGrid, findArtery, findArteryAuto, mergeArteries, remeasure } from './arteries.ts';
import { blur, findBrain, pixelTable } from './brain.ts';
import { gammaFit, reconvolve } from './fits.ts';
import { computeSteps, mapWindow, type PerfusionResult } from './maps.ts';
import { motionText } from './motionText.ts';
import { DEFAULTS, type MapId, settingsFrom, storedText } from './settings.ts';
import { gapsOf, rows, times } from './sliceTable.ts';
import { passage, timing } from './timing.ts';

/**
 * Seconds. It has to agree with the echo time of 30 ms in AXIAL, or the curves computed from the
 * images would not be those that `signalOf` put in.
 */
const TE = 0.03;
const STEP = 1.5;
const AXIAL = { rowDir: [1, 0, 0], colDir: [0, 1, 0], echoTime: 30, repetitionTime: 1500 };
const count = <V>(length: number, make: (i: number) => V) => Array.from({ length }, (_, i) => make(i));

/**
 * The signal function gets no slice number, so the slices of a phase are the same picture, 5 apart
 * along z. Pixels run row by row: at size 128, index 130 is x 2, y 1.
 */
function series(signal: (x: number, y: number, phase: number) => number, size = 128, slices = 1) {
  return count(40, (phase) => {
    const pixels = Float32Array.from({ length: size * size }, (_, i) => signal(i % size, Math.floor(i / size), phase));
    const image = (k: number) => ({ ...AXIAL, cols: size, rows: size, position: [0, 0, 5 * k], pixels });
    // Times begin at 100, so `times` gives 0 for the first phase only if it counts from there.
    return {
      phaseTime: (100 + phase * STEP) as number | null,
      images: count(slices, image) as unknown as ImageRecord[],
    };
  });
}

/**
 * Rounds to three significant digits, so that 207.04 compares equal to 207.
 */
const at = ({ out, table }: PerfusionResult, [x, y]: readonly [number, number], ...ids: MapId[]) =>
  ids.map((id) => Number(out[id][0]![y * table[0]![0]!.cols + x]!.toPrecision(3)));

/**
 * The inverse of the ΔR2* calculation for a baseline of 1000: 0 gives 1000, and 20 gives 1000 ·
 * e^(−0.6), about 549.
 */
const signalOf = (r2: number) => 1000 * Math.exp(-TE * r2);
/**
 * Highest at 3 · 1.5 = 4.5 s after the start, which is three phases, with a value of about 54.
 */
const gamma = (tau: number) => (tau > 0 ? 12 * tau ** 3 * Math.exp(-tau / 1.5) : 0);

describe('two tissues and an artery', () => {
  const brain = series(bolusSignal, 128, 5);

  test('absolute maps', async () => {
    const aif = (await findArteryAuto(brain, DEFAULTS))!;
    expect([aif.arteries.map(({ k }) => k), aif.auto]).toEqual([[0, 1, 2, 3, 4], true]);
    const result = await computeSteps(brain, { ...DEFAULTS, aif });
    expect(at(result, IN_BRAIN.a, 'rcbv', 'rcbf', 'mtt', 'ttp', 'pbp')).toEqual([9.66, 125, 4.63, 24, 90]);
    expect(at(result, IN_BRAIN.b, 'rcbv', 'rcbf', 'mtt', 'ttp', 'pbp')).toEqual([20, 265, 4.54, 24, 80]);
    // This pixel lies outside the brain mask, where maps keep their initial 0.
    expect(at(result, [5, 5], 'rcbv', 'ttp')).toEqual([0, 0]);
    expect(mapWindow('rcbv', result.out.rcbv, result.mask, true)).toEqual([0, expect.closeTo(20, 0)]);
  });

  test('relative maps have the median at 100, and vessels leave all of them', async () => {
    const result = await computeSteps(brain, { ...DEFAULTS, vessels: 3 });
    // Tmax stays 0 because the relative model has no artery to measure a delay against and does
    // not write that map.
    expect(at(result, IN_BRAIN.a, 'rcbv', 'rcbf', 'tmax')).toEqual([100, 100, 0]);
    // The same ratio as on the absolute maps: 20 / 9.66 · 100 is 207.
    expect(at(result, IN_BRAIN.b, 'rcbv')).toEqual([207]);
    expect(at(result, IN_BRAIN.artery, 'rcbv', 'rcbf', 'mtt', 'ttp', 'pbp')).toEqual([0, 0, 0, 0, 0]);
    // Nine pixels in each of the five identical slices exceed the cut of 3 · 100.
    expect(result.vessels).toBe(45);
  });

  test('a blur leaves even tissue as it is and spreads its edge', async () => {
    const result = await computeSteps(
      brain.map((one) => ({ ...one, images: one.images.slice(0, 2) })),
      { ...DEFAULTS, kernel: 1 },
    );
    expect([IN_BRAIN.a, [19, 55], [18, 55]].flatMap(([x, y]) => at(result, [x!, y!], 'pbp'))).toEqual([90, 90, 0]);
    // A mean over the neighbours that exist, not over nine: the corner has four, 9 / 4 = 2.25, the
    // pixel beside it six, 9 / 6 = 1.5, and the third column is out of reach.
    expect([...blur(Int16Array.of(9, 0, 0, 0, 0, 0), 3, 2, 1)]).toEqual([2.25, 1.5, 0, 2.25, 1.5, 0]);
  });

  test('a click finds the artery near it, whose grid can take more pixels', async () => {
    expect(await findArtery(brain, 2, [1, 1], DEFAULTS)).toBeNull();
    const artery = (await findArtery(brain, 2, [72, 52], DEFAULTS))!;
    expect(artery).toMatchObject({ k: 2, level: 10, pts: [[74, 54]], peakAt: 14 });
    // Changing the selection alone does not move the artery; `applyGrid` rebuilds `pts` from it.
    // Of the two cells added here only one brings a new point.
    artery.grid.sel.push(0, 13);
    applyGrid(artery);
    expect(artery.pts.join(' ')).toBe('74,54 75,54');
    // One artery set by hand is enough for the merged one to count as not automatic.
    const aif = mergeArteries([{ ...artery, auto: true }, artery])!;
    expect(aif.auto).toBe(false);
    // The square root halves the logarithm of the signal ratio and so the ΔR2* curve, which makes
    // 0.6 a bound with some room. Three slices are needed to keep slice 2, where the artery lies.
    const weaker = series((x, y, phase) => Math.sqrt(bolusSignal(x, y, phase)), 128, 3);
    const again = (await remeasure(weaker, aif, DEFAULTS))!;
    expect(again.pts).toEqual(aif.pts);
    expect(again.curve[15]).toBeLessThan(0.6 * aif.curve[15]!);
  });

  test('an artery without a curve gives empty maps, not NaN', async () => {
    // A spectrum of zeros leaves the deconvolution kernel empty, and an artery area of 0 must not
    // become a divisor.
    const aif = { ...(await findArteryAuto(brain, DEFAULTS))!, curve: count(40, () => 0) };
    const result = await computeSteps(brain, { ...DEFAULTS, aif });
    expect(at(result, IN_BRAIN.a, 'rcbv', 'rcbf', 'mtt', 'tmax')).toEqual([0, 0, 0, 0]);
    expect(result.tmaxMask[0]!.includes(1)).toBe(false);
  });
});

// Columns 2 and 10, eight apart, count as one artery, while 2 and 11, nine apart, count as two.
// Two neighbouring pixels alone give none.
test.each([
  [[2, 10, 10], 1],
  [[2, 11, 11], 2],
  [[2, 3], 0],
])('strong pixels in the columns %j make %i arteries', async (columns, arteries) => {
  // Only the third entry moves down a row: [2, 10, 10] marks (2, 5), (10, 5) and (10, 6).
  const strong = (x: number, y: number) => columns.some((column, i) => x === column && y === 5 + Number(i === 2));
  // The third candidate lies beside the second, and is weaker.
  const brain = series((x, y, phase) => bolusSignal(strong(x, y) ? 75 : 45, 55, phase) + (y === 6 ? 50 : 0), 16);
  // Counting row 5 only keeps the weaker third candidate from standing in for the second. A null
  // result counts as no arteries.
  const found = (await findArteryAuto(brain, DEFAULTS))?.arteries.filter(({ pts }) => pts[0]![1] === 5) ?? [];
  expect(found).toHaveLength(arteries);
});

test('with noise and a known residue, flows come out in their order and delays with their sign', async () => {
  const artery = count(40, (phase) => gamma((phase - 12) * STEP));
  const tissues = [20, 40, 60, 80].map((flow, i) => {
    const delay = [2, 0, 0, -2][i]!;
    const residue = (lag: number) => (lag < 0 ? 0 : Math.exp((-lag * STEP) / 4));
    return count(40, (phase) =>
      artery.reduce(
        (sum, value, from) => sum + ((flow * 1.04) / 0.73 / 6000) * value * residue(phase - from - delay) * STEP,
        0,
      ),
    );
  });
  let seed = 1;
  // A fixed seed makes the noise the same on every run. It lies between −10 and 10, against a
  // baseline of 1000.
  const noise = () => {
    seed = (seed * 48271) % 2147483647;
    return (seed / 2147483647 - 0.5) * 20;
  };
  // Row 0 is the artery; below it each tissue fills a band of eight columns.
  const brain = series((x, y, phase) => signalOf((y ? tissues[x >> 3]! : artery)[phase]!) + noise(), 32);
  const aif = await findArteryAuto(brain, DEFAULTS);
  const { out } = await computeSteps(brain, { ...DEFAULTS, aif });
  // Leaves out the artery's row and divides by all 8 · 31 pixels of the band, so a pixel without a
  // value pulls the mean down.
  const mean = (id: MapId, tissue: number) =>
    out[id][0]!.reduce((sum, value, i) => (i >= 32 && (i % 32) >> 3 === tissue ? sum + value : sum), 0) / (8 * 31);
  const flows = count(4, (tissue) => mean('rcbf', tissue));
  expect(flows).toEqual(flows.toSorted((a, b) => a - b));
  expect(flows[3]! / flows[1]!).toBeCloseTo(2, 0);
  // Two phases of delay are 2 · 1.5 = 3 s, met here to within half a second.
  expect(mean('tmax', 0) - mean('tmax', 2)).toBeCloseTo(3, 0);
  expect(mean('tmax', 3)).toBeLessThan(0);
});

test.each([
  ['no', []],
  ['one', [1.3]],
  ['three', [1.5, 1.25, 1.1]],
])('%s bright first phases: the arteries stay in the artery, and delays keep their seconds', async (_, bright) => {
  // Start phases. The vein is as strong as the artery but four phases later, so height alone
  // cannot tell them apart.
  const [artery, vein, early, late] = [12, 16, 13, 17].map((start) =>
    count(40, (phase) => gamma((phase - start) * STEP)),
  ) as [number[], number[], number[], number[]];
  const courseAt = (x: number, y: number) => {
    if (y > 28) return vein;
    if (x < 3 && y < 3) return artery;
    return (x < 16 ? early : late).map((value) => value / 8);
  };
  const brain = series((x, y, phase) => signalOf(courseAt(x, y)[phase]!) * (bright[phase] ?? 1), 32);
  const aif = (await findArteryAuto(brain, DEFAULTS))!;
  expect(aif.pts.every(([x, y]) => x < 3 && y < 3)).toBe(true);
  for (const leak of [false, true]) {
    const result = await computeSteps(brain, { ...DEFAULTS, aif, leak });
    const [near, far] = [at(result, [8, 16], 'tmax')[0]!, at(result, [24, 16], 'tmax')[0]!];
    // The tissues start one and five phases after the artery: 1 · 1.5 and 5 · 1.5 seconds. The
    // leakage correction must not shift them.
    expect([near, far]).toEqual([1.5, 7.5]);
  }
});

test('the leakage correction gives a leaking tumour its volume back, and is not claimed without a fit', async () => {
  const pass = count(40, (phase) => gamma((phase - 12) * STEP) / 8);
  // The running integral of the pass, in the form that the correction fits. Subtracting it bends
  // the curve of pixel (0, 0) down and costs it volume.
  const leaked = (phase: number) => 0.05 * STEP * pass.slice(0, phase + 1).reduce((a, b) => a + b);
  const brain = series((x, y, phase) => signalOf(pass[phase]! - (x + y ? 0 : leaked(phase))), 16);
  const [plain, corrected] = await Promise.all([false, true].map((leak) => computeSteps(brain, { ...DEFAULTS, leak })));
  expect(at(plain!, [0, 0], 'rcbv')[0]).toBeLessThan(80);
  // The other 255 pixels are alike and hold the median, so 100 is the volume without a leak. The
  // precision of −1 allows a difference of 5.
  expect(at(corrected!, [0, 0], 'rcbv')[0]).toBeCloseTo(100, -1);
  // An even signal gives a reference curve of zeros, the fit is singular, and the result must say
  // that nothing was corrected.
  const still = await computeSteps(
    series(() => 1000, 4),
    { ...DEFAULTS, leak: true },
  );
  expect([corrected!.leak, still.leak]).toEqual([true, false]);
});

test('late tissue keeps its first pass open unless the doctor set the end', async () => {
  // Pixel (0, 0) runs five phases, or 7.5 s, behind the rest, too little of the image to move the
  // common timing.
  const brain = series((x, y, phase) => bolusSignal(45, 55, x + y ? phase : phase - 5), 16);
  expect(at(await computeSteps(brain, DEFAULTS), [0, 0], 'rcbv')[0]).toBeCloseTo(100, -1);
  expect(at(await computeSteps(brain, { ...DEFAULTS, end: 20 }), [0, 0], 'rcbv')[0]).toBeLessThan(50);
});

// Settings out of range are pulled into order, not refused. A baseline from phase 39 still leaves
// every value inside the 40 phases, and one that ends before it begins shrinks to its first phase.
// An end of 3 becomes 15, one after the arrival.
test.each([
  [{}, [1, 13, 14, 16, 20]],
  [{ baseFrom: 39 }, [37, 37, 38, 38, 39]],
  [{ baseFrom: 5, baseTo: 2 }, [5, 5, 14, 16, 20]],
  [{ baseFrom: 15 }, [15, 16, 17, 17, 21]],
  [{ end: 3 }, [1, 13, 14, 16, 15]],
])('the timing with %j', (settings, expected) => {
  const { skip, baseEnd, arrival, peak, end } = timing(
    count(40, (phase) => bolusSignal(45, 55, phase)),
    { ...DEFAULTS, ...settings },
  );
  expect([skip, baseEnd, arrival, peak, end]).toEqual(expected);
});

// A drop counts as a bolus only with the right shape: drift, a single low phase and a lasting step
// do not. In the last case the course stands still at its phase 16 from phase 37 on, so the return
// is never seen.
test.each([
  ['a bolus of a tenth', (phase: number) => bolusSignal(45, 55, phase), 'whole'],
  [
    'a weak one after bright first phases',
    (phase: number) => bolusSignal(45, 55, phase) ** 0.6 * (phase ? 1 : 1.5),
    'whole',
  ],
  ['activation of a percent', (phase: number) => 1000 + 10 * Math.sin(phase / 3), 'none'],
  ['the same after a bright first phase', (phase: number) => (phase ? 1000 + 10 * Math.sin(phase / 3) : 1500), 'none'],
  ['a slow drift', (phase: number) => 1000 - phase, 'none'],
  ['a drift of a tenth', (phase: number) => 1050 - 2.5 * phase, 'none'],
  ['a cough', (phase: number) => (phase === 24 ? 800 : 1000), 'none'],
  ['a head that moved', (phase: number) => (phase < 22 ? 1000 : 930), 'none'],
  ['a bolus before the head moved', (phase: number) => bolusSignal(45, 55, phase) * (phase < 30 ? 1 : 0.8), 'whole'],
  [
    'a bolus that leaves a fifth behind',
    (phase: number) => Math.min(bolusSignal(90, 55, phase), phase < 14 ? 1000 : 960),
    'whole',
  ],
  ['a scan that ends in the bolus', (phase: number) => bolusSignal(45, 55, Math.min(16, phase - 21)), 'cut'],
])('%s: contrast passes or not', async (_, signal, expected) => {
  // All 16 pixels are alike, so the brain's curve follows the signal under test.
  const { curve } = await findBrain(pixelTable(rows(series((_x, _y, phase) => signal(phase), 4))), 10);
  expect(passage(curve)).toBe(expected);
});

test('an incomplete slice is left out, missing times are guessed, and an unread image fails the maps', async () => {
  const brain = series(() => 1000, 2, 3);
  expect(times(brain).slice(0, 2)).toEqual([0, 1.5]);
  // One missing image takes its slice out of every phase, because a row needs a pixel value at
  // each time.
  brain[7]!.images.splice(1, 1);
  brain[7]!.phaseTime = null;
  expect(rows(brain).map((row) => row[7]!.position![2])).toEqual([0, 10]);
  expect(times(brain).guessed).toBe(1.5);
  brain[9]!.images[0]!.pixels = undefined;
  await expect(computeSteps(brain, DEFAULTS)).rejects.toThrow('Не удалось прочитать снимки');
});

test('a scan that was stopped in its last phase loses that phase and no slice', () => {
  const brain = series(() => 1000, 2, 3);
  // The last phase lacks the third slice, phase 4 the first. Dropping the whole last phase saves
  // the third slice, but the gap in mid-scan still costs the first.
  brain.at(-1)!.images.pop();
  brain[4]!.images.shift();
  expect(rows(brain).map((row) => row.length)).toEqual([39, 39]);
  expect(times(brain)).toHaveLength(39);
  expect(gapsOf(brain)).toEqual({ slices: [2, 3], stopped: true });
});

test('the fits find a gamma variate and a convolution again', () => {
  const t = count(40, (phase) => phase * STEP);
  const pass = t.map((time) => gamma(time - t[9]!));
  const near = (curve: number[], digits: number) => curve.map((value) => expect.closeTo(value, digits));
  // The value changed at phase 25 lies after the end of 18 and must not affect the fit, as
  // recirculation would not.
  expect(gammaFit(pass.with(25, 9), t, { arrival: 10, end: 18 })).toEqual(near(pass, 4));
  // Phases 10 to 12 are three points, one too few.
  expect(gammaFit(pass, t, { arrival: 10, end: 12 })).toBeNull();
  const tissue = pass.map((value, i) => 0.1 * value + 0.05 * (pass[i - 1] ?? 0));
  expect(reconvolve(tissue, pass, t, { skip: 1 }, 0)).toEqual(near(tissue, 3));
});

test('stored defaults hold no phases, and damaged ones give way to the factory’s', () => {
  // A phase number belongs to one series, so `baseFrom` must not come back from the stored text.
  const stored = storedText({ ...DEFAULTS, threshold: 25, leak: true, baseFrom: 4 });
  expect(settingsFrom(stored)).toEqual({ ...DEFAULTS, threshold: 25, leak: true });
  for (const text of ['', '{', 'null', '{"kernel":90,"threshold":"x"}']) expect(settingsFrom(text)).toEqual(DEFAULTS);
});

test('motion is told in millimetres, and exactly 1 mm is not yet much', () => {
  // The row spacing of 0 is replaced by 1. The moves are then 0.5 · 2 = 1 mm, which is not
  // counted, and 3 by −4, which makes 5 mm; 0.01 radians are 0.6°.
  const images = [{ colSpacing: 2, rowSpacing: 0 }] as ImageRecord[];
  const motion = [
    { tx: 0.5, ty: 0, th: 0 },
    { tx: 1.5, ty: -4, th: -0.01 },
  ];
  const { short, long } = motionText(Object.assign([{ images }], { motion }));
  expect([short, long[1]]).toEqual(['исправлено: до 5.0 мм, 0.6°', 'Фаз с движением больше 1 мм или 1°: 1.']);
});
