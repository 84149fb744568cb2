// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { readImages } from '../../../test/studies/images.ts';
import { groupImages } from '../../dicom/grouping/groupImages.ts';
import { type Comparable, compare } from './core/compare.ts';
import { computeEntry } from './entry.ts';
import { pairName, savedHeader } from './names.ts';
import { reportOf } from './report.ts';
import { saveRequests } from './saveRecords.ts';
import type { Result } from './state.ts';

/**
 * Three phases of 26 slices, read as frames of an enhanced file. The Cyrillic description also
 * tests what remains of a name in Latin text, and the liver in it brings up the breath-hold line.
 */
const images = await readImages({
  number: 5,
  description: 'печень t1',
  slices: 26,
  rows: 4,
  phases: 3,
  layout: 'enhanced',
});
// Each phase is 50 brighter than the one before, so the differences from the mask are 50 for the
// second phase and 100 for the third.
for (const image of images) image.pixels = new Int16Array(16).fill(50 + 50 * image.temporalPosition!);
const phases = groupImages(images)[0]!.series;
const [mask, ...later] = phases;

const results: Result[] = await Promise.all(
  later.map(async (contrast, i) => {
    // Without its first slice the mask leaves one contrast slice unpaired: 25 pairs of 26. That
    // tests the skipped count, and 25 is also one slice more than a request holds.
    const check = compare(mask!.images.slice(1), contrast.images, false) as Comparable;
    const entry = (await computeEntry({ mask: mask!, contrast, check }, () => true))!;
    return {
      ...entry,
      preview: { uid: '', desc: pairName(entry), number: 571 + i, modality: 'MR', images: entry.images },
    };
  }),
);

/**
 * One line per request. A field that is undefined, as `phase` is for separate results, joins as
 * nothing and leaves two bars side by side.
 */
const outline = (asPhases: boolean) =>
  [...saveRequests(results, asPhases)].map(({ record: { group, number, descLatin, phase, slices }, last }) =>
    [group, number, descLatin, phase, slices[0]!.instance, slices.length, last].join('|'),
  );

test('phases are saved as one series, separate results as one each, 24 slices a request', () => {
  // Both phases share group 0 and number 571, and the instances run on from one phase to the next:
  // 1 to 25, then 26 to 50.
  expect(outline(true)).toEqual([
    '0|571|SUB S5 - M S5 P1-3|1|1|24|false',
    '0|571|SUB S5 - M S5 P1-3|1|25|1|false',
    '0|571|SUB S5 - M S5 P1-3|2|26|24|false',
    '0|571|SUB S5 - M S5 P1-3|2|50|1|true',
  ]);
  // The first two requests belong to the first result. The second has its own group and number,
  // and its instances begin at 1 again.
  expect(outline(false).slice(2)).toEqual([
    '1|572|SUB S5 P3-3 - M S5 P1-3 t1||1|24|false',
    '1|572|SUB S5 P3-3 - M S5 P1-3 t1||25|1|true',
  ]);
});

test('a saved slice names its frames and its time, and its sources can be told from it', () => {
  const [slice] = [...saveRequests(results, true)][0]!.record.slices;
  // The first pair is slice 2 of each phase. Frames run phase by phase, so the mask has frame 2
  // and the contrast 26 + 2 = 28.
  expect(slice).toMatchObject({ sourceFrame: 28, maskFrame: 2, pixels: new Int16Array(16).fill(50) });
  expect(slice!.tags).toContainEqual(['0008,0032', 'TM', '100020']);
  // Stands in for a series read back from disk, whose sources are known only from the description
  // text. With the phases at hand, the header can add their name.
  const saved = { ...mask!, subtraction: true, images: [{ ...images[0]!, subtractionDerivation: slice!.description }] };
  expect(savedHeader(saved, [])).toBe('Субтракция · После контраста: Серия №5 · фаза 2/3; Маска: Серия №5 · фаза 1/3');
  expect(savedHeader(saved, phases)).toContain('Маска: Серия №5 · печень t1 · фаза 1/3');
});

test('the report counts the slices, and the status line tells what to check first', () => {
  expect(reportOf(results, true)).toEqual({
    status: 'Субтракция посчитана: 2 фазы',
    lines: [
      'Совпало 25 срезов из 26, без пары пропущено: 1. Вычтено фаз: 2.',
      'Задержки дыхания могут различаться: проверьте край печени и купол диафрагмы.',
      'После контраста − маска, усл. ед., без сдвига снимков. Длины как на исходных срезах.',
      'Проценты усиления считайте на исходной серии.',
    ],
  });
  const motion = { px: 1.26, mm: 1.26, hit: true, atLeast: true, paired: null };
  // Only one of two phases is early here, which isn't enough for the early finding. It takes both,
  // as in the last expectation.
  const early = { ...results[0]!, early: true };
  expect(reportOf([early, { ...results[1]!, motion }], true).status).toBe(
    'Проверьте края: смещение не менее 1,3 мм (фаза 3)',
  );
  expect(reportOf([early, results[1]!], true).status).toBe('Субтракция посчитана: 2 фазы');
  expect(reportOf([early, { ...results[1]!, early: true }], true).status).toBe('Проверьте маску: усиления почти нет');
});
