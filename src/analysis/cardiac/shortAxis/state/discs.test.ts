/*
 * Checks that a heart of known size keeps its volumes however its images are split into series,
 * moved, doubled or thinned out, and that gaps in images or contours are named. Described series
 * are read as images and grouped, and the grouping settles how many slices the analysis has. The
 * outlined helper then draws one shape per phase on all of them, in phases 0 and 9, and the
 * results, warnings and report lines are compared. Later tests remove contours, vary the patient's
 * age or set the lock by hand.
 */
import { describe, expect, test } from 'vitest';
import {
  DIASTOLE,
  heartCine,
  heartLabel,
  heartStudy,
  labelVolume,
  SYSTOLE,
} from '../../../../../test/studies/heart.ts';
import { readStudy } from '../../../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../../../test/studies/study.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import { groupImages } from '../../../../dicom/grouping/groupImages.ts';
import { cineCandidates } from '../../series/shortAxisSeries.ts';
import { applyRegion } from '../core/cellEdits.ts';
import { CELLS, putSlice, sliceOf } from '../core/labels.ts';
import { type Analysis, createAnalysis } from './analysis.ts';
import { functionFinds, results, warnings } from './functionResults.ts';
import { endRemarks } from './missing.ts';
import { functionLines } from './reportLines.ts';

/** Eight slices of 100 ml in diastole and 40 ml in systole, 10 mm apart. */
const SLICES = [0, 1, 2, 3, 4, 5, 6, 7];
const small = { rows: 10, cols: 10, phantom: 0 };
/**
 * Slice z lies at 10z - 35 mm, from -35 to 35. Fractions move a slice off its place: 4.2 is 2 mm
 * from slice 4, 4.6 is 6 mm from it, and 12 lies 50 mm beyond the last one.
 */
const atLevel = (z: number, more: SeriesDescription = {}): SeriesDescription =>
  heartCine({ ...small, slices: 1, centre: [0, 0, 10 * z - 35], ...more });

function outlined(images: ImageRecord[]): Analysis {
  const a = createAnalysis(cineCandidates(groupImages(images))[0]!);
  // Fixes the grid's corner, which createAnalysis would otherwise derive from the size of the
  // first image, and that size differs between the cases.
  a.crop = [0, 0];
  for (const [t, shape] of [
    [0, DIASTOLE],
    [9, SYSTOLE],
  ] as const)
    a.labels[t] = labelVolume(a.nz, (x, y) => heartLabel(shape, x, y));
  return a;
}

