/*
 * Checks which series may enter a subtraction, when two of them can be compared, how their slices
 * pair and which phase of a dynamic becomes the mask. All cases start from one generated stack of
 * 24 slices; each overrides a few fields of its images, so a refusal can be traced to those
 * fields. The cases go from a single series, through compare on two image lists, to dynamicPlan on
 * whole sets of phases.
 */
import { expect, test } from 'vitest';
import { readImages } from '../../../../test/studies/images.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { type Comparable, compare } from './compare.ts';
import { inputProblem } from './inputs.ts';
import { dynamicPlan } from './maskPlan.ts';

type Fields = Partial<ImageRecord>;

const stack = await readImages({ slices: 24, rows: 4, spacing: 1, thickness: 3 });
/**
 * Each call makes new image objects, so changing a field of one, as the last test does with
 * instanceNumber, leaves the stack and the other series alone.
 */
const images = (fields: Fields = {}) => stack.map((image) => ({ ...image, ...fields }));
/**
 * The series description follows seriesDesc, because inputProblem reads the name from the series
 * and the phase roles read it from the images.
 */
const series = (fields: Fields = {}): SeriesRecord => ({
  uid: '1',
  desc: fields.seriesDesc ?? '',
  number: 5,
  modality: 'MR',
  images: images(fields),
});

test.each<[Fields, string | null]>([
  [{ rescaleType: 'US', imageType: 'ORIGINAL\\PRIMARY\\M' }, null],
  [{ rescaleType: 'HU' }, 'Значения не в условных единицах МРТ'],
  [{ imageType: 'ORIGINAL\\PRIMARY\\P' }, 'Это фазовое изображение или карта'],
  [{ imageType: 'ORIGINAL\\PRIMARY\\P', complexComponent: 'MAGNITUDE' }, null],
  [{ bValue: 800 }, 'Это диффузия или карта'],
  [{ bValue: 0, imageType: 'ORIGINAL\\PRIMARY\\DIFFUSION\\NONE' }, 'Это диффузия или карта'],
  [{ seriesDesc: 't1_fl3d_sub' }, 'Это уже субтракция'],
  [{ seriesDesc: 'SUBTRACTION_1' }, 'Это уже субтракция'],
  [{ seriesDesc: 'subclavian sub-x T1_MIP' }, null],
  [{ seriesDesc: 'T1_MIP_TRA' }, 'Это проекция или карта'],
  [{ seriesDesc: 'MIP T1' }, 'Это проекция или карта'],
])('a series with %o as an input: %s', (fields, problem) => {
  expect(inputProblem(series(fields))).toBe(problem);
});

/**
 * Tilted by 0.05 radians, about 2.9 degrees, and still a unit vector at right angles to the rows,
 * so it passes the grid check and fails on direction.
 */
const tilted = { colDir: [0, Math.cos(0.05), Math.sin(0.05)] as Vector };

// Most rows change one thing. The missing frame of reference also needs another seriesUid, since
// images of one known series are accepted without it.
test.each<[Fields, Fields, string]>([
  [{}, { rowSpacing: 0 }, 'Недостаточно данных о геометрии срезов'],
  [{ frameOfReference: '' }, { frameOfReference: '', seriesUid: '2' }, 'Не указана общая система координат серий'],
  [{}, { frameOfReference: '9' }, 'Разные системы координат или исследования'],
  [{}, tilted, 'Другая плоскость срезов: наклон отличается на 2,9°'],
  [{}, { cols: 8 }, 'Разная матрица: 4×4 и 8×4'],
  [{}, { rowSpacing: 1.25 }, 'Разный размер пикселя: 1 и 1,25 мм'],
  [{}, { sliceThickness: 3.3 }, 'Разная толщина среза: 3 и 3,3 мм'],
  [{ echoTime: 10 }, { echoTime: 12 }, 'Другая взвешенность: TE'],
  [{ sequenceVariant: 'SP' }, { sequenceVariant: 'SP\\SK' }, 'Другой вариант последовательности'],
  [{}, { seriesDesc: 't1_FS' }, 'Жироподавление есть только у одной серии'],
  [{}, { scanOptions: 'FILTERED_GEMS' }, 'Фильтры яркости или геометрии есть только у одной серии'],
  [{ scaleSlope: 0.01 }, { scaleSlope: 0.0101 }, 'Разный масштаб яркости в файлах серий'],
  [{}, { position: [0, 0, 900] as PatientPoint }, 'Ни одной пары срезов: это разные объёмы'],
])('%o against %o is refused: %s', (mask, contrast, problem) => {
  // The whole result is compared, so a refusal must carry no pairs or warnings.
  expect(compare(images(mask), images(contrast), true)).toEqual({ problem });
});

