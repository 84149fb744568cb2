/*
 * Checks the lung mask, its numbers and its gaps on small synthetic slices, then the dose
 * estimate, the choice of a scan and the body region. Lung cases go through `analyse`, which runs
 * `buildLungMask`, `lungNumbers` and `lungGaps` in turn and gives their results as one object, or
 * the last progress text when there is no mask. Dose cases that depend on neighbouring series get
 * them from `grouped`.
 */
import { expect, test } from 'vitest';
import { grouped } from '../../../test/studies/grouped.ts';
import type { SeriesDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { estimateDose, region } from './doseEstimate.ts';
import { lungGaps } from './lungGaps.ts';
import { buildLungMask } from './lungMask.ts';
import { lungNumbers } from './lungNumbers.ts';
import { largestScan, readableImages } from './sources.ts';

const SIDE = 40;

/** Slices of 200 × 200 mm, 10 mm apart: a voxel holds 0.25 ml. */
function stack(count: number, value: (x: number, y: number) => number, more: Partial<ImageRecord> = {}): ImageRecord[] {
  // All slices of a stack share this one array, so values that change with z need a stack for each
  // slice, as in `scan`.
  const pixels = Int16Array.from({ length: SIDE * SIDE }, (_, i) => value(i % SIDE, Math.floor(i / SIDE)));
  const slice = { cols: SIDE, rows: SIDE, colSpacing: 5, rowSpacing: 5, rowDir: [1, 0, 0], colDir: [0, 1, 0], pixels };
  return Array.from({ length: count }, (_, z) => ({ ...slice, position: [0, 0, 10 * z], ...more }) as ImageRecord);
}

const between = (value: number, from: number, to: number) => value >= from && value < to;

/** A body in air with a right lung of 12 × 20 pixels and a left one of the given width. */
const chest = (leftWidth: number) => (x: number, y: number) => {
  if (!between(x, 2, 38) || !between(y, 2, 38)) return -1000;
  if (between(y, 10, 30) && between(x, 5, 17)) return -800;
  return between(y, 10, 30) && between(x, 22, 22 + leftWidth) ? -960 : 40;
};

async function analyse(images: ImageRecord[]) {
  let told = '';
  const progress = (text: string) => {
    told = text;
  };
  // The pixels are there from the start, so `read` has nothing to fetch.
  const mask = await buildLungMask(images, { read: async () => {}, reached() {}, progress, cancelled: () => false });
  return mask ? { ...(await lungNumbers(mask)), skipped: mask.skipped, ...(await lungGaps(mask)) } : told;
}

// The right lung has 240 pixels a slice, 2400 voxels or 0.6 l in ten slices. A width of 3 adds 60
// a slice, a quarter of that: 0.75 l, 60 / 300 = 20 % below −950, a mean of (240 × −800 + 60 ×
// −960) / 300 = −832, and a 15th percentile within the −960 share. A width of 2 adds only a sixth
// and must change nothing.
test.each([
  ['of a quarter of the other counts', 3, { volL: 0.75, laa: 20, mean: -832, p15: -960 }],
  ['smaller than that is left out', 2, { volL: 0.6, laa: 0, mean: -800, p15: -800 }],
])('a second volume of air %s, and the air around the body never does', async (_, width, numbers) => {
  expect(await analyse(stack(10, chest(width)))).toMatchObject({ ...numbers, skipped: 0 });
});

test('an unreadable slice holds no air and is counted', async () => {
  // Eleven slices, so that the ten left readable still give 0.6 l.
  const images = stack(11, chest(0));
  images[10]!.pixels = undefined;
  expect(await analyse(images)).toMatchObject({ volL: 0.6, skipped: 1 });
});

// In order: nine slices are one too few for `isLungSource`; a channel one pixel high through the
// body wall joins the only lung to the air outside; and 2 ** 27 columns and rows ask for typed
// arrays beyond any possible length, whose RangeError becomes a message.
test.each([
  ['нужна объёмная', stack(9, chest(3))],
  ['не найдены', stack(10, (x, y) => (y === 20 && x < 5 ? -1000 : chest(0)(x, y)))],
  ['не хватает памяти', stack(10, chest(3), { cols: 2 ** 27, rows: 2 ** 27 })],
])('no lungs: %s', async (reason, images) => {
  expect(await analyse(images)).toContain(reason);
});

/** Twenty slices with lungs from the sixth to the sixteenth. */
function scan(more: (x: number, y: number, z: number) => number | undefined = () => undefined): ImageRecord[] {
  return Array.from({ length: 20 }, (_, z) => {
    const value = (x: number, y: number) => {
      const hu = chest(12)(x, y);
      // `more` wins where it gives a value. Otherwise lung outside slices 5 to 15 turns into
      // tissue, and the left lung's −960 becomes −850, which lies in the range that `lungGaps`
      // takes for lung density.
      return (
        more(x, y, z) ?? (hu < -700 && hu > -1000 && !between(z, 5, 16) ? 40 : hu < -900 && hu > -1000 ? -850 : hu)
      );
    };
    return { ...stack(1, value)[0]!, position: [0, 0, 10 * z] as [number, number, number] };
  });
}

// Whole lungs are 480 pixels in 11 slices: 5280 voxels, 1.32 l. Each cut case meets another rule
// of `lungGaps`: lung in the first slice, a lung lost from one slice to the next, and one lost
// throughout, where only the open area's share of the total tells. Without slices 9 and 10 a gap
// of 30 mm at a step of 10 means two missing. The gas fills 900 pixels in the last two slices;
// taken for lung it would add 0.45 l and count as a cut end.
test.each([
  ['whole', scan(), { volL: 1.32, cut: false, missing: 0 }],
  ['cut by the end of the scan', scan().slice(7), { cut: true, missing: 0 }],
  [
    'with slices that are missing in their middle',
    scan().filter((_, z) => z !== 9 && z !== 10),
    { cut: false, missing: 2 },
  ],
  [
    'cut by the field of view in some slices',
    scan((x, y, z) => (x < 8 && y === 20 && z > 9 ? -1000 : undefined)),
    { cut: true },
  ],
  ['one cut in all slices', scan((x, y) => (x < 8 && y === 20 ? -1000 : undefined)), { volL: 0.66, cut: true }],
  [
    'above a colon full of gas',
    scan((x, y, z) => (z > 16 && between(x, 5, 35) && between(y, 5, 35) ? (z === 17 ? 40 : -1000) : undefined)),
    { volL: 1.32, cut: false },
  ],
])('lungs %s', async (_, images, expected) => {
  expect(await analyse(images)).toMatchObject(expected);
});

test('slices without a CTDIvol count for the length of the series but not for the mean', () => {
  // 50 slices 10 mm apart are 50 cm, and 10 mGy over them gives 500. The two slices without a
  // value, taken alone, give no estimate.
  const images = stack(50, () => 0, { ctdiVol: 10 });
  images[0]!.ctdiVol = 0;
  images[1]!.ctdiVol = undefined;
  expect(estimateDose(images)).toEqual({ ctdi: 10, len: 50, dlp: 500 });
  expect(estimateDose(images.slice(0, 2))).toBeNull();
});

test('a reformat takes the length of its scan, or else its own height', async () => {
  const tags = { CTDIvol: 10 };
  const reformat = {
    modality: 'CT',
    plane: 'coronal',
    slices: 8,
    rows: 30,
    cols: 20,
    spacing: 10,
    thickness: 5,
  } as const;
  // The reformat shares its CTDIvol of 10 with the first scan, whose 40 × 5 mm make 20 cm. Without
  // the other series its 30 rows of 10 mm make 30 cm, and the topogram keeps its own height even
  // beside them.
  const series = await grouped([
    { modality: 'CT', slices: 40, thickness: 5, tags },
    { modality: 'CT', slices: 12, thickness: 5, tags: { CTDIvol: 30 } },
    { ...reformat, tags: { ...tags, ImageType: ['DERIVED', 'SECONDARY', 'MPR'] } },
    { ...reformat, slices: 1, tags: { CTDIvol: 0.1, ImageType: ['ORIGINAL', 'PRIMARY', 'LOCALIZER'] } },
  ]);
  const [, other, made, topogram] = series;
  expect(estimateDose(topogram!.images, series)).toMatchObject({ ctdi: 0.1, len: 30 });
  expect(estimateDose(made!.images, series)).toEqual({ ctdi: 10, len: 20, dlp: 200 });
  expect(estimateDose(made!.images)).toEqual({ ctdi: 10, len: 30, dlp: 300 });
  expect(largestScan({ series: [made!, other!] }, () => true)).toBe(other);
});

/** 20 slices of 5 mm are 10 cm. */
const scan5mm = (more: SeriesDescription = {}): SeriesDescription => ({
  ...{ modality: 'CT', slices: 20, thickness: 5, tags: { CTDIvol: 10 } },
  ...more,
});
/** Twelve slices of 3 mm with 60 mGy, and ten of 8 mm with 50 behind them. */
const uneven = scan5mm({
  slices: 22,
  // The 5.5 mm are half of a 3 mm slice and half of an 8 mm one, so the two parts touch: 3.6 cm ×
  // 60 + 8 cm × 50 = 616 over 11.6 cm.
  place: (slice) => ({ centre: [0, 0, slice < 12 ? 3 * slice : 33 + 5.5 + 8 * (slice - 12)] }),
  tags: ({ slice }) => ({ CTDIvol: slice < 12 ? 60 : 50 }),
});
/**
 * The second twenty slices are shifted by `apart`: 200 leaves a hole that must not count as
 * length, while −30 starts them at 70 mm, over the end of the first group, which stops at 95.
 */
const twoGroups = (apart: number, number?: (slice: number) => number) =>
  scan5mm({
    slices: 40,
    place: (slice) => ({ centre: [0, 0, 5 * slice + (slice < 20 ? 0 : apart)] }),
    tags: ({ slice }) => ({ CTDIvol: 10, AcquisitionNumber: number?.(slice) }),
  });

// The last two columns are the length in cm and the dose-length product. Phases 0.08 or 0.5 s
// apart count as one scan of 10 cm, whereas two plain phases count twice and those of the
// perfusion twenty times.
test.each<[string, SeriesDescription, number, number]>([
  ['of unlike slices', uneven, 11.6, 616],
  ['of two phases', scan5mm({ phases: 2 }), 20, 200],
  ['of a heartbeat’s phases, computed from one scan', scan5mm({ phases: 10, phaseSeconds: 0.08 }), 10, 100],
  ['of a breath’s phases', scan5mm({ phases: 10, phaseSeconds: 0.5 }), 10, 100],
  ['of a perfusion', scan5mm({ phases: 20, phaseSeconds: 2 }), 200, 2000],
  ['of two groups, one far from the other', twoGroups(200), 20, 200],
  ['of two groups, one over the other', twoGroups(-30, (slice) => (slice < 20 ? 1 : 2)), 20, 200],
])('the dose of a series %s is that of all its images, whichever part is shown', async (_, description, len, dlp) => {
  const series = await grouped([description, scan5mm()]);
  // Grouping may split the description into several series; each part must give the whole dose,
  // without that of the second scan.
  for (const part of series.filter(({ number }) => number === 1)) {
    const estimate = estimateDose(part.images, series)!;
    expect(estimate.len).toBeCloseTo(len, 0);
    expect(Math.abs(estimate.dlp / dlp - 1)).toBeLessThan(0.01);
  }
});

test('slices that were stored twice are one lung and one dose', async () => {
  const images = scan().map((image, z) => ({ ...image, supported: true, ctdiVol: 10, sopUid: `${z}` }));
  // Eleven slices come again at the end of the list, at the same positions under other UIDs.
  // `readableImages` keeps one for each place, but `estimateDose` gets the full list and must
  // still find 20 cm.
  const twice = [...images, ...images.slice(3, 14).map((image) => ({ ...image, sopUid: `${image.sopUid}.2` }))];
  const series = { images: twice } as SeriesRecord;
  expect(await analyse(readableImages(series))).toMatchObject({ volL: 1.32, missing: 0 });
  expect(estimateDose(twice)!.len).toBe(20);
});

// Parts of words must not mislead: «шейка матки» is no neck, and «метастазы» contains «таз»
// without meaning the pelvis.
test.each([
  ['CT HEAD NECK', 'head'],
  ['ОГК', 'chest'],
  ['брюшная полость и таз', 'abdomen'],
  ['Шейный отдел', 'neck'],
  ['Малый таз, шейка матки', 'abdomen'],
  ['Бедро, метастазы', undefined],
  ['Колено', undefined],
])('the region of "%s"', (studyDesc, expected) => {
  expect(region({ bodyPart: '', studyDesc, seriesDesc: '' } as ImageRecord)).toBe(expected);
});
