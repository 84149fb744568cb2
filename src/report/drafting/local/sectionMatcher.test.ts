/*
 * Checks in which section of a report template a spoken phrase is placed. The helper builds a
 * matcher for one template and lets the tables speak in titles, while the matcher itself takes and
 * returns indexes. The first table gives a phrase alone, the second also the section spoken of
 * last, and the tests after them add a heading and a template made up on the spot.
 */
import { expect, test } from 'vitest';
import { TEMPLATES } from '../../../../test/drafting.ts';
import { learned } from './cues.ts';
import { sectionMatcher } from './sectionMatcher.ts';
import { vocabularyOf } from './vocabulary.ts';

const KNOWN = vocabularyOf(TEMPLATES, { regions: {} });
/**
 * An unknown template name throws here, but a mistyped previous or heading title becomes −1 and
 * silently counts as none.
 */
const matcherOf = (name: string) => {
  const { sections } = TEMPLATES.find((template) => template.name === name)!;
  const matcher = sectionMatcher(sections, learned, KNOWN);
  const at = (title?: string) => sections.findIndex(({ t }) => t === title);
  // A result of −1 reads as undefined, so expecting undefined means that the phrase was placed
  // nowhere.
  return (phrase: string, previous?: string, heading?: string) =>
    sections[matcher.sectionOf(phrase, at(previous), at(heading))]?.t;
};

test.each([
  ['органы грудной клетки', 'плеврального выпота нет', 'Плевральные полости'],
  ['органы грудной клетки', 'аденома левого надпочечника 15 мм', 'Верхние отделы живота'],
  ['органы грудной клетки', 'гемангиома th9', 'Кости и мягкие ткани'],
  ['коленный сустав', 'тело Гоффа отёчно', 'Надколенник и разгибательный аппарат'],
  ['коленный сустав', 'в суставе умеренный выпот', 'Полость сустава'],
  ['пояснично-крестцовый отдел', 'l5-s1 без особенностей', 'Сегмент L5-S1'],
  [
    'пояснично-крестцовый отдел',
    'замыкательные пластинки L5 и S1 неровные',
    'Тела позвонков и замыкательные пластинки',
  ],
  ['женский', 'маточные трубы не расширены', 'Яичники'],
  ['артерии шеи', 'брахиоцефальный ствол проходим', 'Подключичные артерии и брахиоцефальный ствол'],
  ['скрининг', 'миома матки', 'Малый таз'],
  ['органы грудной клетки', 'заказать расходники', undefined],
])('%s: «%s» belongs to «%s»', (template, phrase, title) => expect(matcherOf(template)(phrase)).toBe(title));

// A row of three expects the phrase to stay with the previous section; a fourth value names the
// one it moves to.
test.each([
  ['коленный сустав', 'перегородки в ней тонкие', 'Подколенная область и мягкие ткани'],
  ['коленный сустав', 'там же свободное тело 5 мм', 'Подколенная область и мягкие ткани'],
  ['коленный сустав', 'волокна её отёчны', 'Крестообразные связки'],
  ['коленный сустав', 'выпот в суставе', 'Подколенная область и мягкие ткани', 'Полость сустава'],
  ['пояснично-крестцовый отдел', 'секвестр смещён книзу на 6 мм', 'Сегмент L5-S1'],
  ['брюшная полость', 'почки не изменены, камней в них нет', 'Печень', 'Почки и мочеточники'],
  ['женский', 'её шейка не изменена', 'Матка', 'Шейка матки'],
  ['очаги сосудистого генеза', 'перифокального отёка нет', 'Субарахноидальные пространства'],
  ['очаги сосудистого генеза', 'fisher 3', 'Субарахноидальные пространства'],
  ['очаги сосудистого генеза', 'вероятно герпетический', 'Вещество головного мозга'],
])('%s: «%s» after «%s»', (template, phrase, previous, title = previous) =>
  expect(matcherOf(template)(phrase, previous)).toBe(title),
);

test('what names nothing goes on about the same, and a heading holds until something else is named', () => {
  const sectionOf = matcherOf('пояснично-крестцовый отдел');
  expect(sectionOf('контуры ровные')).toBeUndefined();
  expect(sectionOf('контуры ровные', 'Крестцовый отдел')).toBe('Крестцовый отдел');
  expect(sectionOf('диск выбухает на 2 мм', undefined, 'Сегмент L3-L4')).toBe('Сегмент L3-L4');
  // Unless fluid or gas is meant, a structure leaves its heading only if named with at least 2 and
  // twice the heading's own value: against 1.2 it needs 2.4.
  expect(sectionOf('жёлтые связки утолщены', undefined, 'Сегмент L3-L4')).toBe('Задние опорные структуры');
});

test('a template of the doctor’s own is read like the built-in ones', () => {
  const sections = [
    { t: 'Суставы кисти', x: 'Пястно-фаланговые суставы без выпота.' },
    { t: 'Прочее', x: 'Ногтевые фаланги не изменены. Подногтевое пространство свободно.' },
  ];
  const { sectionOf } = sectionMatcher(sections, learned, new Map());
  // Passing sectionOf straight to map would hand it the array position as the previous section.
  expect(
    ['в подногтевом пространстве узел 4 мм', 'синовит пястно-фалангового сустава'].map((one) => sectionOf(one)),
  ).toEqual([1, 0]);
});
