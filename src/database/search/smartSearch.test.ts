/*
 * Pins what `search` and `level` find for names, numbers and dates typed in many ways, and in
 * which order, then the pieces beneath them: one sound for several spellings, the count of errors
 * and the names to ask a PACS for. The tables of words are shared by these tests, so words of
 * earlier studies stay in them.
 */
import { expect, test } from 'vitest';
import { skeleton } from '../../base/spelling.ts';
import { distance } from './distance.ts';
import type { SearchedStudy } from './fields.ts';
import { pacsNames } from './pacsNames.ts';
import { level, search } from './smartSearch.ts';

const study = (patientName: string, more: SearchedStudy = {}): SearchedStudy => ({
  patientName,
  patientId: 'A-12345',
  birth: '19650312',
  date: '20240120',
  mods: 'MR, CT',
  series: { a: { desc: 'T2 коленный сустав' } },
  ...more,
});
const ivanov = study('Иванов Пётр Ильич', { summary: { note: 'контроль' } });

// Level 1 is as typed, 2 in another layout or alphabet, 3 with an error. Words fit from their
// beginning, so «тав» misses «сустав», while digits fit anywhere, as 123 in A-12345. A single
// letter is only an initial of a name, hence «с» finds nothing. The keys of «vhn» write «мрт».
test.each([
  ['', 1],
  ['иванов', 1],
  ['ПЕТР^Иван', 1],
  ['сустав иван', 1],
  ['тав', 0],
  ['контр', 1],
  ['п', 1],
  ['с', 0],
  ['123', 1],
  ['124', 0],
  ['иванов 1965', 1],
  ['мрт', 1],
  ['узи', 0],
  ['vhn', 2],
  ['bdfyjd', 2],
  ['IVANOV', 2],
  ['bdfyjd gtnh', 2],
  ['ивнов', 3],
  ['иванво', 3],
  ['петров', 0],
])('«%s» is found in Иванов at level %i', (text, found) => {
  expect(level(text, ivanov)).toBe(found);
});

test.each([
  ...['12.03.1965', '12031965', '1965-03-12', '19650312', '12.03.65', '12/3/1965', '12.03', '03.1965', '12.0'],
  ...['12,03,1965', '12,03', '12 03 65', '12 марта 1965 г.р.'],
])('a birth date typed as %s', (text) => {
  expect(level(text, ivanov)).toBe(1);
  expect(level(text, study('x', { birth: '19660413', date: '' }))).toBe(0);
});
test('a thickness with a comma is no date', () => {
  expect(level('легкие 1,5', study('x', { desc: 'Легкие 1,5 мм' }))).toBe(1);
});
test('the 20th of a month is no year', () => {
  // Read from the year on, this would be 2003, month 19, day 65; only 20 March 1965 makes sense.
  expect(level('20031965', study('x', { birth: '19650320' }))).toBe(1);
});

test.each([
  ['letters that share their keys with signs', ',jhbcjd', 'Борисов'],
  ['a capital one of them', '<jhbcjd', 'Борисов'],
  ['in the middle of the name', 'kj;rby', 'Ложкин'],
])('the wrong layout with %s', (_, text, name) => {
  // The comma's key writes «б» and the semicolon's «ж», so the line must be swapped before it is
  // split at signs. That reading joins in at the second way, hence 'layout'.
  expect(search(text, [study(name), study('Сидоров')])).toMatchObject({ how: 'layout', list: [{ patientName: name }] });
});

