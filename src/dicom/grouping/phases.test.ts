/*
 * Runs described studies through the whole grouping and checks which series become phases of one
 * course, what they are called and when they were taken. Most cases compare the text that told
 * makes of the records: an identifier, the name, the number of images and, for a linked phase, its
 * place in the course. The later tests look at the records themselves, for phase times, unfinished
 * phases and saved subtractions. Each case builds its own study, so none depends on another.
 */
import { expect, test } from 'vitest';
import { grouped, told } from '../../../test/studies/grouped.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import { subtractionRoiImage } from './savedSubtractions.ts';

/** One stack again and again under one name. */
function repeated(times: string[]): SeriesDescription[] {
  // Times are written hhmmss, so '100130' would be a minute and a half after '100000'. The name is
  // the same throughout, which leaves only the clock to tell a dynamic from separate series.
  return times.map((time) => ({ description: 'dyn', slices: 4, tags: { AcquisitionTime: time } }));
}

/** Series with these names, a minute apart. */
function named(names: string[], others: Record<string, SeriesDescription> = {}): SeriesDescription[] {
  // The overrides are looked up by name, so two series of one name would get the same ones. They
  // are spread last and may replace the ten slices.
  return names.map((description) => ({ description, slices: 10, ...others[description] }));
}

/**
 * This image type alone makes a course one of subtractions, which has no native phase: its times
 * count from the first phase.
 */
const SUBTRACTION = { ImageType: ['DERIVED', 'PRIMARY', 'SUBTRACT'] };

