/*
 * Runs `applyCalculation` on a spleen section and reads back the text left there. The cases vary
 * the dictation, the draft, the doctor's own text and a second transcript, to pin when an index is
 * written, where it goes and when dictated sizes are restored. An undefined result means that
 * `secs` got no entry.
 */
import { expect, test } from 'vitest';
import { titled } from '../../../../test/drafting.ts';
import { applyCalculation } from './spleenIndex.ts';

const ORDER = 'Посчитай индекс селезёнки.';
const WITH_INDEX = 'Селезёнка 12 × 5 × 4 см. Селезёночный индекс 240 см³.';

function spleenText(said: string, { drafted = '', own = '', alt = '' } = {}): string | undefined {
  const sections = [{ t: 'Селезёнка', x: own, own: own !== '' }, ...titled('Описание')];
  return applyCalculation({ secs: drafted ? { 0: drafted } : {}, unclear: [] }, sections, said, { alt }).secs[0];
}

// Sizes are multiplied in centimetres and rounded: 16,8 × 6,4 × 12,1 is 1300,992, so 1301. Below
// 0,5 three significant digits are kept, so 0,5 × 0,8 × 1 gives 0,4 and not 0.
test.each([
  ['Селезёнка двенадцать на пять на четыре сантиметра', '240'],
  ['Размеры селезёнки: 120 мм × 50 мм × 4 см', '240'],
  ['Селезёнка не увеличена. Длина 11,5, ширина 4,8 и толщина 4,2 см', '232'],
  ['Селезёнка 0,5 × 0,8 × 1 см', '0,4'],
  ['Селезёнка 120 мм × 5 × 4 см', null],
  ['Селезёнка 12 × 5 × 4', null],
  ['Селезёнка 12 на 5 на 4 см, контуры ровные', '240'],
  ['Селезёнка умеренно увеличена, размерами 168 на 64 на 121 мм структура однородная', '1301'],
  ['Селезёнка 99 на 38 на 84', '316'],
  ['Селезёнка 12 на 5 на 4 см, ранее до 11 см', null],
  ['Селезёнка 12 на 5 на 4 см, 13 см', null],
  ['Селезёнка 12 на 5 на 4 см. Селезёнка 13 см', null],
  ['Селезёнка 12 на 5 на 4 см. Киста или гемангиома', null],
  ['Селезёнка с кистой. 12 на 5 на 4 мм', null],
])('the index of «%s» is %s', (said, index) => {
  expect(/индекс (\S+) см³\.$/.exec(spleenText(`${said}. ${ORDER}`) ?? '')?.[1] ?? null).toBe(index);
});

// Units are compared too: 120 × 50 × 40 мм equals 12 × 5 × 4 см, yet gives way to the dictated
// wording. A transcript that disagrees blocks only the index.
test('altered sizes are put back, also where no index is written', () => {
  const said = 'Селезёнка 12 на 5 на 4 см.';
  const drafted = 'Селезёнка 120 × 50 × 40 мм. Контуры ровные.';
  const restored = 'Селезёнка 12 на 5 на 4 см. Контуры ровные.';
  expect(spleenText(said, { drafted })).toBe(restored);
  expect(spleenText(`${said} ${ORDER}`, { drafted, alt: 'Селезёнка 12 на 6 на 4 см.' })).toBe(restored);
  expect(spleenText(`${said} ${ORDER}`, { drafted, alt: said })).toBe(
    'Селезёнка 12 на 5 на 4 см. Селезёночный индекс 240 см³. Контуры ровные.',
  );
});

test('what the draft says behind the sizes in the same sentence stays', () => {
  const drafted = 'Селезёнка 12 на 5 на 4 см, в воротах долька 8 мм.';
  expect(spleenText(`Селезёнка 12 на 5 на 4 см\nв воротах долька 8 мм\n${ORDER}`, { drafted })).toBe(
    `${drafted} Селезёночный индекс 240 см³.`,
  );
});

// An index already in the text is renewed without an order: 12 × 6 × 4 is 288. A zero size changes
// nothing.
test.each([
  ['измени второй размер селезёнки на 6 см', WITH_INDEX, 'Селезёнка 12 × 6 × 4 см. Селезёночный индекс 288 см³.'],
  ['Замените первый размер селезенки на 110 мм.', 'Селезёнка 12 × 5 × 4 см.', 'Селезёнка 110 мм × 5 см × 4 см.'],
  ['измени второй размер селезёнки на 0 см', WITH_INDEX, undefined],
  [ORDER, 'Селезёнка 12 × 5 × 4 см.', WITH_INDEX],
])('«%s» on the doctor’s own text', (said, own, text) => expect(spleenText(said, { own })).toBe(text));
