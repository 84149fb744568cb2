/*
 * Builds small synthetic studies, groups them as the viewer does, and checks which series the
 * cardiac finders accept and in what order. Series are told apart by number, counted from 1 in the
 * order they are described, so inserting one shifts the expected numbers after it. The tests share
 * only the builders below.
 */
import { expect, test } from 'vitest';
import { readStudy } from '../../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../../test/studies/study.ts';
import { groupImages } from '../../../dicom/grouping/groupImages.ts';
import { fitsFlow } from './flowGroups.ts';
import { guessViews, longAxisCines } from './longAxisCines.ts';
import { cineCandidates, lgeCandidates, usableCines } from './shortAxisSeries.ts';
import { stackOf } from './slices.ts';

async function studiesOf(...series: SeriesDescription[]) {
  return groupImages(await readStudy({ series: series.map((given) => ({ rows: 2, cols: 2, ...given })) }));
}

const cine = (description: string, more: SeriesDescription = {}): SeriesDescription => ({
  description,
  slices: 5,
  phases: 10,
  phaseSeconds: 0,
  ...more,
  // Merged after the spread, so that extra tags join the trigger time instead of replacing it. Ten
  // phases run from 0 to 360 ms, within one heartbeat.
  tags: ({ phase }) => ({ TriggerTime: phase * 40, ...more.tags }),
});
const plane = (description: string, more: SeriesDescription = {}) => cine(description, { slices: 1, ...more });
const inverted = (description: string, more: SeriesDescription = {}) => ({
  description,
  slices: 4,
  tags: { InversionTime: 250 },
  ...more,
});
const numbers = (list: { series: { number: number } }[]) => list.map(({ series }) => series.number);

test('short-axis cines are ranked, and what is too short, too thin or no heartbeat is left out', async () => {
  const studies = await studiesOf(
    cine('3D cine', { slices: 6 }),
    cine('sax'),
    cine('sax', { phases: 9 }),
    cine('sax', { slices: 3 }),
    cine('sax', { modality: 'CT' }),
  );
  // "sax" scores 2 + 0.5 + 0.1 = 2.6, the 3D cine -10 + 0.6 + 0.1 = -9.3.
  expect(numbers(cineCandidates(studies))).toEqual([2, 1]);
  // Without trigger times all twelve phases count as one distinct time, below the 0.8 share that a
  // heartbeat needs; only the loose search takes them.
  const dynamic = await studiesOf({ description: 'liver', slices: 5, phases: 12 });
  expect([numbers(cineCandidates(dynamic)), numbers(usableCines(dynamic))]).toEqual([[], [1]]);
});

test('slices that are stored one series each make a cine, and the repeat of a slice replaces it', async () => {
  const studies = await studiesOf(
    ...[30, 0, 10, 20, 10].map((z) => plane('trufi', { centre: [0, 0, z] })),
    plane('trufi', { plane: 'coronal' }),
  );
  const [candidate, ...others] = cineCandidates(studies);
  // Index 3 is the fourth phase, at 3 * 40 = 120 ms. At z = 10 the later series 5 stands in for
  // series 3.
  const { images, spacing } = stackOf(candidate!.group[3]!);
  expect([others, spacing, images.map(({ seriesNumber }) => seriesNumber)]).toEqual([[], 10, [2, 5, 4, 1]]);
  expect(images.map(({ triggerTime }) => triggerTime)).toEqual([120, 120, 120, 120]);
  expect(longAxisCines(studies).map(({ s }) => s.number)).toEqual([6]);
});

test('late enhancement needs more than an inversion', async () => {
  const across = { plane: 'coronal' } as const;
  const studies = await studiesOf(
    cine('sax'),
    inverted('scar'),
    inverted('FLAIR', across),
    inverted('LGE', across),
    inverted('LGE 4ch'),
    inverted('T1 map sax'),
  );
  // The scar stack lies parallel to the cine and scores 10 + 4; the coronal LGE passes by its name
  // alone and scores 4.
  expect(numbers(lgeCandidates(studies))).toEqual([2, 4]);
});

test('long axes get their views by name, else by their planes; flow and inversion scouts are none', async () => {
  const studies = await studiesOf(
    plane('a', { plane: 'sagittal' }),
    plane('b', { plane: 'axial' }),
    plane('LVOT', { plane: 'coronal' }),
    plane('c', { plane: 'coronal' }),
    plane('flow', { tags: { SequenceName: 'fl2d1_v150in' } }),
    plane('scout', { tags: { InversionTime: 30 } }),
  );
  // Series 1 and 4 both stand at right angles to the axial plane, and the stable sort keeps the
  // first as 2ch. LVOT already holds 3ch, so series 4 stays without a view.
  expect(guessViews(longAxisCines(studies)).map(({ s, view, guessed }) => [s.number, view, guessed])).toEqual([
    [1, '2ch', true],
    [2, '4ch', true],
    [3, '3ch', false],
    [4, '', true],
  ]);
});

test('flow is offered also for a series of several planes', async () => {
  const tags = { SequenceName: 'fl2d1_v150in' };
  const [study] = await studiesOf(...[1, 2].map((slices) => cine('flow', { slices, tags })), cine('sax'));
  const offered = study!.series.filter(fitsFlow).map(({ number }) => number);
  // The two-plane series is cut into one record a phase, all with number 2, hence the set.
  expect([...new Set(offered)]).toEqual([1, 2]);
});
