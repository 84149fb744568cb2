/*
 * Checks that gravityOf ranks graver findings above milder ones, by name and by what is
 * recommended for them.
 */
import { expect, test } from 'vitest';
import { gravityOf } from './gravity.ts';

test('the graver findings are told first', () => {
  const told = [
    'Метастаз в шестом сегменте печени 20 мм.',
    'Перелом тела L1.',
    'Грыжа диска L5-S1.',
    'Камень жёлчного пузыря.',
    'Кисты почек.',
    'Образование печени в S4, вероятнее всего гемангиома.',
  ];
  expect(told.toSorted((one, other) => gravityOf(other) - gravityOf(one))).toEqual(told);
  expect(gravityOf('Острый инфаркт.')).toBeGreaterThan(gravityOf('Киста шишковидной железы.'));
  // «Онко» in the advice matches URGENT and adds 2.5, while plain «гинеколога» adds nothing.
  const tumour = gravityOf('Опухоль шейки матки.', 'Консультация онкогинеколога.');
  expect(tumour).toBeGreaterThan(gravityOf('Полиповидное образование эндометрия.', 'Консультация гинеколога.'));
});