describe('a heart', () => {
  const changed = (at: number[], more: SeriesDescription) => SLICES.map((z) => atLevel(z, at.includes(z) ? more : {}));
  /** By 10°, of 300 mm: that moves its corners far. */
  const tilted = SLICES.map((z) =>
    atLevel(z, {
      spacing: 30,
      plane: [[1, 0, 0], z === 4 ? [0, 0.985, 0.174] : [0, 1, 0]],
    }),
  );
  const whole = heartCine(small);
  // The copies get their own UID and path, so they cannot be recognised as duplicates by either
  // and must be matched by what they show.
  const twice = (images: ImageRecord[], again: (image: ImageRecord) => boolean) => [
    ...images,
    ...images
      .filter(again)
      .map((image) => ({ ...image, sopUid: `${image.sopUid}.2`, filePath: `${image.filePath}.2` })),
  ];

  // Each case gives the series, the slice count to expect, the text to be told and a change to the
  // images. Seven slices of 12.5 ml would make 87.5, so a lacking slice has to be bridged to reach
  // 100 ml. Half of the beat is 14 phases × 30 ms = 420 ms of the 857 ms at 70 beats a minute, or
  // 49%. Removing image 77 hits slice 77 % 8 = 5, told as 6, in phase 9, which is outlined.
  test.each<[string, SeriesDescription[], number, string?, ((images: ImageRecord[]) => ImageRecord[])?]>([
    ['with a series a slice', changed([], {}), 8],
    ['without an image', changed([5], { lacks: ({ phase }) => phase === 3 }), 8, 'не хватает снимков (срезы: 6)'],
    ['with three slices of 24 phases', changed([1, 2, 6], { phases: 24 }), 8, 'не хватает снимков (срезы: 2, 3, 7)'],
    ['with a slice in larger pixels', changed([4], { rows: 5, cols: 5, spacing: 2 }), 8],
    ['with a slice in a wider field', changed([4], { spacing: 3 }), 8],
    ['with a slice at another angle', tilted, 7, 'снят под другим углом (серия 5)'],
    ['without a slice', SLICES.toSpliced(4, 1).map((z) => atLevel(z)), 7, 'Не хватает срезов (между 4–5)'],
    ['with a slice taken again 2 mm off', [...changed([], {}), atLevel(4.2)], 8],
    ['with a slice that a breath has moved', SLICES.map((z) => atLevel(z === 4 ? 4.6 : z)), 8],
    ['with half of the beat', changed(SLICES, { phases: 14 }), 8, 'Снято только 49 % сердечного цикла'],
    [
      'with a quick look at a slice',
      [...changed([], {}), atLevel(4, { phases: 12, rows: 4, cols: 4, spacing: 2.5 })],
      8,
    ],
    ['with a slice far above it', [...changed([], {}), atLevel(12)], 8],
    ['in one series, without a slice', [heartCine({ ...small, lacks: ({ slice }) => slice === 3 })], 7, '(между 3–4)'],
    [
      'in one series, without an image',
      [whole],
      8,
      'не хватает снимков (срезы: 6)',
      (images) => images.toSpliced(77, 1),
    ],
    [
      'in one series, without an image and without a common frame of reference',
      [
        heartCine({
          ...small,
          tags: ({ slice, phase }) => ({ TriggerTime: phase * 30, HeartRate: 70, FrameOfReferenceUID: `1.9.${slice}` }),
        }),
      ],
      8,
      'не хватает снимков (срезы: 6)',
      (images) => images.toSpliced(77, 1),
    ],
    ['stored twice', [whole], 8, undefined, (images) => twice(images, () => true)],
    [
      'with a slice stored twice',
      [whole],
      8,
      undefined,
      (images) => twice(images, ({ position }) => position![2] === 5),
    ],
  ])('%s has its volumes, and tells what it lacks', async (_name, series, nz, told, change = (images) => images) => {
    const a = outlined(change(await readStudy(heartStudy(...series))));
    const r = results(a)!;
    // The phase count is that of the first series, even where some other slices have 24 phases.
    expect([a.nz, a.nt, r.edv, r.esv, r.rvedv].map(Math.round)).toEqual([nz, series[0]!.phases, 100, 40, 100]);
    // Two phases are outlined, from end to end.
    const doubts = warnings(a, r).filter((text) => !/Обведены не все фазы|ЛЖ снят не целиком/.test(text));
    // A lack must be told in the warnings and in the report alike; without one, no other doubt may
    // appear.
    if (told) expect([doubts.join(), functionLines(a, r).join()]).toEqual(Array(2).fill(expect.stringContaining(told)));
    else expect(doubts).toEqual([]);
  });
});