// Each row holds a title, the series and the text expected for each of them. Uneven repeats have
// steps of 60 and 200 seconds, and 200 is over 2.5 × 60, so they stay apart. With a pause after
// the first, splitting would leave a run of one, fewer than the three required; the four are then
// judged together and fail, as 120 is over 2.5 × 10.
test.each<[string, SeriesDescription[], string[]]>([
  [
    'a dynamic under phase numbers',
    named(['Ph2/t1', 't1', 'Ph1/t1']),
    [
      '1.1#0.0 t1 · фаза 3/3: 10, phases 3/3',
      '1.2#0.0 t1 · фаза 1/3 (нативная): 10, phases 1/3',
      '1.3#0.0 t1 · фаза 2/3: 10, phases 2/3',
    ],
  ],
  [
    'subtractions under phase numbers',
    named(['ph1:SUB:x', 'ph2:SUB:x']).map((series) => ({ ...series, tags: SUBTRACTION })),
    ['1.1#0.0 SUB:x · фаза 1/2: 10, phases 1/2', '1.2#0.0 SUB:x · фаза 2/2: 10, phases 2/2'],
  ],
  [
    'repeats under one name',
    repeated(['235930', '000030', '000132']),
    [
      '1.1#0.0 dyn · фаза 1/3 (нативная): 4, phases 1/3',
      '1.2#0.0 dyn · фаза 2/3: 4, phases 2/3',
      '1.3#0.0 dyn · фаза 3/3: 4, phases 3/3',
    ],
  ],
  [
    'repeats of which one lacks a slice and the last was stopped',
    repeated(['100000', '100010', '100020', '100030']).map((series, i) => {
      // The second phase lacks an inner slice, so its images must be found by position and not by
      // index. Its 4 of 5 images are just enough for a phase; the 2 of the last are too few, which
      // makes that one unfinished.
      const heights = [
        [0, 5, 10, 15, 20],
        [0, 5, 15, 20],
        [0, 5, 10, 15, 20],
        [0, 5],
      ][i]!;
      return { ...series, slices: heights.length, place: (slice) => ({ centre: [0, 0, heights[slice]!] }) };
    }),
    [
      '1.1#0.0 dyn · фаза 1/3 (нативная): 5, phases 1/3',
      '1.2#0.0 dyn · фаза 2/3: 4, phases 2/3',
      '1.3#0.0 dyn · фаза 3/3: 5, phases 3/3',
      '1.4#0.0 dyn · неоконченная фаза: 2',
    ],
  ],
  ['uneven repeats', repeated(['100000', '100100', '100420']), ['1.1#0.0 dyn: 4', '1.2#0.0 dyn: 4', '1.3#0.0 dyn: 4']],
  [
    'a dynamic that was run twice',
    repeated(['100000', '100010', '100020', '100500', '100510', '100520']),
    [1, 2, 3, 4, 5, 6].map((n) => {
      // Numbers 4 to 6 become phases 1 to 3 again. The usual step is 10 seconds, so the 280 from
      // 10:00:20 to 10:05:00 is over the limit of 25 and begins a second run.
      const phase = ((n - 1) % 3) + 1;
      return `1.${n}#0.0 dyn · фаза ${phase}/3${phase === 1 ? ' (нативная)' : ''}: 4, phases ${phase}/3`;
    }),
  ],
  [
    'the same by its phase numbers, without a pause',
    named(['Ph1/t1', 'Ph2/t1', 'Ph3/t1', 'Ph1/t1', 'Ph2/t1', 'Ph3/t1']),
    [1, 2, 3, 4, 5, 6].map((n) => {
      // Here the starts are evenly spaced, and it is the fall from Ph3 to Ph1 that begins the
      // second run.
      const phase = ((n - 1) % 3) + 1;
      return `1.${n}#0.0 t1 · фаза ${phase}/3${phase === 1 ? ' (нативная)' : ''}: 10, phases ${phase}/3`;
    }),
  ],
  [
    'a phase before contrast and a pause',
    repeated(['100000', '100200', '100210', '100220']),
    ['1.1#0.0 dyn: 4', '1.2#0.0 dyn: 4', '1.3#0.0 dyn: 4', '1.4#0.0 dyn: 4'],
  ],
  ['two of a name', repeated(['100000', '100100']), ['1.1#0.0 dyn: 4', '1.2#0.0 dyn: 4']],
  [
    'contrast phases by name, the last one taken otherwise',
    named(['t1_pre', 't1_art', 't1_ven', 't1_hbp'], {
      t1_art: { slices: 9, centre: [0, 0, 2.5] },
      t1_hbp: { tags: { FlipAngle: 30 } },
    }),
    [
      '1.1#0.0 t1_pre · фаза 1/3: 10, phases 1/3',
      '1.2#0.0 t1_art · фаза 2/3: 9, phases 2/3',
      '1.3#0.0 t1_ven · фаза 3/3: 10, phases 3/3',
      '1.4#0.0 t1_hbp: 10',
    ],
  ],
  [
    'an odd phase in the middle',
    named(['t1_pre', 't1_art', 't1_ven'], { t1_art: { thickness: 4, step: 5 } }),
    ['1.1#0.0 t1_pre: 10', '1.2#0.0 t1_art: 10', '1.3#0.0 t1_ven: 10'],
  ],
  ['a plain pair', named(['t1_pre', 't1_post']), ['1.1#0.0 t1_pre: 10', '1.2#0.0 t1_post: 10']],
  [
    'a repeated native phase',
    named(['t1_pre', 't1_nat', 't1_art']),
    ['1.1#0.0 t1_pre: 10', '1.2#0.0 t1_nat · фаза 1/2: 10, phases 1/2', '1.3#0.0 t1_art · фаза 2/2: 10, phases 2/2'],
  ],
  [
    'moments of the heart cycle',
    named(['Cardiac 75% 0.6 CE', 'Cardiac 45.5% 0.6 CE']).map((series) => ({ ...series, modality: 'CT' })),
    [
      '1.1#0.0 Cardiac 0.6 CE · фаза 75% R-R: 10, phases 2/2',
      '1.2#0.0 Cardiac 0.6 CE · фаза 45.5% R-R: 10, phases 1/2',
    ],
  ],
  [
    'two reconstructions of one scan',
    named(['Chest ASIR-V 30%', 'Chest ASIR-V 50%']).map((series) => ({ ...series, modality: 'CT' })),
    ['1.1#0.0 Chest ASIR-V 30%: 10', '1.2#0.0 Chest ASIR-V 50%: 10'],
  ],
  [
    'subtractions named by image numbers',
    [
      { number: 10, description: 'Ph1/ax dyn' },
      { number: 11, description: '(294/10/475)-(294/10/97)' },
      { number: 12, description: '(294/9/475)-(294/9/97)' },
    ],
    ['1.1#0.0 Ph1/ax dyn: 1', '1.2#0.0 Субтракция: ax dyn: 1', '1.3#0.0 Субтракция: серия 9: 1'],
  ],
])('%s', async (_name, series, expected) => {
  // The whole list is compared, so the records must also come in the expected order, which need
  // not be that of the phases.
  expect(told(await grouped(series))).toEqual(expected);
});

