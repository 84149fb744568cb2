/*
 * Prints, without asserting anything, how single words are classed as findings or as things said
 * to be absent, and what the correction step makes of whole dictations; the test fails only if a
 * call throws.
 */
import { test } from 'vitest';
import { withCorrectionsApplied } from './appliedCorrections.ts';
import { isFinding, isSaidAbsent } from './learned.ts';

test('x', () => {
  for (const w of ['данных', 'пневмонию', 'пневмонии', 'признаков', 'конкрементов', 'жидкости', 'выпота', 'грыж'])
    console.log(w, isFinding(w), isSaidAbsent(w));
  // Each result is printed as JSON, so line breaks within a text show as escapes.
  for (const t of [
    'в верхней доле правого легкого единичный кальцинат 4 мм\nпросветы трахеи и бронхов не сужены\nзаключение данных за пневмонию нет единичный кальцинат правого легкого',
    'признаков острой пневмонии нет единичный кальцинат',
    'данных за рак нет киста печени',
    'киста печени\nданных за рак нет киста печени 12 мм',
    'в правой почке киста\nпочки не увеличены\nконкрементов не видно нет в правой почке киста 12 мм',
  ])
    console.log(JSON.stringify(withCorrectionsApplied(t)));
});