test.each([false, true])(
  'a slice with fewer frames shows the moment of the others (one series: %s)',
  async (together) => {
    const sparse = (slice: number) => slice === 2;
    // The sparse slice spreads 22 frames over the same beat, so its frames are 30 × 25 / 22, about
    // 34 ms, apart instead of 30.
    const TriggerTime = (slice: number, phase: number) => phase * 30 * (sparse(slice) ? 25 / 22 : 1);
    const lacks = (slice: number, phase: number) => sparse(slice) && phase > 21;
    const whole = heartCine({
      ...small,
      lacks: ({ slice, phase }) => lacks(slice, phase),
      tags: ({ slice, phase }) => ({ TriggerTime: TriggerTime(slice, phase), HeartRate: 70 }),
    });
    const apart = SLICES.map((z) =>
      atLevel(z, {
        lacks: ({ phase }) => lacks(z, phase),
        tags: ({ phase }) => ({ TriggerTime: TriggerTime(z, phase), HeartRate: 70 }),
      }),
    );
    const a = outlined(await readStudy(heartStudy(...(together ? [whole] : apart))));
    // The nearest of frames 34 ms apart is at most about 17 ms away. Pairing frames by index would
    // drift further: frame 21 comes at 716 ms, not 630.
    const late = a.stacks.map(({ images }, t) => Math.abs(images[2]!.triggerTime! - 30 * t));
    expect([a.nt, a.nz, Math.max(...late) < 18]).toEqual([25, 8, true]);
  },
);

test('a slice that has lost its inner line takes the volume of its neighbours, and is named', async () => {
  const a = outlined(await readStudy(heartStudy(heartCine(small))));
  // Among the others, and at the base.
  for (const z of [3, 7]) putSlice(a.labels[9]!, z, applyRegion(sliceOf(a.labels[9]!, z), 'endo', null));
  const r = results(a)!;
  expect([r.esv, r.ef].map(Math.round)).toEqual([40, 60]);
  expect(functionLines(a, r).join()).toContain('нет контура на 4, 8.');
});

test('a ventricle that goes on behind the ends of the stack is told; one that ends there in systole is only remarked on', async () => {
  const a = outlined(await readStudy(heartStudy(heartCine(small))));
  const told = () => [warnings(a, results(a)!).join(), endRemarks(a, results(a)!).join()];
  const empty = (t: number, z: number) => putSlice(a.labels[t]!, z, new Uint8Array(CELLS));
  expect(told()).toEqual([expect.stringContaining('доходит до края стопки (срез 1, 8)'), '']);
  // With slice 0 empty in systole but not in diastole, that end moves from the warnings to the
  // remarks, while slice 7 is still warned about. Once both ends are empty in both phases, neither
  // text names the edge.
  empty(9, 0);
  expect(told()).toEqual([expect.stringContaining('(срез 8)'), expect.stringContaining('(срез 1)')]);
  for (const z of [0, 7]) for (const t of [0, 9]) empty(t, z);
  expect(told().join()).not.toContain('края стопки');
});

test('a slice that has lost its outer line takes the muscle of its neighbours, and is named', async () => {
  const a = outlined(await readStudy(heartStudy(heartCine(small))));
  const { mass } = results(a)!;
  // The mass was read before this line, because the slice is changed in place and a later call
  // would already see the lost outline.
  putSlice(a.labels[0]!, 3, applyRegion(sliceOf(a.labels[0]!, 3), 'epi', null));
  const r = results(a)!;
  expect(r.mass).toBeCloseTo(mass);
  expect(functionLines(a, r).join()).toContain('Стенка ЛЖ обведена не на всех срезах: нет контура на 4.');
});

// An empty age counts as adult. The last letter is the unit, so 011M is eleven months.
test.each([
  ['034Y', true],
  ['', true],
  ['009Y', false],
  ['011M', false],
])('a patient of "%s" is compared with adults: %s', async (PatientAge, compared) => {
  const study = heartStudy(heartCine(small));
  const a = outlined(await readStudy({ ...study, tags: { ...study.tags, PatientAge } }));
  expect(!!results(a)!.ref).toBe(compared);
});

test('an ejection fraction that was refused is not called normal', async () => {
  const a = outlined(await readStudy(heartStudy(heartCine(small))));
  expect(functionFinds(results(a)!)).toEqual([]);
  // The swapped phases would eject 40 - 100 ml, so no fraction is given. The finding must then say
  // that ejection is unclear, where an empty list would read as normal.
  a.lock = { ed: 9, es: 0, rved: 0, rves: 9 };
  expect(functionFinds(results(a)!)).toEqual([expect.objectContaining({ says: 'Неясный выброс левого желудочка' })]);
});
