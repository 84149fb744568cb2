/*
 * Pins down when two similar Russian words must be kept apart and when they may be one word
 * misheard or inflected. Pairs go through `areOpposed` and `standsFor`, whole phrases through
 * `changedSense`.
 */
import { expect, test } from 'vitest';
import { changedSense } from '../drafting/changedSense.ts';
import { standsFor } from '../drafting/ordinaryWords.ts';
import { areOpposed } from './opposites.ts';

test.each([
  ['доброкачественное', 'злокачественное'],
  ['увеличилась', 'уменьшилась'],
  ['каудальной', 'краниальной'],
  ['гемангиома', 'гематома'],
  ['надостной', 'подостной'],
  ['артрит', 'артроз'],
  ['миома', 'липомы'],
  ['внутрипеченочный', 'внепеченочный'],
  ['гидронефроз', 'пионефроз'],
])('«%s» and «%s» never stand for each other', (a, b) => {
  // `standsFor` is asked in both directions, since either word may be the one heard.
  expect([areOpposed(a, b), standsFor(a, b), standsFor(b, a)]).toEqual([true, false, false]);
});

test.each([
  ['увеличенный', 'увеличен'],
  ['емангиома', 'гемангиома'],
  ['миома', 'миомой'],
  ['медеальный', 'медиальный'],
])('«%s» may be «%s»', (a, b) => expect(areOpposed(a, b)).toBe(false));

// The third column lists words of the written text, in lower case and in its order: swapped sides
// give two, while an added «размером» or «диска» gives none.
test.each([
  ['разрыв передней связки, задняя цела', 'Разрыв задней связки, передняя цела.', ['задней', 'передняя']],
  ['разрыв передней связки', 'Частичный разрыв передней связки.', ['частичный']],
  ['медеальный мениск', 'Медиальный мениск.', []],
  ['утолщена до 5 мм', 'Утолщена от 5 мм.', ['от']],
  ['киста 5 мм', 'Киста размером 5 мм.', []],
  ['протрузия 3 мм', 'Протрузия диска 3 мм.', []],
])('«%s» written as «%s»', (heard, written, changed) => expect(changedSense(heard, written)).toEqual(changed));
