/*
 * Runs synthetic flow studies through grouping, plane building, tracking, measuring and reporting,
 * and compares the outcome with the known flow of the phantom. One helper takes the whole path: it
 * reads the files, drops the chosen ones, outlines one vessel per plane and measures it. The cases
 * vary what the files say or lack, such as order, scale, header tags and missing images, and the
 * last ones check the wording of the report.
 */
import { expect, test } from 'vitest';
import type { DataSet } from '../../../../../test/studies/elements.ts';
import { flowCine } from '../../../../../test/studies/flow.ts';
import { readStudy } from '../../../../../test/studies/images.ts';
import { type Phantom, type Shot, valueAt } from '../../../../../test/studies/phantoms.ts';
import type { SeriesDescription } from '../../../../../test/studies/study.ts';
import { groupImages } from '../../../../dicom/grouping/groupImages.ts';
import { flowGroups } from '../../series/flowGroups.ts';
import { track } from '../core/outline.ts';
import { type FlowPlane, planesOf } from './planes.ts';
import { measured, measurePlane, reportLines } from './results.ts';
import type { FlowVessel } from './vessels.ts';

/** The planes of a study without some of its files, the vessel outlined as by a click. */
async function measuredPlanes(series: SeriesDescription[], lost: number[] = []): Promise<FlowPlane[]> {
  const images = (await readStudy({ series })).filter((_, index) => !lost.includes(index));
  const planes = planesOf(flowGroups(groupImages(images)[0]!));
  for (const plane of planes) {
    const tracked = track(plane.mags, plane, [31, 31], 3)!;
    const vessel: FlowVessel = { id: 'ao', kind: 'thr', seed: [31, 31], t0: 0, edited: [], flip: false, ...tracked };
    plane.vessels = [vessel];
    measurePlane(plane, { bg: false, unwrap: false });
  }
  return planes;
}

/**
 * Rounded, so that measured fractions can be compared exactly with the figures of the truth.
 */
const told = (planes: FlowPlane[]) =>
  measured(planes).map(({ res, plane: { nt, magPixels } }) => ({
    nt,
    magnitudes: magPixels?.length,
    net: Number(res.net.toFixed(1)),
    perMin: Number(res.perMin.toFixed(2)),
    vmax: Math.round(res.vmax),
  }));

/** 20 phases with 78 ml; the jet of 140 cm/s leaves its velocity images next to no negative pixel. */
const TRUTH = { nt: 20, magnitudes: 20, net: 78, perMin: 5.85, vmax: 140 };

/**
 * The sequence name begins with PHASE, which the looser header rule would take for a velocity on
 * the magnitudes too. Only the lone P or M beside it tells the kinds apart, here by odd and even
 * shots.
 */
function namedBySequence(series: SeriesDescription): SeriesDescription {
  const tags = series.tags as (shot: Shot) => DataSet;
  const named = (shot: Shot) => ['ORIGINAL', 'PRIMARY', 'PHASE CONTRAST M', shot.index % 2 ? 'P' : 'M', 'PCA'];
  return { ...series, tags: (shot) => ({ ...tags(shot), ImageType: named(shot) }) };
}

test.each<[string, SeriesDescription[]]>([
  ['GE, phase by phase', flowCine('ge')],
  ['GE, velocities first', flowCine('ge', { order: 'velocity first' })],
  ['GE, all magnitudes and then all velocities', flowCine('ge', { order: 'blocks' })],
  ['GE with another scale', flowCine('ge', { scale: 4 })],
  ['GE with noise in the air', flowCine('ge', { noise: true })],
  ['Siemens', flowCine('siemens')],
  ['Siemens with noise in the air', flowCine('siemens', { noise: true })],
  ['Philips', flowCine('philips')],
  ['an enhanced file', flowCine('enhanced')],
  ['Philips, both kinds named by their sequence', [namedBySequence(flowCine('philips')[0]!)]],
])('%s', async (_name, series) => {
  expect(told(await measuredPlanes(series))).toEqual([TRUTH]);
});