test('small differences warn separate series; phases must have one thickness', () => {
  const mask = images({ echoTime: 2, sequenceVariant: 'SP', gain: '1' });
  // Every value is off by less than its limit: TE by 0.2 ms, under the 1 ms that weighting allows,
  // and thickness by 0.1 / 3.1, about 3 percent. OSP is ignored when variants are compared.
  const contrast = images({ echoTime: 2.2, sequenceVariant: 'SP\\OSP', gain: '2', sliceThickness: 3.1 });
  expect(compare(mask, contrast, true)).toMatchObject({
    gain: true,
    warns: [
      'Толщина среза немного различается: 3 и 3,1 мм',
      'TR или TE немного различаются: шум может отличаться',
      'Защита от заворота различается: шум и заворот могут отличаться',
    ],
  });
  expect(compare(mask, contrast, false).problem).toBe('Разная толщина среза: 3 и 3,1 мм');
});

test('slices pair by their place, four in five at least and never two in one place', () => {
  // The mask lacks four slices and runs backwards, so the pairs can come out right by position but
  // not by index. 20 of 24 is just enough.
  const { pairs, total, skipped } = compare(images().slice(4).reverse(), images(), true) as Comparable;
  expect([pairs.length, total, skipped]).toEqual([20, 24, 4]);
  expect(pairs.map(([, mask]) => mask.position)).toEqual(stack.slice(4).map(({ position }) => position));
  expect(compare(images().slice(5), images(), true).problem).toBe('Совпало только 19 срезов из 24: мало для вычитания');
  // First the mask has two images in each place, then the contrast series; the two are caught by
  // different halves of one condition.
  for (const [mask, contrast] of [
    [[...stack, ...images()], stack],
    [stack, [...stack, ...images()]],
  ])
    expect(compare(mask!, contrast!, true).problem).toBe('Несколько снимков в одной позиции: выберите фазу');
});

// In the fourth row the second phase is dropped for its fat suppression, and the third stays
// although its name gives no role. In the fifth, masked is not the whole word, so no mask is
// found.
test.each([
  { names: ['t1_vibe_pre', 't1_vibe_post', 't1'], mask: 0, post: [1, 2] },
  { names: ['T1PRE', 'T1 +CONTRAST', 'T1+C'], mask: 0, post: [1, 2] },
  { names: ['t1', 'PRE1', 'T1+C'], mask: 1, post: [2] },
  { names: ['нативная', 'после контраста fs', 'венозная'], mask: 0, post: [2] },
  { names: ['masked', 't1', 't1'], mask: -1, post: [] },
  { names: ['pre', 'pre', 'post'], mask: -1, post: [] },
  { names: ['arterial', 'pre', 'post'], mask: -1, post: [] },
  { names: ['pre', 'pre +C', 'post'], mask: -1, post: [] },
])('phases named $names have the mask $mask', ({ names, mask, post }) => {
  const phases = names.map((seriesDesc) => series({ seriesDesc }));
  const plan = dynamicPlan(phases);
  // indexOf gives −1 for a null mask, which is how the table writes that there is no plan.
  expect([phases.indexOf(plan.mask!), plan.post.map((one) => phases.indexOf(one))]).toEqual([mask, post]);
});

test("the scanner's own subtraction names the mask, unless anything contradicts it", () => {
  // The default of 48 results is one for each of the 24 slices in both later phases.
  function maskOf(fields: Fields, results = 48, others: SeriesRecord[] = []) {
    const phases = [0, 1, 2].map(() => series({ manufacturer: 'GE MEDICAL', seriesNumber: 5, ...fields }));
    // Numbers run on through the phases: 1–24, 25–48 and 49–72. The descriptions below refer to
    // images by these numbers.
    for (const [i, image] of phases.flatMap((phase) => phase.images).entries()) image.instanceNumber = i + 1;
    const subtraction = series();
    // Each result names its two sources: the first is image 25 minus image 1, the last image 72
    // minus image 24. The subtracted one is thus always in the first phase.
    subtraction.images = Array.from({ length: results }, (_, i) => ({
      ...stack[i % 24]!,
      seriesNumber: 500,
      imageType: 'DERIVED\\SECONDARY\\SUB',
      seriesDesc: `(2041/5/${i + 25}) - (2041/5/${(i % 24) + 1})`,
    }));
    return phases.indexOf(dynamicPlan(phases, [...phases, subtraction, ...others]).mask!);
  }
  expect(maskOf({})).toBe(0);
  // Each case breaks one condition: results for one later phase only, another manufacturer, a tag
  // that says the mask is already dynamic, and a second series with the number 5, which leaves the
  // references unclear.
  expect([
    maskOf({}, 24),
    maskOf({ manufacturer: 'GENERIC' }),
    maskOf({ contrastPhase: 'DYNAMIC' }),
    maskOf({}, 48, [series({ seriesNumber: 5, seriesUid: '7' })]),
  ]).toEqual([-1, -1, -1, -1]);
});
