// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { asksForChange, openOrdersIn, orderLeftOpen } from './openOrders.ts';
import { newReport } from './openReport.ts';

test.each([
  ['по субдуральной гематоме толщину исправь там 13', true],
  ['про смещение убери', true],
  ['нет вру 14', true],
  ['подожди не 4 а 6', true],
  ['да справа всё-таки 75 перепиши', true],
  ['ой что я говорю кнаружи конечно', true],
  ['вернее в средней трети', true],
  ['подставьте сохранённую фразу о методике исследования', true],
  ['ой чай остыл', false],
  ['света запиши её к урологу', false],
  ['извините через 5 минут подойду', false],
  ['сейчас я справа перемерю секундочку', false],
  ['марина позвони в отделение пусть забирают', false],
  ['замени батарейку в мышке', false],
])('an order that was not carried out is told from talk: %s', (said, isOrder) => {
  expect(asksForChange(said, 'таранная кость подвывихнута кнутри')).toBe(isOrder);
});

const TOLD = ['справа гематома толщиной 11 мм, плотность 65', 'перегородка искривлена влево'];

test.each([
  // Drafted as it was said, with another number elsewhere.
  ['у гематомы толщину исправь там 13', ['Справа гематома толщиной 11 мм. Плотность 65.', 'Киста 13 мм.'], true],
  ['у гематомы толщину исправь там 13', ['Справа гематома толщиной 13 мм. Плотность 65.'], false],
  ['перегородке смени сторону', ['Справа гематома.', 'Перегородка искривлена влево.'], true],
  ['перегородке смени сторону', ['Слева гематома.', 'Перегородка искривлена вправо.'], false],
  ['про гематому убери', ['Перегородка искривлена влево.'], false],
])('%s: open until its sentence says something else', (said, texts, isOpen) => {
  const sections = texts.map((text) => ({ t: 'Голова', said: text, tpl: '', off: false }));
  const report = { ...newReport(), sections, openOrders: [orderLeftOpen(said, TOLD.join('\n'))!] };
  expect(openOrdersIn(report).length > 0).toBe(isOpen);
});

test('what the report says already is not asked for again', () => {
  expect(orderLeftOpen('замени 11 на 13', 'справа гематома толщиной 13 мм')).toBeUndefined();
  expect(orderLeftOpen('замени 11 на 13', 'справа гематома толщиной 11 мм')).toBeDefined();
});
