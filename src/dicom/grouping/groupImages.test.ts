/*
 * Builds small studies from descriptions, sends them through grouping and compares the resulting
 * series with expected lines of text. Such a line holds the UID with its suffix, the description
 * with its label, the number of images and, for linked series, the kind of link and the place in
 * it. The large table covers the ways one stored series is cut or kept whole. The later tests look
 * at flags on the records, at images that lack identifiers, and at a study whose series affect
 * each other.
 */
import { expect, test } from 'vitest';
import { grouped, told } from '../../../test/studies/grouped.ts';
import { readImages } from '../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { groupImages } from './groupImages.ts';

type Place = NonNullable<SeriesDescription['place']>;

/**
 * Slices 0 to 4 step along x from 0 to 20, slices 5 to 9 along y from 25 to 45, so each half is an
 * even stack in its own plane.
 */
const sagittalAndCoronal: Place = (slice) =>
  slice < 5 ? { centre: [slice * 5, 0, 0], plane: 'sagittal' } : { centre: [0, slice * 5, 0], plane: 'coronal' };

/** Turns about the body's axis by so many degrees for each slice. */
const turning = (step: number): Place => {
  // The centre stays at the origin and the columns always run down the body, so only the rows
  // turn. Twelve slices with a step of 15 cover 0 to 165 degrees; with `slice >> 1` and a step of
  // 20, sixteen slices give eight angles, each taken twice.
  return (slice) => {
    const angle = (slice * step * Math.PI) / 180;
    return {
      centre: [0, 0, 0],
      plane: [
        [Math.cos(angle), Math.sin(angle), 0],
        [0, 0, -1],
      ],
    };
  };
};

/** Axial slices, each run with its own number of them and its first height. */
const runs = (...given: [count: number, start: number][]): SeriesDescription => {
  // Slices lie 2 apart within a run. `[30, 0], [20, 500]` gives 0 to 58 and then 500 to 538, and
  // the jump of 442 is the only cut. A start of 32 after 15 slices from 0 makes a step of 4, too
  // uneven for a stack yet too small for a cut, so `findCuts` gives up. Runs from 0 and from 1
  // interleave into even gaps of 1, which `isOneVolume` accepts.
  const heights = given.flatMap(([count, start]) => Array.from({ length: count }, (_, i) => start + i * 2));
  return { modality: 'CT', slices: heights.length, place: (slice) => ({ centre: [0, 0, heights[slice]!] }) };
};

/**
 * Indexed by phase, so the order here is also the order of the labels W, F and FF in the expected
 * lines.
 */
const PHILIPS_DIXON = ['W\\W', 'F\\F', 'FF\\FF'].map((type) => `DERIVED\\PRIMARY\\${type}\\DERIVED`);