test('surer finds hide the others, and the answer says how they were found', () => {
  const names = (text: string, ...list: string[]) => {
    const { how, list: found } = search(
      text,
      list.map((name) => study(name)),
    );
    return [how, ...found.map(({ patientName }) => patientName)];
  };
  expect(names('Силова', 'Шилова', 'Силова')).toEqual(['exact', 'Силова']);
  expect(names('Силова', 'Шилова', 'Силина')).toEqual(['layout', 'Шилова']);
  expect(names('Сергеев', 'Иванов', 'Сергиев')).toEqual(['similar', 'Сергиев']);
  expect(names('серге', 'Сергиев')).toEqual(['similar', 'Сергиев']);
  expect(names('Сергеев', 'Иванов')).toEqual(['none']);
  expect(names('Сергеев', 'Орлов Олег Сергеевич')).toEqual(['exact', 'Орлов Олег Сергеевич']);
  // «Сергеевич» fits as typed, but only as the beginning of a name that is no surname, so the
  // search goes on. In the next way SERGEEV gets 117 points (100 + 10 + 4 + 2 + 1) and the
  // patronymic 107.
  expect(names('Сергеев', 'Орлов Олег Сергеевич', 'SERGEEV^IVAN')).toEqual([
    'layout',
    'SERGEEV^IVAN',
    'Орлов Олег Сергеевич',
  ]);
  expect(level('ивнов', ivanov, false)).toBe(0);
});

test('whoever has the name in another alphabet, or with initials, comes along, after those who have it as typed', () => {
  const names = ['SOLOVEV^IVAN', 'Соловьев^Иван', 'Соловьева^Анна', 'MUELLER^HANS', 'Мюллер^Ханна', 'JAPARIDZE^NINO'];
  names.push('Қасымова^Гүлнар', 'Касымова^Гульнар', 'Соловьев И.П.', 'Соловьев П.А.');
  const studies = names.map((name) => study(name));
  const found = (text: string) => search(text, studies).list.map(({ patientName }) => patientName);
  // «Иван» needs a name of its own, which leaves out «Соловьева^Анна» and «Соловьев П.А.». A whole
  // name gives 12 points as typed, 10 in another alphabet and 1 as a stored initial.
  expect(found('Соловьев Иван')).toEqual(['Соловьев^Иван', 'SOLOVEV^IVAN', 'Соловьев И.П.']);
  expect(found('Мюллер Х')).toEqual(['Мюллер^Ханна', 'MUELLER^HANS']);
  expect(found('Джапаридзе Н.')).toEqual(['JAPARIDZE^NINO']);
  expect(found('Касымова')).toEqual(['Касымова^Гульнар', 'Қасымова^Гүлнар']);
  expect(found('Қасымова')).toEqual(['Қасымова^Гүлнар', 'Касымова^Гульнар']);
});

test('a surname comes before other names, and a name before other texts; equals keep their order', () => {
  const sergeevs = ['Сергеевич Олег', 'Орлов^Олег^Сергеевич', 'Сергеева^Анна', 'Сергеев^Пётр', 'Сергеев^Олег'];
  const studies = [study('Титов', { desc: 'врач Сергеев' }), ...sergeevs.map((name) => study(name))];
  // «Сергеев» gets 120 points (100 + 12, 4 + 3 as a surname, 1 for the order), beginnings of
  // surnames 112, the patronymic 107 and the description 103.
  expect(search('Сергеев', studies).list.map(({ patientName }) => patientName)).toEqual([
    'Сергеев^Пётр',
    'Сергеев^Олег',
    'Сергеевич Олег',
    'Сергеева^Анна',
    'Орлов^Олег^Сергеевич',
    'Титов',
  ]);
  // Each word has a name of its own.
  expect(search('Сергеев Сергей', studies)).toMatchObject({ how: 'similar' });
});

test('whose ID was typed whole comes before other numbers and years that hold it', () => {
  const ids = ['1255', '55', '0550'];
  const studies = ids.map((patientId) => study('x', { patientId, birth: '19550101' }));
  // All three were born in 1955, which alone gives 106 points; the whole ID gives 107.
  expect(search('55', studies).list.map(({ patientId }) => patientId)).toEqual(['55', '1255', '0550']);
});

