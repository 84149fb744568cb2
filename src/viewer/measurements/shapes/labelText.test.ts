/*
 * Checks the wording and the numbers of mark labels against small synthetic images. Most cases
 * build a mark from a few points, pass it with an image to `labelText` and compare the whole
 * string, so units, rounding and decimal commas are pinned too. Region cases also ask
 * `regionStats` directly where the count or the pixel values matter. The geometry helpers are
 * tested through the labels that they lead to.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { labelText } from './labelText.ts';
import type { Mark } from './mark.ts';
import { shapePts, turnedLines } from './millimetres.ts';
import { regionStats } from './regions/regionStats.ts';

/** Points such as "0 0, 20 0". */
const at = (text: string) => text.split(', ').map((point) => point.split(' ').map(Number) as ImagePoint);

/**
 * The pixel array takes its size from the overridden `cols` and `rows`, so the two agree unless a
 * test passes its own `pixels`.
 */
function image(fields: Partial<ImageRecord> = {}): ImageRecord {
  const [cols, rows] = [fields.cols ?? 100, fields.rows ?? 100];
  const pixels = new Int16Array(cols * rows);
  return {
    ...{ cols, rows, colSpacing: 1, rowSpacing: 1, modality: 'MR', imageType: '', pixels, slope: 1, intercept: 0 },
    ...fields,
  } as ImageRecord;
}

const text = (type: Mark['type'], pts: ImagePoint[], more: Partial<Mark> = {}, fields: Partial<ImageRecord> = {}) =>
  labelText(image(fields), { type, pts, ...more });

test('values of lines and angles', () => {
  // Here 20 columns make 10 mm, from where lengths are told in centimetres, and 3 rows make 6 mm.
  const oblong = { colSpacing: 0.5, rowSpacing: 2 };
  const noSpacing = { colSpacing: 0, rowSpacing: 0 };
  // Each pair holds the label got and the one wanted. In the first `perp` case only the 7 pixels
  // at a right angle count, not the slanted 4 by 7. In `ctr` the heart's step (40, 30) is
  // projected onto the thorax's (80, 0): 3200 / 6400 = 50 %. A `cobb` whose lines lie on different
  // slices takes the stored `cobbAngle` instead of its points.
  const cases: [string, string][] = [
    [text('length', at('0 0, 20 0'), {}, oblong), '1,00 см'],
    [text('length', at('0 0, 0 3'), {}, oblong), '6,0 мм'],
    [text('length', at('0 0, 12.34 0'), {}, noSpacing), '12,3 пикс.'],
    [text('diam', at('0 0, 30 0'), { axis: 2 }), 'Д2: 3,00 см'],
    // The second line ends where it leaves the right angle.
    [text('perp', at('0 0, 25 0, 5 0, 9 7')), '2,50 см × 0,70 см'],
    [text('perp', at('0 0, 7 0, 5 0, 5 9')), '9,0 мм × 7,0 мм'],
    [text('axis', at('0 0, 40 0, 3 -6')), '4,00 см × 1,20 см'],
    [text('angle', at('10 0, 0 0, -10 10')), '135,0°'],
    // 45° in pixels, but not in the patient.
    [text('angle', at('10 0, 0 0, 10 10'), {}, oblong), '76,0°'],
    [text('cobb', at('0 0, 10 0, 0 5, -10 15')), '45,0° (135,0°)'],
    [text('cobb', at('0 0, 10 0, 0 5, 10 15'), { sl: [1, 1, 4, 4], cobbAngle: 12.34 }), '12,3° (167,7°)'],
    [text('cobb', at('0 0, 10 0, 0 5, 10 15'), { sl: [1, 1, 4, 4], cobbAngle: null }), ''],
    // The heart's borders stand at different heights.
    [text('ctr', at('30 10, 70 40, 10 50, 90 50')), 'КТИ 50,0 %'],
    [text('rvlv', at('0 0, 40 0, 0 9, 32 9')), 'ПЖ 4,00 см · ЛЖ 3,20 см · ПЖ/ЛЖ 1,25'],
    [text('rvlv', at('0 0, 40 0, 0 9, 32 9'), { model: [false, true] }), 'ПЖ 4,00 см · ЛЖ 3,20 см · ПЖ/ЛЖ ≈1,25'],
    [text('tttg', at('0 0, 1 0')), 'шаг 2 из 4'],
    [text('tttg', at('0 0, 1 0, 1 1, 2 2'), { mm: -15.26 }), '15,3 мм'],
    [text('polyline', at('0 0, 3 4, 3 8')), '9,0 мм'],
  ];
  expect(cases.map(([got]) => got)).toEqual(cases.map(([, wanted]) => wanted));
});

