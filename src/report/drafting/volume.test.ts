/*
 * Checks that a spoken order for a volume gives way to 0.52 of the product of the last three sizes
 * before it, or vanishes where there are none.
 */
import { expect, test } from 'vitest';
import { withVolumes } from './volume.ts';

// First row: 0.52 × 30 × 20 × 10 = 3120 mm³, written as 3,1 см³.
test.each([
  ['узел 30 на 20 на 10 мм посчитай объём', 'узел 30 на 20 на 10 мм объём 3,1 см³'],
  ['матка 8 на 5 на 6 см\nпосчитай объём', 'матка 8 на 5 на 6 см\nобъём 125 см³'],
  ['высотой 34 мм шириной 27 переднезадний размер 25\nпосчитай объём', /объём 12 см³$/],
  ['в шестом сегменте киста 20 на 15 мм\nпосчитай объём', 'в шестом сегменте киста 20 на 15 мм\n'],
])('%s', (said, text) =>
  expect(withVolumes(said)).toEqual(typeof text === 'string' ? text : expect.stringMatching(text)),
);