test.each([
  ['as a letter names him', 'Островского Виктора', 'Островский^Виктор'],
  ['without the hyphen', 'карамурза', 'Кара-Мурза^Влад'],
  ['a number without its signs', '66140298', 'Рюмин^Артём'],
  ['in a neighbour’s alphabet', 'Белик Елена', 'Бєлік^Олена'],
  ['by what was examined, in another language', 'Еланский позвоночник', 'Еланский^Макар'],
  ['a name in its short form, and an error', 'скоробогтов коля', 'Скоробогатов^Николай'],
  ['in a case, with initials', 'Пичугиной М.О.', 'Пичугина^Марина^Олеговна'],
])('%s: «%s»', (_, text, name) => {
  const others = ['Полякова С.А.', 'Морозова И.П.', 'Беляева^Елена', 'Еланский Д.П.', 'Виноградов О.П.'];
  const studies = others.map((other) => study(other));
  studies.push(study(name, { patientId: '661-402-98', desc: 'L-SPINE' }));
  // «Еланский Д.П.» comes close, since his initial fits «позвоночник», too: he gets 221 points,
  // and Макар 223 through the body part in L-SPINE.
  expect(search(text, studies).list[0]).toMatchObject({ patientName: name });
});

test.each([
  ['sukin', ['Щукин', 'Shchukin', 'Schukin']],
  ['akovlev', ['Яковлев', 'Yakovlev']],
  ['ksenia', ['Ксения', 'Xenia']],
  ['kuznecov', ['Кузнецов', 'Kuznetsov', 'Kuznetcov', 'Kuznecov']],
  ['solovev', ['Соловьёв', 'Solovev', 'Solovyov', 'Solovyev', 'Solovjov']],
  ['sergev', ['Сергеев', 'Sergeev', 'Sergeyev']],
])('one sound: %s', (sound, spellings) => {
  expect(spellings.map(skeleton)).toEqual(spellings.map(() => sound));
});

test.each([
  ['abc', 'acb', 1],
  ['ca', 'abc', 3],
  ['', 'abc', 3],
  ['kitten', 'sitting', 3],
])('errors between %s and %s', (a, b, errors) => {
  // Swapped neighbours are one error, but no letter may then come between them: «ca» to «abc»
  // takes 3, not 2.
  expect([distance(a, b), distance(b, a)]).toEqual([errors, errors]);
});

test.each([
  ['Орлов Олег', ['Орлов*Ол*г', 'ОРЛОВ*ОЛ*Г', 'Orlov*Ol*g', 'ORLOV*OL*G']],
  ['семенов', ['С*м*нов', 'С*М*НОВ', 'S*m*nov', 'S*M*NOV']],
  ['Zaytseva', ['Za*va', 'ZA*VA', 'За*ц*ва', 'ЗА*Ц*ВА']],
  ['bdfyjd', ['B*d*f*d*', 'B*D*F*D*', 'Б*д*ф*д*', 'Б*Д*Ф*Д*', 'Иванов', 'ИВАНОВ', 'Ivanov', 'IVANOV']],
  ['ей', []],
  [' ', []],
])('names to ask a PACS for: %s', (typed, names) => {
  // An asterisk stands for any letters in a DICOM query, so «С*м*нов» also matches «Семёнов».
  expect(pacsNames(typed)).toEqual(names);
});

test('a long list is found by beginnings, too', () => {
  const letters = (i: number) => [...String(i)].map((digit) => 'абвгджзикл'[Number(digit)]).join('');
  const names = Array.from({ length: 1200 }, (_, i) => `${letters(i)}ов`);
  const studies = names.map((name) => study(name));
  const found = (text: string) => search(text, studies).list.map(({ patientName }) => patientName);
  expect(found('бв')).toEqual(names.filter((name) => name.startsWith('бв')));
  // Doubled letters have one sound, so «ббв» counts as "bv", too.
  expect(found('bv')).toEqual(names.filter((name) => /^б+в/.test(name)));
  const later = study('Щукин');
  // The 1200 names were enough to be sorted for searching by halves; one that comes later waits in
  // the unsorted rest, which must be looked through as well.
  expect(search('shchukin', [...studies, later]).list).toEqual([later]);
});
