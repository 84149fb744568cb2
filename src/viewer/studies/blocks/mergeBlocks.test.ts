/*
 * Checks which axial series are joined into one scroll, and in what order their images then run.
 * Each case describes its series by level, name and tags; `merged` turns them into images, groups
 * these into a study and lets mergeBlocks change that study in place. `scrolls` then reduces the
 * result to rounded z levels, so an empty list means that nothing was joined. The last test
 * removes the common frame of reference, which leaves the instance numbers to decide.
 */
import { expect, test } from 'vitest';
import { readStudy } from '../../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../../test/studies/study.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { groupImages } from '../../../dicom/grouping/groupImages.ts';
import { legacyNativeFrameMap } from '../../../dicom/recognising/savedSeries.ts';
import { mergeBlocks } from './mergeBlocks.ts';

type Place = [x: number, y: number, z: number];

/**
 * The centre is that of the middle slice: z = 40 with three slices 4 mm apart gives the levels 44,
 * 40 and 36.
 */
const block = (z: number, more: SeriesDescription & { at?: [x: number, y: number] } = {}): SeriesDescription => {
  const { at: [x, y] = [0, 0], ...given } = more;
  return { description: 't2_tra', slices: 3, thickness: 4, centre: [x, y, z] as Place, ...given };
};

const cine = (z: number) =>
  block(z, {
    slices: 1,
    phases: 10,
    // A trigger time alone makes axialBlockKey empty, since a plain slice may have no moment of
    // its own.
    tags: ({ phase }) => ({ TriggerTime: phase * 40, TemporalPositionIdentifier: undefined }),
  });

async function merged(series: SeriesDescription[], bodyPart = 'LSPINE'): Promise<SeriesRecord[]> {
  const images = await readStudy({
    uid: '1',
    tags: { BodyPartExamined: bodyPart },
    series: series.map((given) => ({ rows: 4, cols: 4, ...given })),
  });
  const [study] = groupImages(images);
  mergeBlocks(study!);
  return study!.series;
}

/** The levels of each joined scroll in scroll order. */
const scrolls = (series: SeriesRecord[]) =>
  series.filter(({ blocks }) => blocks).map(({ images }) => images.map(({ position }) => Math.round(position![2])));

test('blocks of the spine make one scroll from head to feet, which earlier marks find', async () => {
  const series = await merged([
    block(-30, { description: 't2_tra L5-S1' }),
    block(40, { description: 't2_tra L3-4' }),
    block(5, { description: 't2_tra L4-5' }),
  ]);
  // The gap from 36 to 9 is no obstacle: followOn sets a least step but no greatest one.
  expect(scrolls(series)).toEqual([[44, 40, 36, 9, 5, 1, -26, -30, -34]]);
  const [scroll, ...blocks] = series;
  expect(scroll).toMatchObject({ desc: 't2_tra L3-4', geometry: null, nativeBlockOrder: false });
  expect(scroll!.blocks!.map(({ desc }) => desc)).toEqual(['t2_tra L3-4', 't2_tra L4-5', 't2_tra L5-S1']);
  expect(blocks.every(({ blockOf }) => blockOf === scroll)).toBe(true);
  expect(legacyNativeFrameMap(scroll!, `${scroll!.blocks![0]!.uid}#blocks`)?.(4)).toBe(4);

  const [fewer] = await merged([block(40), block(5)]);
  expect(fewer!.uid).toMatch(/^1\.1#blocks-[0-9a-f]{1,16}$/);
  expect(fewer!.uid).not.toBe(scroll!.uid);
});

// The stacks side by side do lie at separate levels, 44 to 36 and 32 to 24. They fail in followOn:
// a step of 4 mm allows a shift of 15 mm, and theirs is 20. For CT axialBlockKey is empty, while
// earlierScrolls accepts any modality.
test.each<[string, SeriesDescription[], string, number[][]]>([
  ['a level that was scanned twice', [block(40), block(40)], 'LSPINE', []],
  ['stacks side by side', [block(40), block(28, { at: [20, 0] })], 'LSPINE', []],
  ['another contrast', [block(40), block(5, { tags: { EchoTime: 90 } })], 'LSPINE', []],
  ['cines of the heart, one series a slice', [cine(40), cine(30)], 'HEART', []],
  ['series of the head by their name', [block(5), block(40)], 'HEAD', [[44, 40, 36, 9, 5, 1]]],
  ['series of a CT', [block(5, { modality: 'CT' }), block(40, { modality: 'CT' })], 'LSPINE', [[44, 40, 36, 9, 5, 1]]],
])('%s', async (_, series, bodyPart, expected) => {
  expect(scrolls(await merged(series, bodyPart))).toEqual(expected);
});

/** One stored series of two tilted blocks, as an export without identity leaves it. */
const anonymous = (numbers: number[]): SeriesDescription => ({
  description: 't2_tra',
  slices: numbers.length,
  thickness: 4,
  // Slices 0 to 2 lie at 40, 36 and 32, slices 3 to 5 at -7, -11 and -15. The tilt of 0.3 rad,
  // about 17°, stays within the 45° that isAxialSlice allows.
  place: (slice) => ({
    centre: [0, 0, slice < 3 ? 40 - 4 * slice : 5 - 4 * slice],
    plane:
      slice < 3
        ? 'axial'
        : [
            [1, 0, 0],
            [0, Math.cos(0.3), Math.sin(0.3)],
          ],
  }),
  tags: ({ slice }) => ({ FrameOfReferenceUID: `1.9.${slice}`, InstanceNumber: numbers[slice]! }),
});

test("without a common frame of reference the scanner's numbers join the blocks, unless one is missing", async () => {
  const [scroll, ...blocks] = await merged([anonymous([1, 2, 3, 4, 5, 6])]);
  expect(scroll).toMatchObject({ nativeBlockOrder: true });
  expect(scroll!.images.map(({ instanceNumber }) => instanceNumber)).toEqual([1, 2, 3, 4, 5, 6]);
  expect(blocks.map(({ geometry }) => geometry)).toEqual([null, null]);
  // After 1, 2, 3 `numbered` expects 4 and meets 5, so it gives up the whole joining.
  expect(scrolls(await merged([anonymous([1, 2, 3, 5, 6, 7])]))).toEqual([]);
});
