/*
 * Checks how a heard or typed phrase finds its section or autotext, is cleaned with the doctor's
 * dictionary, and joins the text before it. The expected section numbers are places in the shared
 * SECTIONS, so a new title belongs at its end. The other tables bring their own input and don't
 * depend on it.
 */
import { expect, test } from 'vitest';
import {
  addressedPhrase,
  appendPhrase,
  autoNamed,
  cleanPhrase,
  continueText,
  fitAfter,
  sectionNamed,
} from './phrases.ts';

const SECTIONS = [
  { t: 'Печень (правая доля)' },
  { t: 'Ликворосодержащие пространства мозга' },
  { t: 'Селезёнка', aliases: ['Лиен'] },
  { t: 'Сегмент L4-L5' },
  { t: 'Сегмент C4-C5' },
  { t: 'раз два три четыре пять шесть семь восемь' },
  { t: 'Придатки' },
  { t: 'Придаточные' },
];

// Only a name of several words may match the beginning of a title: «ликворные пространства» finds
// section 1, «ликворные» nothing. The title of eight words is refused even when said exactly,
// since a name may have seven at most.
test.each([
  ['Раздел печени.', 0],
  ['ликворные пространства', 1],
  ['ликворные', -1],
  ['силизенка', 2],
  ['лиен', 2],
  ['сегмент C4-C5', 4],
  ['Раздел сегмент эль четыре эль пять.', 3],
  ['сегмент L3-L4', -1],
  ['раз два три четыре пять шесть семь восемь', -1],
  ['придаточные', 7],
  ['…', -1],
])('"%s" names section %i', (spoken, index) => expect(sectionNamed(SECTIONS, spoken)).toBe(index));

test('a phrase may begin with its section', () => {
  expect(addressedPhrase(SECTIONS, 'Селезёнка: не увеличена, 10 см')).toEqual({
    index: 2,
    rest: 'не увеличена, 10 см',
  });
  expect(addressedPhrase(SECTIONS, 'Киста, 5 мм')).toBe(null);
});

// In the third row the heard part has to be escaped, or the dots of «т.е.» would match «тоет» as
// well. The $& goes in literally, what follows a second «=» is ignored, and the next dictionary
// line turns that $& into «то есть».
test.each([
  ['Ликварные и неликварные', 'ликварные = ликворные', 'ликворные и неликварные'],
  ['шум шумит', 'шум =\nшумит', 'шумит'],
  ['т.е. тоет', 'т.е. = $& = x\n$& = то есть', 'то есть тоет'],
  ['«киста', '', 'киста'],
  ['печень не увеличена, точка.', '', 'печень не увеличена.'],
  ['киста точка почки запятая селезёнка точка с запятой', '', 'киста. Почки, селезёнка;'],
  ['отёк у точки прикрепления, точка прикрепления цела', '', 'отёк у точки прикрепления, точка прикрепления цела'],
  ['точка', '', 'точка'],
])('"%s" with the dictionary %j', (phrase, dictionary, clean) => expect(cleanPhrase(phrase, dictionary)).toBe(clean));

// A capital is lowered only where a small Cyrillic letter follows it, so «МРТ» keeps its own.
test.each([
  ['', 'киста', 'Киста'],
  ['Норма. ', 'киста', 'Киста'],
  ['Норма.', 'киста', ' Киста'],
  ['а\n', 'киста', 'Киста'],
  ['видна', 'Киста', ' киста'],
  ['при', 'МРТ', ' МРТ'],
  ['видна (', 'Киста', 'киста'],
  ['видна', ', но', ', но'],
])('after %j, "%s" is inserted as "%s"', (before, text, inserted) => expect(fitAfter(before, text)).toBe(inserted));

test('an autotext is called by the stems of its whole phrase', () => {
  const list = [{ p: 'Норма шейный', x: 'a' }];
  const found = ['вставь норма шейного', 'норма шейный', 'норма', 'вставь'].map((said) => autoNamed(list, said)?.x);
  expect(found).toEqual(['a', 'a', undefined, undefined]);
});

test('in free dictation each phrase has a line', () => {
  expect(['киста', '5 мм', 'Заключение: киста'].reduce(appendPhrase, '')).toBe('киста\n5 мм\nЗаключение: киста');
});

// Only the last sentence before the phrase decides: in the third row that is «Узел 5 мм», not
// «Киста».
test.each([
  ['Киста 5 мм', 'почки не увеличены', '. Почки не увеличены'],
  ['Киста', '5 мм', ' 5 мм'],
  ['Киста. Узел 5 мм', 'В левой доле киста 7 мм', '. В левой доле киста 7 мм'],
  ['Печень не увеличена', 'Без очагов', ', без очагов'],
  ['Не увеличена.', 'без очагов', ' Без очагов'],
])('a phrase after %j: "%s" is written "%s"', (before, phrase, written) =>
  expect(continueText(before, phrase)).toBe(written),
);
