import { expect, test } from 'vitest';
import { cNear, dKnown } from './nearWords.ts';
import { areOpposed, changedSense } from './opposites.ts';

test.each([
  ['доброкачественное', 'злокачественное'],
  ['увеличилась', 'уменьшилась'],
  ['каудальной', 'краниальной'],
  ['гемангиома', 'гематома'],
  ['надостной', 'подостной'],
  ['артрит', 'артроз'],
  ['миома', 'липомы'],
])('«%s» and «%s» never stand for each other', (a, b) => {
  expect([areOpposed(a, b), cNear(a, b), dKnown(a, new Set([b]))]).toEqual([true, false, false]);
});

test.each([
  ['увеличенный', 'увеличен'],
  ['емангиома', 'гемангиома'],
  ['миома', 'миомой'],
  ['медеальный', 'медиальный'],
])('«%s» may be «%s»', (a, b) => expect(areOpposed(a, b)).toBe(false));

test.each([
  ['разрыв передней связки, задняя цела', 'Разрыв задней связки, передняя цела.', ['задней', 'передняя']],
  ['разрыв передней связки', 'Частичный разрыв передней связки.', ['частичный']],
  ['медеальный мениск', 'Медиальный мениск.', []],
  ['протрузия 3 мм', 'Протрузия диска 3 мм.', []],
])('«%s» written as «%s»', (heard, written, changed) => expect(changedSense(heard, written)).toEqual(changed));
