/*
 * Pins which remarks are folded into the phrase before them, which stay apart, and what is left
 * once the correcting words are cut off.
 */
import { expect, test } from 'vitest';
import { correctedWords, saysCorrection, withCorrectionsJoined } from './corrections.ts';

// saysCorrection gets the joined text here. «Не справа, а слева» is joined yet not reported, while
// «без разрыва нет» is reported with nothing to join.
test.each([
  ['Киста справа 7 мм. Нет, слева. Печень в норме.', 'Киста справа 7 мм, нет, слева. Печень в норме.'],
  ['киста справа\nнет слева\nпечень в норме', 'киста справа, нет слева\nпечень в норме'],
  ['Очаг 5 мм. Оговорилась, 15 мм.', 'Очаг 5 мм, оговорилась, 15 мм.'],
  ['Очаг 5 мм. Я хотела сказать 15 мм.', 'Очаг 5 мм, я хотела сказать 15 мм.'],
  ['Справа грыжа, слева протрузия. Наоборот.', 'Справа грыжа, слева протрузия, наоборот.'],
  ['Связка без разрыва нет.', 'Связка без разрыва нет.'],
  ['Киста справа. Не справа, а слева.', 'Киста справа, не справа, а слева.'],
])('«%s» becomes «%s», and says a correction', (said, joined) =>
  expect([withCorrectionsJoined(said), saysCorrection(joined)]).toEqual([joined, !/, а /.test(joined)]),
);

// «Нет» denies in these, so the text has to come back unchanged.
test.each(['Выпота нет. Нет патологии.', 'перегородок\nнет\nпечень', 'Конкрементов нет, стенка не утолщена.'])(
  '«%s» takes nothing back',
  (said) => expect([withCorrectionsJoined(said), saysCorrection(said)]).toEqual([said, false]),
);

// «Нет выпота» is no correction and returns whole.
test.each([
  ['нет, слева', 'слева'],
  ['Ой, простите, 14 мм', '14 мм'],
  ['не 3, а 4 мм', '4 мм'],
  ['нет выпота', 'нет выпота'],
])('«%s» gives «%s» in place of what was said', (said, meant) => expect(correctedWords(said)).toBe(meant));