test('a line across keeps its length when the other one is turned', () => {
  const oblong = image({ colSpacing: 0.5, rowSpacing: 2 });
  for (const [type, pts] of [['perp', '0 0, 50 0, 5 0, 9 7'] as const, ['axis', '0 0, 80 0, 3 -3'] as const]) {
    // `turnedLines` needs four points, while `axis` is given with three; `shapePts` works out both
    // ends of the line across.
    const before = { type, pts: shapePts(oblong, { type, pts: at(pts) }) };
    const turned = { type, pts: turnedLines(oblong, before, at('0 0, 60 20')) };
    // The longer line is told first, and the first line stays the longer one here, so the second
    // part is the line across.
    const across = (mark: Mark) => labelText(oblong, mark).split(' × ')[1];
    expect(across(turned)).toBe(across(before));
    // The turned points must already be at a right angle, so applying it again changes nothing
    // beyond float noise.
    expect(shapePts(oblong, turned).flat().map(Math.round)).toEqual(turned.pts.flat().map(Math.round));
  }
});

test('a region counts measured pixels only, and reads its area on the image', () => {
  const ct = image({ modality: 'CT', pixels: new Int16Array(10_000).map((_, i) => (i % 100 < 50 ? 40 : -2000)) });
  const both = at('40 10, 60 20');
  // The rectangle covers 20 × 10 pixels, half of them at -2000. Those are left out of the mean and
  // the minimum, but the area still counts all 200 mm².
  expect(labelText(ct, { type: 'rect', pts: both })).toBe(
    'Плотность, HU\nСреднее: 40  SD: 0\nМин: 40  Макс: 40\nПлощадь: 2,00 см²',
  );
  expect(labelText({ ...ct, rescaleType: 'mg/ml' }, { type: 'rect', pts: both })).toMatch(/^Среднее: 40 /);
  const adc = { isAdc: true, pixels: new Int16Array(10_000).map((_, i) => [0, 800, 1200, 4094][i % 4]!) };
  const whole: Mark = { type: 'rect', pts: at('0 0, 100 100') };
  // Of the four repeating values 0 and 4094 are left out, which leaves half the pixels; with
  // `adcCalculated` all of them count.
  expect(regionStats(image(adc), whole)).toMatchObject({ n: 5000, mean: 1000, min: 800, max: 1200 });
  expect(regionStats(image({ ...adc, adcCalculated: true }), whole)).toMatchObject({ n: 10_000, min: 0, max: 4094 });
  // The fill of -10 is the padding of -5 times the slope of 2; with nothing else in the region the
  // result is null, not zeros.
  const padded = { subtraction: true as const, padding: -5, slope: 2, pixels: new Int16Array(10_000).fill(-10) };
  expect(regionStats(image(padded), whole)).toBeNull();

  // Only 5 of the 15 columns lie on the image, so the area is 5 × 4 and the label says so.
  expect(text('rect', at('-10 0, 5 4'))).toMatch(/Площадь: 20,0 мм² \(в пределах снимка\)$/);
  const { pixels: _, ...unread } = image();
  expect(labelText(unread as ImageRecord, { type: 'oval', pts: at('0 0, 20 10') })).toBe('Площадь: 1,57 см²');
});

test('an automatic contour is measured by the pixels that it took', () => {
  const edge = at('5 5, 6 5, 6 6, 5 6');
  const pixels = new Int16Array(10_000);
  // Row 5, column 5: the one pixel that `edge` encloses. The drawn triangle would have an area of
  // 8.
  pixels[505] = 7;
  const drawn = at('4 4, 8 4, 8 8');
  expect(labelText(image({ pixels }), { type: 'pencil', pts: drawn, edge })).toBe(
    'Среднее: 7  SD: 0\nМин: 7  Макс: 7\nПлощадь: 1,0 мм²',
  );
});

test('a contour of many points takes the same pixels as one of few', () => {
  // 24 points are the most that `insideTest` tries edge by edge; the 48 below make it look up row
  // crossings.
  const star = Array.from({ length: 24 }, (_, i): ImagePoint => {
    const radius = i % 2 ? 15 : 45;
    return [50 + radius * Math.cos((i * Math.PI) / 12), 50 + radius * Math.sin((i * Math.PI) / 12)];
  });
  // Middles of the sides add points without changing the outline.
  const middles = star.flatMap((a, i) => {
    const b = star[(i + 1) % star.length]!;
    return [a, [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2] as ImagePoint];
  });
  // Each pixel holds its own index, so equal values mean the same pixels.
  const pixels = new Int16Array(10_000).map((_, i) => i);
  const taken = (pts: ImagePoint[]) => regionStats(image({ pixels }), { type: 'polygon', pts }, true)!.values;
  expect(taken(middles)).toEqual(taken(star));
});
