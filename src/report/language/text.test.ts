/*
 * Checks how spoken Russian turns into written report text: numbers into digits, levels and sizes
 * into one short form, sentence beginnings into capitals. The remaining tests settle when a
 * misheard or inflected word still stands for a known one, and when a level is a single segment.
 * Rows share no setup.
 */
import { expect, test } from 'vitest';
import { standsFor } from '../drafting/ordinaryWords.ts';
import { factText } from './factText.ts';
import { withCapitals } from './finishSentence.ts';
import { oneLevel } from './levels.ts';
import { cWords } from './nearWords.ts';
import { dNum, dOrd } from './numbers.ts';

// In the last two rows a single digit after «и» becomes the tenths, 42.3, whereas «двенадцать»
// leaves two numbers.
test.each([
  ['до пятнадцати миллиметров', 'до 15 миллиметров'],
  ['полутора сантиметров', '1.5 сантиметров'],
  ['двадцати семи', '27'],
  ['сорок два и три см', '42.3 см'],
  ['три и двенадцать мм', '3 и 12 мм'],
])('dNum: %s', (said, written) => expect(dNum(said)).toBe(written));

// Three ordinals are said and two numbers come back, in the order of first mention: the second
// «третьего» adds nothing.
test('dOrd', () => expect(dOrd('в третьем и второй третьего позвонка')).toEqual([3, 2]));

// The same digits change their role with what surrounds them: «эль три четыре пять миллиметров» is
// a level and 5 мм, while «три пять миллиметра» behind a full level is 3.5 мм. Mixed units join in
// the larger one: 1 см 2 мм is 1 + 0.2 = 1.2 см.
test.each([
  ['эль четыре эль пять', 'l4-l5'],
  ['L4L5, L4 5, L4–5, l45', 'l4-l5, l4-l5, l4-l5, l4-l5'],
  ['на уровне сегмента Th12 – L1', 't12-l1'],
  ['c35 и s12', 'c35 и s12'],
  ['12 на 8 миллиметров\nодин и пять сантиметра, 2,5 cm', '12 × 8 мм; 1.5 см, 2.5 см'],
  // A size that equals the next vertebra's number stays a size.
  ['протрузия L4-L5 6 мм', 'протрузия l4-l5 6 мм'],
  ['эль три четыре пять миллиметров', 'l3-l4 5 мм'],
  ['гемангиома L4 5 мм, L2 3,5 мм', 'гемангиома l4 5 мм, l2 3.5 мм'],
  ['эль пять эс один три пять миллиметра, сегмент 7 5 мм', 'l5-s1 3.5 мм, сегмент 7 5 мм'],
  ['два дефекта семь и пять миллиметров', '2 дефекта 7 и 5 мм'],
  ['ноль восемь сантиметра, 1 см 2 мм, полсантиметра', '0.8 см, 1.2 см, 0.5 см'],
])('factText: %s', (said, written) => expect(factText(said)).toBe(written));

test('oneLevel tells a segment from a stretch', () => {
  // The accepted levels must come first, since the expectation is the list's first five. L4-S1
  // passes and L3-S1 does not; a lone L5 is no segment.
  const levels = ['L5-S1', 'L4-S1', 'Th12-L1', 'C7-Th1', 'C5-6', 'L1-S1', 'L3-S1', 'C7-L1', 'L5'];
  expect(levels.filter(oneLevel)).toEqual(levels.slice(0, 5));
});

// An ending or one misheard letter is forgiven, but not a prefix that turns the meaning round,
// such as «не», «гипер» for «гипо» or «интра» for «экстра».
test.each([
  ['абсцесс', 'обсцесс', true],
  ['неоднородный', 'неоднородная', true],
  ['гипертрофия', 'гипотрофия', false],
  ['неоднородный', 'однородный', false],
  ['интрамедуллярный', 'экстрамедуллярный', false],
])('%s written as %s', (a, b, near) => expect(standsFor(b, a)).toBe(near));

test('words are compared in one alphabet, and a misheard letter is forgiven', () => {
  // Levels, numbers and the lone «с» leave no word behind, and Latin names come out in Cyrillic
  // without their hyphen.
  expect(cWords('PI-RADS 4, грыжа L4-L5, эль четыре, с Fazekas')).toEqual(['пирадс', 'грыжа', 'фазекас']);
  const vocabulary = new Set(['дегидротация', 'кисты', 'гиперинтенсивный']);
  const words = ['дегидратация', 'киста', 'гипоинтенсивный', 'метастаз'];
  expect(words.filter((word) => [...vocabulary].some((known) => standsFor(known, word)))).toEqual([
    'дегидратация',
    'киста',
  ]);
});

// The stop in «прав.» or «т. е.» ends no sentence, so the next word keeps its small letter; the
// one behind «мм» does end it.
test.each([
  ['увеличена. в S6 киста 12 мм. контуры ровные', 'Увеличена. В S6 киста 12 мм. Контуры ровные'],
  ['выпота нет. прав. доля до 5,5 см, т. е. норма', 'Выпота нет. Прав. доля до 5,5 см, т. е. норма'],
])('withCapitals: %s', (typed, written) => expect(withCapitals(typed)).toBe(written));
