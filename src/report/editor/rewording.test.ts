import { expect, test } from 'vitest';
import { exchanging, without } from './rewording.ts';

const SAID = ['киста C5 12 мм', 'диффузия ограничена PI-RADS 4', 'между петлями жидкость', 'узел 54 на 18 на 37 мм'];

test.each([
  ['PI-RADS 4', SAID.with(1, 'диффузия ограничена')],
  ['про жидкость', SAID.with(2, '')],
  ['узел', SAID.slice(0, 3)],
  ['желчный пузырь', undefined],
])('"%s" is taken back', (words, left) => expect(without(words)(SAID)).toEqual(left));

test.each([
  ['поменяй 12 на 13', SAID.with(0, 'киста C5 13 мм')],
  ['исправь не 4 а 5', SAID.with(1, 'диффузия ограничена PI-RADS 5')],
  ['замени кисту на 15 мм', SAID.with(0, 'киста C5 15 мм')],
  ['измени второй размер узла на 21 мм', SAID.with(3, 'узел 54 на 21 на 37 мм')],
  ['отмени 12 поставь 13', SAID.with(0, 'киста C5 13 мм')],
  ['замени 5 на 6', undefined],
])('"%s" changes what was said', (order, changed) => expect(exchanging(order)(SAID)).toEqual(changed));
