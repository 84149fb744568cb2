/*
 * Sends described series through grouping and checks which end as one planning series, marked
 * `#loc`, and which are cut by plane. Each expected line also gives the ranges of images that the
 * planes take within the series. The last test checks the keys by which a combined localizer still
 * finds work saved under its separate planes.
 */
import { expect, test } from 'vitest';
import { privateBlock } from '../../../test/studies/elements.ts';
import { grouped, told } from '../../../test/studies/grouped.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

type Place = NonNullable<SeriesDescription['place']>;
const PLANES = ['axial', 'sagittal', 'coronal'] as const;

/** So many slices in each of the three planes. */
function threePlanes(count: number, step = 10): SeriesDescription {
  const place: Place = (slice) => {
    // With a count of 3, slice 4 is sagittal and lies at 10. All three coordinates move together,
    // so the slices part along the normal of whichever plane they have; a step of 0 puts a plane's
    // slices in one place.
    const along = (slice % count) * step;
    return { plane: PLANES[Math.floor(slice / count)]!, centre: [along, along, along] };
  };
  // The empty description makes the series nameless unless a row sets its own after the spread.
  return { description: '', slices: count * 3, place };
}

/** Axial slices that go down and turn about the body's left-right axis by these degrees. */
function tilted(angles: number[], step = -4): SeriesDescription {
  // The rows stay along the left-right axis and only the columns tilt, while each slice lies 4
  // lower by default. A step of 0 keeps all turns at one level.
  const place: Place = (slice) => {
    const angle = (angles[slice]! * Math.PI) / 180;
    return {
      centre: [0, 0, slice * step],
      plane: [
        [1, 0, 0],
        [0, Math.cos(angle), Math.sin(angle)],
      ],
    };
  };
  return { description: 'T2', slices: angles.length, place };
}

/**
 * Three blocks of three slices at 0, 12 and 20 degrees, expected as the ranges 0-3, 3-6 and 6-9.
 */
const BLOCKS = [0, 0, 0, 12, 12, 12, 20, 20, 20];
const ACQUIRED = { ImageType: ['ORIGINAL', 'PRIMARY'], AcquisitionNumber: 1 };
const GE_SCOUT = {
  ...ACQUIRED,
  Manufacturer: 'GE MEDICAL SYSTEMS',
  PulseSequenceName: 'SSFSE',
  SliceThickness: 10,
};

/** GE writes a b-value into images that have nothing to do with diffusion. */
const GE_B_0 = privateBlock('0043', 'GEMS_PARM_01', { 39: { vr: 'IS', value: [0, 0, 0, 0] } });

/** Ranges as "start-end". */
function ranges({ planRanges }: SeriesRecord): string {
  // `end` is exclusive, so neighbouring ranges share a number. A series without ranges gives an
  // empty string, and its expected line ends after the bar.
  return planRanges?.map(({ start, end }) => `${start}-${end}`).join() ?? '';
}

