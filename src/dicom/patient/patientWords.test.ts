/*
 * Checks that a patient's name, numbers and birth date vanish from free text while medical words
 * that look like them stay. Each row of the table gives a name and then texts that serve as both
 * input and expected output: without their braces they go through the finder, and with each braced
 * stretch turned into ANON they are what must come back. A text without braces must therefore come
 * back unchanged.
 */
import { expect, test } from 'vitest';
import { ANON, birthDates, patientFinder, withoutPatient } from './patientWords.ts';

/** What stands in braces names the patient; everything else must stay as it is. */
test.each([
  [
    'Сидорова^Ева^Петровна',
    'МРТ сустава слева',
    'Контроль {Евы}',
    '{Сидорова Ева}, выпот слева',
    '{Е.П. Сидорова} ОБП',
  ],
  ['Попов^Лев^Ильич', 'МРТ лев. коленного сустава', 'ЛЕВ ПЛЕЧО', 'В левом лёгком', 'Снимок {Льва Попова}, левая доля'],
  ['ПОПОВ ЛЕВ', '{ПОПОВ ЛЕВ} ЛЕВ ПЛЕЧО', '{Попов}, лев. почка', '{popov_lev}_knee', '{ПоповЛев}_колено'],
  ['Ахметова^Роза^Маратовна', 'Склероз, тромбоз', '{Ахметовой Р.М.} артроз', '{AKHMETOVA R.} NEUROSIS'],
  ['Иванова^Мария^Ивановна', 'Малярия в анамнезе', 'ОМТ {Марии Ивановой}', '{Ivanova_Maria}_head'],
  ['Белая^Ольга^Сергеевна', 'Грыжа белой линии', 'Белая линия живота', '{Белая О.С.} белая линия', 'Пациентка {Белая}'],
  ['БЕЛАЯ^ОЛЬГА', '{BELAYA OLGA} ABDOMEN', 'Контроль {Белой}, грыжа', '{Белая}, 45 лет', 'ОЧАГИ В БЕЛОМ ВЕЩЕСТВЕ'],
  ['Ким^Виктор', 'Аномалия Киммерле', '{Ким В.А.} болезнь Кимуры', '{KIM VIKTOR} C-SPINE', '{Ким} контроль'],
  ['PETROVA^IRINA', '{Петрова И. И.} МРТ', '{Петровой} Т2', 'Ирригоскопия', '{Ирина Петрова}: отёк'],
  ['Водкина-Шишкина^Анна', '{Шишкиной} контроль', '{Анна Водкина-Шишкина} киста', 'Шишковидная железа'],
  ['Long^Max', 'Cardiac long axis, max intensity', '{Long, Max} long axis', '4CH LONG AXIS MAX IP'],
  ['Крон^Вера', 'Болезнь Крона', '{Крон В.} болезнь Крона', '{Крон} энтерография'],
  ['Ли^Нина', 'Есть ли отёк? Линия', '{Ли Н.} КТ'],
  ['Müller^Jörg', '{Mueller J.} Knie', '{Müller} Knie', 'Mühle'],
  ['YURYEV^YULIYA', '{Юрьева Ю.} стопа', '{Юлии} повторить'],
  ['Phantom^Knee', 'Knee axial'],
])('%s', (name, ...texts) => {
  // One finder serves the whole row, so anything it remembered from one text would show in the
  // next.
  const find = patientFinder([name], []);
  // «{Попов}, лев. почка» goes in as «Попов, лев. почка» and must come out with ANON before the
  // comma and «лев.» kept. The lazy match ends at the nearest closing brace, so two names in one
  // text would stay two.
  expect(texts.map((text) => withoutPatient(text.replace(/[{}]/g, ''), find))).toEqual(
    texts.map((text) => text.replace(/\{.*?\}/g, ANON)),
  );
});

test('numbers go whole, and no part of a longer one', () => {
  // The date is given as year, month and day, but the text has it as 12.04.1961.
  const find = patientFinder([], ['P-77889', '123', ...birthDates('19610412')]);
  // Case doesn't matter for P-77889, while 123 stays even though it was given.
  expect(withoutPatient('ID p-77889, P-778890, 123, born 12.04.1961', find)).toBe('ID ANON, P-778890, 123, born ANON');
});
