/*
 * Pins both sides of `withoutPatient`: phrases about the person are cut and reported, while
 * findings that merely resemble them come back untouched.
 */
import { expect, test } from 'vitest';
import { withoutPatient } from './patientNamed.ts';

// «женщина 54 года» holds no name: it goes because the whole phrase consists of person words and
// numbers.
test.each([
  ['пациент Иванов Пётр', ''],
  ['пациентка Кузнецова Ольга Сергеевна 54 года\nпечень не увеличена', 'печень не увеличена'],
  ['Пациент Иванов И.И., 54 года. Печень не увеличена.', 'Печень не увеличена.'],
  ['больной гусев пётр ильич мрт колена', 'мрт колена'],
  ['пациент мартынюк алексей семёнович пятьдесят два года', ''],
  ['женщина 54 года', ''],
  ['Ахмедов Рустам Ильдарович', ''],
  ['пациент Смит', ''],
])('«%s» leaves «%s»', (said, text) => {
  const left = withoutPatient(said, 'SMITH JOHN');
  expect(left.text).toBe(text);
  // Text may be empty, but the cut pieces must still be reported so they can be shown.
  expect(left.removed).not.toEqual([]);
});

test('an ordinary word that is the surname goes with what presents it, and the finding stays', () => {
  expect(withoutPatient('больная сорока миома 3 см', 'SOROKA^ANNA').text).toBe('миома 3 см');
});

// With nothing removed, the input itself is returned, not the rejoined and trimmed phrases.
test.each([
  'пациент предъявляет жалобы на боли',
  'у пациента киста Бейкера 30 мм',
  'Болезнь Осгуда Шлаттера',
  'фабелла 9 мм',
  'правая почка больной стороны',
])('«%s» stays', (said) => expect(withoutPatient(said, '')).toEqual({ text: said, removed: [] }));