// In the first row 3, 3 and 4 images join, but the next axial series brings no new plane and opens
// a localizer of its own. Names such as "scout" match `wasLocalizer`, so a lone series keeps no
// parts and shows no ranges, while "loc_ax" doesn't match and shows 0-2. The second scout by
// sevens is considered only because nothing but scouts came before it and it has exactly 21
// images.
test.each<[string, SeriesDescription[], string[]]>([
  [
    'three planes of one space, then one again',
    [
      { description: 'loc_sag', plane: 'sagittal', slices: 3 },
      { description: 'loc_cor', plane: 'coronal', slices: 3 },
      { description: 'loc_ax', slices: 4 },
      { description: 'loc_ax', slices: 2 },
      { description: 'T2', slices: 2 },
    ],
    ['1.1#loc Локалайзер: 10 | 0-3,3-6,6-10', '1.4#loc loc_ax: 2 | 0-2', '1.5#0.0 T2: 2 | '],
  ],
  [
    'planes on both sides of another series',
    [{ description: 'scout', plane: 'sagittal' }, { description: 'T2' }, { description: 'scout', plane: 'coronal' }],
    ['1.1#loc scout: 1 | ', '1.2#0.0 T2: 1 | ', '1.3#loc scout: 1 | '],
  ],
  ['three planes in one series', [{ ...threePlanes(3), description: 'Survey' }], ['1.1#loc Survey: 9 | ']],
  [
    'a topogram',
    [{ modality: 'CT', description: 'Topo', tags: { ImageType: ['ORIGINAL', 'PRIMARY', 'LOCALIZER'] } }],
    ['1.1#loc Topo: 1 | '],
  ],
  [
    'CT slices beside their scout, under a name that sounds like one',
    [
      {
        modality: 'CT',
        description: 'Skeletal survey',
        slices: 3,
        // Slice 0 is the scout and the others are axial. One axial CT image is enough for
        // `isLocalizer` to refuse before it looks at the name.
        tags: ({ slice }) => ({ ImageType: ['ORIGINAL', 'PRIMARY', slice ? 'AXIAL' : 'LOCALIZER'] }),
        place: (slice) => ({ centre: [0, 0, slice * 5], plane: slice ? 'axial' : 'coronal' }),
      },
    ],
    ['1.1#0.0 Skeletal survey · Корон.: 1 | ', '1.1#1.0 Skeletal survey · Акс.: 2 | '],
  ],
  ['planning by the protocol', [{ description: '', tags: { ProtocolName: 'Sag_Planning' } }], ['1.1#loc : 1 | 0-1']],
  ['three planes without a name', [{ ...threePlanes(3), tags: ACQUIRED }], ['1.1#loc : 9 | 0-9']],
  [
    'two scouts by sevens without a name',
    [1, 2].map(() => ({ ...threePlanes(7), tags: GE_SCOUT })),
    ['1.1#loc : 21 | 0-7,7-14,14-21', '1.2#loc : 21 | 0-7,7-14,14-21'],
  ],
  [
    'three planes with a name of their own',
    [{ ...threePlanes(3), tags: ACQUIRED, description: 'T2 TSE' }],
    ['1.1#0.0 T2 TSE · Акс.: 3 | ', '1.1#1.0 T2 TSE · Сагит.: 3 | ', '1.1#2.0 T2 TSE · Корон.: 3 | '],
  ],
  [
    'one place twice',
    [{ ...threePlanes(2, 0), tags: ACQUIRED }],
    ['Акс.', 'Сагит.', 'Корон.'].map((plane, p) => `1.1#${p}.0 ${plane}: 2 | `),
  ],
  [
    'slices that turn along the spine',
    [{ ...tilted(BLOCKS), tags: GE_B_0 }],
    ['1.1#oblique-stack T2: 9 | 0-3,3-6,6-9'],
  ],
  ['a slice far off axial', [tilted([0, 0, 0, 0, 35])], ['1.1#0.0 T2 · Акс.: 4 | ', '1.1#1.0 T2 · Акс.: 1 | ']],
  ['two turns at one level', [tilted([0, 0, 20, 20], 0)], ['1.1#0.0 T2 · Акс.: 2 | ', '1.1#1.0 T2 · Акс.: 2 | ']],
])('%s', async (_name, series, expected) => {
  const records = await grouped(series);
  // Cutting at the comma drops the link, such as `planBlocks 1/2`, which these rows don't check.
  expect(told(records).map((line, i) => `${line.split(', ')[0]} | ${ranges(records[i]!)}`)).toEqual(expected);
});

test('work that earlier versions saved under a plane is found inside the localizer', async () => {
  const [localizer] = await grouped([
    { description: 'loc_sag', plane: 'sagittal', slices: 2 },
    {
      ...threePlanes(2),
      description: 'loc_3',
      // Even slices are coronal and odd ones axial, so the images of the two planes alternate.
      place: (slice) => ({ plane: PLANES[slice % 2 ? 0 : 2]!, centre: [0, slice, slice] }),
    },
  ]);
  // `start` counts in the combined series, where the second part follows two sagittal images. The
  // numbers in `order` count within their own part, hence 0, 2, 4 and 1, 3, 5. Both names are
  // unknown to `wasLocalizer`; otherwise the maps would be empty.
  expect(localizer!.localizerParts!.map(({ uid, start, order }) => [uid, start, Object.fromEntries(order)])).toEqual([
    ['1.1', 0, { '1.1#0.0': [0, 1] }],
    ['1.2', 2, { '1.2#0.0': [0, 2, 4], '1.2#1.0': [1, 3, 5] }],
  ]);
});
