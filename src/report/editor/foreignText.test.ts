import { expect, test } from 'vitest';
import { withoutPerson } from './foreignText.ts';

const REPORT = [
  'Пациент: Тарасов Глеб Юрьевич, 1958 г.р.',
  'В печени киста 12 мм.',
  '',
  'У Тарасова Г. Ю. киста Бейкера.',
  'Заключение',
  'Киста печени.',
].join('\n');

test("another patient's report comes without the name and the conclusion; the patient's own keeps the latter", () => {
  const description = 'В печени киста 12 мм.\n\nКиста Бейкера.';
  expect(withoutPerson(REPORT, 'Белова^Ирина 12')).toMatchObject({ text: description, concluded: true });
  expect(withoutPerson(REPORT, 'Тарасов^Глеб 77').text).toBe(`${description}\nЗаключение\nКиста печени.`);
  const plain = 'Киста Бейкера.\nЗаключение: болезнь Бехтерева.';
  expect(withoutPerson(plain, 'Белова^Ирина 12')).toEqual({ text: plain, removed: [], concluded: false });
});
