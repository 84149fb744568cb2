/*
 * Checks where withCommas puts commas and where it leaves a text alone. Neither `surely` nor
 * `heard` is passed, so the stricter threshold for text alone applies.
 */
import { expect, test } from 'vitest';
import { withCommas } from './commas.ts';

test.each([
  'аорта уплотнена, в дуге кальцинаты',
  'поджелудочная железа, селезёнка и надпочечники без особенностей',
  'переломы 5, 6 и 7 рёбер слева',
  'матка не увеличена, миометрий однородный',
  'миома 4 см по передней стенке',
  'конус спинного мозга на уровне L1, не изменён',
  'мышца, поднимающая задний проход, не изменена',
])('«%s» gets its commas back', (written) => {
  // The commas go first, since a text typed with them would come back untouched.
  expect(withCommas(written.replaceAll(',', ''))).toBe(written);
});

test.each(['в плотной части диффузия ограничена', 'CA19k повышен', '18 сентября 2024 года этот очаг был 8 мм'])(
  '«%s» gets no comma',
  (written) => {
    expect(withCommas(written)).toBe(written);
  },
);

test('where the doctor drew breath a comma is likelier, and typed ones stay as they are', () => {
  expect(withCommas('диск снижен по высоте\nконтуры его неровные')).toBe('диск снижен по высоте, контуры его неровные');
  // One typed comma is enough to keep the whole text, even without one after «селезёнка».
  expect(withCommas('печень, селезёнка почки не увеличены')).toBe('печень, селезёнка почки не увеличены');
});