// The GE files alternate, magnitude first, so 6 and 7 are both phase 3 and 12 is the magnitude of
// phase 6. The Siemens series starts with its 20 magnitudes, so 20 is the first velocity image.
test.each<[string, SeriesDescription[], lost: number[], missing: number[]]>([
  ['a velocity image', flowCine('ge'), [7], [3]],
  ['a magnitude', flowCine('ge'), [6], []],
  ['one of each, in different phases', flowCine('ge'), [7, 12], [3]],
  ['a whole phase', flowCine('ge'), [6, 7], [3]],
  ['the first velocity image', flowCine('siemens'), [20], [0]],
])('a series that has lost %s gives the same volumes, and tells of the phase', async (_name, series, lost, missing) => {
  const planes = await measuredPlanes(series, lost);
  expect(planes.map(({ beat }) => beat.missing)).toEqual([missing]);
  // The volumes hold because neighbours take over the share of a lost phase: without phase 3,
  // phases 2 and 4 count 1.5 times each; without phase 0, phase 1 counts twice.
  expect(told(planes)).toEqual([{ ...TRUTH, nt: 20 - missing.length, magnitudes: 20 - missing.length }]);
});

test('without a nominal interval the heart rate of the files gives the minute volume', async () => {
  const series = flowCine('ge', { tags: { HeartRate: 60, NominalInterval: undefined } });
  // 60 beats a minute make 1000 ms, and 78 ml × 60 / 1000 is 4.68 l/min; the 5.85 belongs to a
  // beat of 800 ms. The net volume stays, as phases that don't fill the beat keep their own step.
  expect(told(await measuredPlanes(series))).toEqual([{ ...TRUTH, perMin: 4.68 }]);
});

test.each(['ge', 'philips', 'enhanced'] as const)(
  '%s: velocities along three axes are told from one',
  async (maker) => {
    const planes = async (series: SeriesDescription[]) =>
      (await measuredPlanes(series)).map(({ directions }) => directions);
    expect([await planes(flowCine(maker)), await planes(flowCine(maker, { order: 'three axes' }))]).toEqual([[1], [3]]);
  },
);

// Feet to head runs across an axial slice, front to back lies within it, so only the last case
// must warn.
test.each([
  ['fl2d1_v150in', 0],
  ['fl2d1_v150fh', 0],
  ['fl2d1_v150ap', 1],
])('an axial plane encoded by %s', async (SequenceName, warnings) => {
  const planes = await measuredPlanes(flowCine('siemens', { tags: { SequenceName } }));
  const lines = reportLines(measured(planes), { bg: false, unwrap: false });
  expect(lines.filter((line) => line.includes('вдоль среза'))).toHaveLength(warnings);
});

test('outlines that a click has found are called checked once the doctor has corrected one', async () => {
  const planes = await measuredPlanes(flowCine('ge'));
  // A function, so that the report is made anew after the outline is marked as edited.
  const basis = () => reportLines(measured(planes), { bg: false, unwrap: false })[0];
  expect(basis()).toContain('проведённым автоматически');
  planes[0]!.vessels[0]!.edited = [3];
  expect(basis()).toContain('проверенным врачом');
});

test('the report tells of velocities that reach the VENC until they are unwrapped', async () => {
  const [series] = flowCine('ge');
  const phantom: SeriesDescription['phantom'] = (spot) => valueAt(series!.phantom as Phantom, spot) * (149 / 140);
  const all = measured(await measuredPlanes([{ ...series!, phantom }]));
  // The measurement is made once, without unwrapping; only the option given to the report changes,
  // and with it the warning goes.
  const doubts = (unwrap: boolean) => reportLines(all, { bg: false, unwrap }).filter((line) => line.includes('VENC,'));
  expect([doubts(false), doubts(true)]).toEqual([[expect.stringContaining('Аорта: скорость доходит до VENC')], []]);
});
