import { expect, test } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import { estimateDose, region } from './doseEstimate.ts';
import { buildLungMask } from './lungMask.ts';
import { lungNumbers } from './lungNumbers.ts';

const SIDE = 40;

/** Slices of 200 × 200 mm, 10 mm apart: a voxel holds 0.25 ml. */
function stack(count: number, value: (x: number, y: number) => number, more: Partial<ImageRecord> = {}): ImageRecord[] {
  const pixels = Int16Array.from({ length: SIDE * SIDE }, (_, i) => value(i % SIDE, Math.floor(i / SIDE)));
  const slice = { cols: SIDE, rows: SIDE, colSpacing: 5, rowSpacing: 5, rowDir: [1, 0, 0], colDir: [0, 1, 0], pixels };
  return Array.from({ length: count }, (_, z) => ({ ...slice, position: [0, 0, 10 * z], ...more }) as ImageRecord);
}

const between = (value: number, from: number, to: number) => value >= from && value < to;

/** A body in air with a right lung of 12 × 20 pixels and a left one of the given width. */
const chest = (leftWidth: number) => (x: number, y: number) => {
  if (!between(x, 2, 38) || !between(y, 2, 38)) return -1000;
  if (between(y, 10, 30) && between(x, 5, 17)) return -800;
  return between(y, 10, 30) && between(x, 22, 22 + leftWidth) ? -980 : 40;
};

async function analyse(images: ImageRecord[]) {
  let told = '';
  const progress = (text: string) => {
    told = text;
  };
  const mask = await buildLungMask(images, { read: async () => {}, reached() {}, progress, cancelled: () => false });
  return mask ? { ...(await lungNumbers(mask)), skipped: mask.skipped } : told;
}

test.each([
  ['of a quarter of the other counts', 3, { volL: 0.75, laa: 20, mean: -836, p15: -980 }],
  ['smaller than that is left out', 2, { volL: 0.6, laa: 0, mean: -800, p15: -800 }],
])('a second volume of air %s, and the air around the body never does', async (_, width, numbers) => {
  expect(await analyse(stack(10, chest(width)))).toEqual({ ...numbers, skipped: 0 });
});

test('an unreadable slice holds no air and is counted', async () => {
  const images = stack(11, chest(0));
  images[10]!.pixels = undefined;
  expect(await analyse(images)).toMatchObject({ volL: 0.6, skipped: 1 });
});

test.each([
  ['нужна объёмная', stack(9, chest(3))],
  ['не найдены', stack(10, (x, y) => (y === 20 && x < 5 ? -1000 : chest(0)(x, y)))],
  ['не хватает памяти', stack(10, chest(3), { cols: 2 ** 27, rows: 2 ** 27 })],
])('no lungs: %s', async (reason, images) => {
  expect(await analyse(images)).toContain(reason);
});

test('slices without a CTDIvol count for the length of the series but not for the mean', () => {
  const images = stack(50, () => 0, { ctdiVol: 10 });
  images[0]!.ctdiVol = 0;
  images[1]!.ctdiVol = undefined;
  expect(estimateDose(images)).toEqual({ ctdi: 10, len: 50, dlp: 500 });
  expect(estimateDose(images.slice(0, 2))).toBeNull();
});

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
