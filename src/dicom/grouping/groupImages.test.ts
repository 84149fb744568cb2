import { expect, test } from 'vitest';
import { readImages } from '../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../records/images.ts';
import type { SeriesRecord } from '../../records/series.ts';
import { groupImages } from './groupImages.ts';

/** Headers are all that counts here. */
const SMALL: SeriesDescription = { rows: 2, cols: 2, uid: 'S', description: 'T' };

function shuffled<T>(items: T[], seed: number): T[] {
  let state = seed;
  const next = () => {
    state = (state * 48_271) % 2_147_483_647;
    return state;
  };
  return items
    .map((item) => ({ item, at: next() }))
    .sort((a, b) => a.at - b.at)
    .map(({ item }) => item);
}

/** Suffix, description and images of each record, and what its links are. */
function told(series: SeriesRecord[]): unknown[] {
  const links = ['phases', 'bGroup', 'echoGroup', 'repeatGroup', 'planBlocks'] as const;
  return series.map((record) => [
    record.uid,
    record.desc,
    record.images.length,
    links.filter((link) => record[link]).join(),
  ]);
}

const sagittalAndCoronal: SeriesDescription['place'] = (slice) => ({
  centre: slice < 5 ? [slice * 5, 0, 0] : [0, slice * 5, 0],
  plane: slice < 5 ? 'sagittal' : 'coronal',
});

test.each<[string, SeriesDescription, unknown[]]>([
  ['one stack', { slices: 30 }, [['S#0.0', 'T', 30, '']]],
  [
    'b-values',
    { slices: 20, bValues: [0, 500, 1000] },
    [0, 500, 1000].map((b, i) => [`S#0.${i}`, `T · b=${b}`, 20, 'bGroup']),
  ],
  [
    'b-values of one slice',
    { bValues: [0, 1000] },
    [
      ['S#0.0', 'T · b=0', 1, 'bGroup'],
      ['S#0.1', 'T · b=1000', 1, 'bGroup'],
    ],
  ],
  ['one slice again and again', { phases: 40 }, [['S#0.0', 'T', 40, '']]],
  [
    'two planes',
    { slices: 10, place: sagittalAndCoronal },
    [
      ['S#0.0', 'T · Сагит.', 5, 'planBlocks'],
      ['S#1.0', 'T · Корон.', 5, 'planBlocks'],
    ],
  ],
])('a series with %s', async (_name, series, expected) => {
  const images = await readImages({ ...SMALL, ...series });
  for (const seed of [1, 2, 3]) {
    const [study] = groupImages(shuffled(images, seed));
    expect(told(study!.series)).toEqual(expected);
    for (const { images } of study!.series)
      expect(images).toEqual(images.toSorted((a, b) => a.instanceNumber - b.instanceNumber));
  }
});

test('series with one UID are told apart by their numbers', async () => {
  const images = await readImages({
    ...SMALL,
    slices: 6,
    tags: ({ slice }) => ({ SeriesNumber: slice < 4 ? 4 : null, SeriesDescription: slice < 4 ? 'A' : 'B' }),
  });
  expect(told(groupImages(images)[0]!.series)).toEqual([
    ['S@0#0.0', 'B', 2, ''],
    ['S@4#0.0', 'A', 4, ''],
  ]);
});

test('images without UIDs are kept apart by patient', async () => {
  const nameless = { StudyInstanceUID: null, SeriesInstanceUID: null };
  const read = (name: string, tags = {}): Promise<ImageRecord[]> =>
    readImages({ ...SMALL, slices: 2, tags: { SeriesInstanceUID: null, ...tags } }, { patient: { name, id: '1' } });
  const [a, b, c] = await Promise.all([read('A', nameless), read('B', nameless), read('C')]);
  const studies = groupImages([a[0]!, b[0]!, c[0]!, a[1]!, b[1]!, c[1]!]);
  expect(studies.map((study) => [study.patientName, study.series[0]!.images.length])).toEqual([
    ['A', 2],
    ['B', 2],
    ['C', 2],
  ]);
  expect(new Set(studies.map((study) => study.series[0]!.uid)).size).toBe(3);
});