// Rows hold a name, a description and the expected lines in order. In the row with echo times 80
// and 90, the first keeps slices 0 to 3 and the second 3 to 5: they share slice 3 alone, so all 7
// images stay in one series. A second CT run of 9 images is below `LEAST_BLOCK`, which leaves 39
// together.
test.each<[string, SeriesDescription, string[]]>([
  ['one stack', { slices: 30 }, ['1.1#0.0 T: 30']],
  [
    'b-values',
    { slices: 20, bValues: [0, 500, 1000] },
    [0, 500, 1000].map((b, i) => `1.1#0.${i} T · b=${b}: 20, bGroup ${i + 1}/3`),
  ],
  [
    'b-values of one slice',
    { bValues: [0, 800] },
    ['1.1#0.0 T · b=0: 1, bGroup 1/2', '1.1#0.1 T · b=800: 1, bGroup 2/2'],
  ],
  [
    'b-values of which one lacks a slice',
    { slices: 6, bValues: [0, 800], lacks: ({ slice, b }) => b === 0 && slice === 0 },
    ['1.1#0.0 T · b=0: 5, bGroup 1/2', '1.1#0.1 T · b=800: 6, bGroup 2/2'],
  ],
  [
    'two echo times that share one place only',
    { slices: 6, echoes: [80, 90], lacks: ({ slice, te }) => (te < 85 ? slice > 3 : slice < 3) },
    ['1.1#0.0 T: 7'],
  ],
  [
    'a plain image without its b-value of 0',
    { slices: 2, phases: 2, tags: ({ phase }) => ({ DiffusionBValue: phase ? 1000 : undefined }) },
    ['1.1#0.0 T · b=0: 2, bGroup 1/2', '1.1#0.1 T · b=1000: 2, bGroup 2/2'],
  ],
  [
    'hundreds of repeats that nothing tells apart',
    { slices: 2, phases: 200, phaseSeconds: 0, tags: { TemporalPositionIdentifier: undefined } },
    Array.from({ length: 200 }, (_, i) => `1.1#0.${i} T · часть ${i + 1}/200: 2, repeatGroup ${i + 1}/200`),
  ],
  [
    'directions of diffusion',
    {
      slices: 2,
      phases: 3,
      // Phases 1 and 2 have the same b-value and row directions that differ only by the sign of
      // 1e-8. Such rounding noise must not count as another plane: the expected lines number them
      // as directions 1/2 and 2/2.
      tags: ({ phase }) => ({
        DiffusionBValue: phase ? 1000 : 0,
        ImageOrientationPatient: [1, phase === 1 ? '-1e-8' : '1e-8', 0, 0, 1, 0],
      }),
    },
    [
      '1.1#0.0 T · b=0: 2, repeatGroup 1/3',
      '1.1#0.1 T · b=1000 · направление 1/2: 2, repeatGroup 2/3',
      '1.1#0.2 T · b=1000 · направление 2/2: 2, repeatGroup 3/3',
    ],
  ],
  [
    'echoes',
    { slices: 3, echoes: [4.6, 9.2] },
    ['1.1#0.0 T · эхо 1, TE 4,6 мс: 3, echoGroup 1/2', '1.1#0.1 T · эхо 2, TE 9,2 мс: 3, echoGroup 2/2'],
  ],
  [
    'Dixon components',
    {
      slices: 2,
      phases: 3,
      tags: ({ phase }) => ({
        Manufacturer: 'Philips',
        ProtocolName: 'mDIXON-Quant',
        ImageType: PHILIPS_DIXON[phase],
        TemporalPositionIdentifier: null,
        AcquisitionTime: null,
      }),
    },
    ['W', 'F', 'FF'].map((component, i) => `1.1#0.${i} T · ${component}: 2, repeatGroup ${i + 1}/3`),
  ],
  ['one slice again and again', { phases: 40 }, ['1.1#0.0 T: 40']],
  [
    'two planes',
    { slices: 10, place: sagittalAndCoronal },
    ['1.1#0.0 T · Сагит.: 5, planBlocks 1/2', '1.1#1.0 T · Корон.: 5, planBlocks 2/2'],
  ],
  ['a turn', { slices: 12, place: turning(15) }, ['1.1#rot T: 12']],
  [
    'a turn and a view along its axis',
    { slices: 37, place: (slice) => (slice === 36 ? { centre: [0, 0, 0], plane: 'axial' } : turning(4)(slice)) },
    ['1.1#rot T: 36', '1.1#axis T · вид вдоль оси: 1'],
  ],
  ['saved pictures', { slices: 16, place: (slice) => turning(20)(slice >> 1) }, ['1.1#set T · набор снимков: 16']],
  [
    'two CT reconstructions',
    runs([30, 0], [20, 500]),
    ['1.1#0.0 T · блок 1/2: 30, planBlocks 1/2', '1.1#0.1 T · блок 2/2: 20, planBlocks 2/2'],
  ],
  ['a short second run', runs([30, 0], [9, 500]), ['1.1#0.0 T: 39']],
  ['a missing slice as well', runs([15, 0], [15, 32], [20, 500]), ['1.1#0.0 T: 50']],
  ['odd and even slices of one volume', runs([30, 0], [30, 1]), ['1.1#0.0 T: 60']],
])('a series with %s', async (_name, series, expected) => {
  // `series` is spread last, so a row may replace the description "T".
  const records = await grouped([{ description: 'T', ...series }]);
  expect(told(records)).toEqual(expected);
  // `toSorted` copies, so this compares the real order with the sorted one. It suits these rows
  // because none yields a combined localizer, whose images follow the order of its parts.
  for (const { images } of records)
    expect(images).toEqual(images.toSorted((a, b) => a.instanceNumber - b.instanceNumber));
});