// Zero is the first phase after contrast, or the first of all for subtractions. Past midnight,
// 23:59:50, 00:00:20 and 00:00:50 count as 86390, 86420 and 86450 seconds, which gives -30, 0 and
// 30. Trigger times of 20 and 40 seconds put a first phase without one an interval earlier, at
// -20.
test.each<[string, SeriesDescription, (number | null)[]]>([
  ['from the first phase after contrast', { phaseSeconds: 30 }, [-30, 0, 30]],
  ['from the first subtraction', { phaseSeconds: 30, tags: SUBTRACTION }, [0, 30, 60]],
  [
    'past midnight',
    { tags: ({ phase }) => ({ AcquisitionTime: ['235950', '000020', '000050'][phase] }) },
    [-30, 0, 30],
  ],
  [
    'past midnight, in an order that only the times tell',
    {
      // Within a slice the later phases get the lower instance numbers, 5, 4 and 3 for slice 0, so
      // sorting by number would turn the course round.
      tags: ({ phase, slice }) => ({
        TemporalPositionIdentifier: null,
        AcquisitionTime: ['235950', '000020', '000050'][phase],
        InstanceNumber: 10 * slice - phase + 5,
      }),
    },
    [-30, 0, 30],
  ],
  [
    'by trigger times when the first has none',
    { tags: ({ phase }) => ({ AcquisitionTime: null, TriggerTime: phase ? phase * 20_000 : null }) },
    [-20, 0, 20],
  ],
  ['not at all', { tags: { AcquisitionTime: null } }, [null, null, null]],
])('phase times are told %s', async (_name, series, times) => {
  const records = await grouped([{ slices: 3, phases: 3, ...series }]);
  expect(records.map(({ phaseTime }) => phaseTime)).toEqual(times);
});

// A phase needs the lower of 80% of the largest one's images and one less than that. Of 10 slices,
// 9 are enough and 6 are not; of 4, 3 are enough and 2 are not; of 2, a single one will do. When a
// phase falls short, everything stays one series.
test.each([
  [10, 1, 3],
  [10, 4, 1],
  [4, 1, 3],
  [4, 2, 1],
  [2, 1, 3],
])('of a dynamic with %i slices that lacks %i in a phase come %i series', async (slices, missing, count) => {
  // Phases count from 0, so the middle one of three loses its first slices. Each row runs twice,
  // with the phases told by temporal position and then by acquisition number.
  const lacks: SeriesDescription['lacks'] = ({ phase, slice }) => phase === 1 && slice < missing;
  for (const tags of [
    {},
    ({ phase }: { phase: number }) => ({ TemporalPositionIdentifier: null, AcquisitionNumber: phase }),
  ])
    expect(await grouped([{ slices, phases: 3, lacks, tags }])).toHaveLength(count);
});

// Each row takes away the clues that would tell the phases sooner. In the last one all images
// share one acquisition time, which leaves only the trigger times.
test.each<[string, SeriesDescription['tags']]>([
  ['their numbers', {}],
  ['their acquisitions', ({ phase }) => ({ TemporalPositionIdentifier: null, AcquisitionNumber: phase + 1 })],
  ['their times', { TemporalPositionIdentifier: null }],
  [
    'their trigger times',
    ({ phase }) => ({ TemporalPositionIdentifier: null, AcquisitionTime: '100000', TriggerTime: phase * 5000 }),
  ],
])('the phases of a stopped dynamic are told by %s', async (_, tags) => {
  // The last of four phases keeps slices 0 to 2, that is 3 images where 8 would be needed.
  const lacks: SeriesDescription['lacks'] = ({ phase, slice }) => phase === 3 && slice > 2;
  const records = await grouped([{ description: 'dyn', slices: 10, phases: 4, lacks, tags }]);
  expect(told(records)).toEqual([
    ...[1, 2, 3].map((n) => `1.1#0.${n - 1} dyn · фаза ${n}/3${n === 1 ? ' (нативная)' : ''}: 10, phases ${n}/3`),
    '1.1#0.3 dyn · неоконченная фаза: 3',
  ]);
  // The stopped phase hangs on the list that the whole phases share, as the very same record, and
  // isn't counted among the three.
  expect(records[0]!.phases!.unfinished).toBe(records[3]);
});