test('computed b-values are told from measured ones', async () => {
  // `LISTED` captures only "1400", the number after the word. 50 and 800 stand before it and count
  // as measured, though `NAMED` alone would match the description of all three.
  const records = await grouped([{ description: 'B-50-800 Synthetic B-1400', slices: 2, bValues: [50, 800, 1400] }]);
  expect(records.map(({ bValue, synthetic }) => [bValue, synthetic])).toEqual([
    [50, false],
    [800, false],
    [1400, true],
  ]);
});

test.each<[string, SeriesDescription, boolean]>([
  ['equal in all but their time', {}, true],
  ['of another thickness', { tags: ({ te }) => ({ SliceThickness: te > 5 ? 6 : 5 }) }, false],
])('echoes %s', async (_name, series, linked) => {
  // The second row gives 5 mm to the echo of 4.6 and 6 mm to that of 9.2; `sliceThickness` is
  // among the fields that `matchingEchoStacks` wants equal.
  const records = await grouped([{ slices: 3, echoes: [4.6, 9.2], ...series }]);
  expect(records.map(({ linkedEchoes }) => linkedEchoes)).toEqual([linked, linked]);
});

test('series with one UID are told apart by their numbers', async () => {
  const tags: SeriesDescription['tags'] = ({ slice }) =>
    slice < 4 ? { SeriesNumber: 4, SeriesDescription: 'A' } : { SeriesNumber: null, SeriesDescription: 'B' };
  expect(told(await grouped([{ slices: 6, tags }]))).toEqual(['1.1@0#0.0 B: 2', '1.1@4#0.0 A: 4']);
});

test('images without UIDs are kept apart by patient', async () => {
  // The patient ID is "1" for all three, so A and B, which have no study UID either, differ by
  // name alone.
  const read = (name: string, tags = {}): Promise<ImageRecord[]> =>
    readImages({ slices: 2, tags: { SeriesInstanceUID: null, ...tags } }, { patient: { name, id: '1' } });
  const nameless = { StudyInstanceUID: null };
  const [a, b, c] = await Promise.all([read('A', nameless), read('B', nameless), read('C')]);
  // The images are interleaved, so neighbours in the list never belong to one patient.
  const studies = groupImages([a[0]!, b[0]!, c[0]!, a[1]!, b[1]!, c[1]!]);
  expect(studies.map((study) => [study.patientName, study.series[0]!.images.length])).toEqual([
    ['A', 2],
    ['B', 2],
    ['C', 2],
  ]);
  // None of the series had a UID, yet the ones made up for them must differ between patients.
  expect(new Set(studies.map((study) => study.series[0]!.uid)).size).toBe(3);
});

test('a whole study', async () => {
  const contrast = { slices: 12, tags: { RepetitionTime: 4 } };
  // `tags` after the spread replaces the whole object, so t1_hbp has a repetition time of 6
  // instead of 4. It stays out of the phases that the other three t1 series form.
  const records = await grouped([
    { description: 'loc_sag', plane: 'sagittal', slices: 3 },
    { description: 'loc_cor', plane: 'coronal', slices: 3 },
    { description: 'loc_ax', slices: 3 },
    { description: 'DWI', slices: 20, bValues: [0, 500, 1000] },
    { description: 'ADC', slices: 20, tags: { ImageType: ['DERIVED', 'PRIMARY', 'ADC'] } },
    { description: 'cine', phases: 40 },
    { description: 't1_pre', ...contrast },
    { description: 't1_art', ...contrast },
    { description: 't1_ven', ...contrast },
    { description: 't1_hbp', ...contrast, tags: { RepetitionTime: 6 } },
  ]);
  // The three localizers merge into 9 images under the UID of the first, so 1.2 and 1.3 don't
  // appear. DWI becomes three series of 20, while the 40 images of cine, all of one slice, stay
  // whole.
  expect(told(records)).toEqual([
    '1.1#loc Локалайзер: 9',
    '1.4#0.0 DWI · b=0: 20, bGroup 1/3',
    '1.4#0.1 DWI · b=500: 20, bGroup 2/3',
    '1.4#0.2 DWI · b=1000: 20, bGroup 3/3',
    '1.5#0.0 ADC: 20',
    '1.6#0.0 cine: 40',
    '1.7#0.0 t1_pre · фаза 1/3: 12, phases 1/3',
    '1.8#0.0 t1_art · фаза 2/3: 12, phases 2/3',
    '1.9#0.0 t1_ven · фаза 3/3: 12, phases 3/3',
    '1.10#0.0 t1_hbp: 12',
  ]);
});