// The cine's triggers at 0, 30 and 60 ms lie within one heartbeat, so it has no native phase. A CT
// needs a sign of its own: a name that says so, or contrast agent in later phases but not in the
// first.
test.each<[string, SeriesDescription, boolean]>([
  ['a dynamic MR', {}, true],
  ['a heart cine', { tags: ({ phase }) => ({ TriggerTime: 30 * phase }) }, false],
  ['a CT from the arterial phase on', { modality: 'CT', tags: { ContrastBolusAgent: 'Omnipaque' } }, false],
  ['a CT of which nothing is known', { modality: 'CT' }, false],
  [
    'a CT before contrast and after it',
    { modality: 'CT', tags: ({ phase }) => ({ ContrastBolusAgent: phase ? 'Omnipaque' : undefined }) },
    true,
  ],
  ['a CT that is named native', { modality: 'CT', description: 'Native art ven' }, true],
])('%s begins before contrast: %s', async (_name, series, native) => {
  // The label and the time must agree: a native first phase is marked in its name and lies before
  // zero.
  const [first] = await grouped([{ slices: 10, phases: 3, ...series }]);
  expect(first!.desc.includes('нативная')).toBe(native);
  expect(first!.phaseTime! < 0).toBe(native);
});

/** As the program writes its subtractions. */
const SAVED = {
  ImageType: ['DERIVED', 'SECONDARY', 'MODULUS SUBTRACT', 'SUB'],
  DerivationDescription: 'Quillora pixel-by-pixel subtraction; 2-1',
};
const MASK = [{ CodeValue: '121321', CodingSchemeDesignator: 'DCM' }];

test('a saved subtraction is one course of phases, and a region is found in each', async () => {
  const records = await grouped([{ description: 'SUB S5 P2-4', slices: 5, phases: 3, tags: SAVED }]);
  expect(told(records)).toEqual(
    [1, 2, 3].map((phase) => `1.1#sub-phase-${phase} SUB S5 P2-4 · фаза ${phase}/3: 5, phases ${phase}/3`),
  );
  // The region was drawn in another phase, yet the image comes from the record that is passed in,
  // at the region's slice index.
  const found = subtractionRoiImage(records[2]!, { slice: 3, dcePhase: 1 });
  expect(found).toBe(records[2]!.images[3]);
  expect(found!.subtraction).toBe(true);
});

// The series come with phase 3 before phase 2, so the expected places 2/2 and 1/2 show that the
// order follows the phase and not the series.
test('phases that were saved as series of their own are known by their common folder', async () => {
  const series = [3, 2].map(
    (phase): SeriesDescription => ({
      description: `SUB S5 P${phase}-6 - M S5 P1-6 · t1`,
      slices: 2,
      // Both series name the same source image for a slice, as the identifier depends on the slice
      // alone.
      tags: ({ slice }) => ({
        ...SAVED,
        SourceImageSequence: [{ ReferencedSOPInstanceUID: `9.${slice}`, PurposeOfReferenceCodeSequence: MASK }],
      }),
    }),
  );
  const batch = '/saved/quillora-subtract-0f8fad5b-d9cb-469f-a165-70867728950e/';
  const joined = await grouped(series, batch);
  expect(told(joined)).toEqual([
    '1.1#0.0 SUB S5 P3-6 - M S5 P1-6 · t1: 2, phases 2/2',
    '1.2#0.0 SUB S5 P2-6 - M S5 P1-6 · t1: 2, phases 1/2',
  ]);
  // The same series in any other folder stay unlinked, but each is still known as a subtraction.
  const apart = await grouped(series, '/elsewhere/');
  expect(apart.map(({ phases, subtraction }) => [phases, subtraction])).toEqual([
    [undefined, true],
    [undefined, true],
  ]);
});
