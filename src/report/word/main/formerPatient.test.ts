/*
 * Fills in forms that still hold an earlier patient's data and checks that the new patient's
 * values take their place while the clinic's own words stay. Most cases go through one helper,
 * which builds a package in memory from body XML, lets the filler change it in place and reads the
 * texts back. The expected values are ordered lists, so a missing, extra or moved paragraph fails
 * a case as well. The last two tests write real DOCX files instead, choose them as forms through
 * the application's API and look at the package that comes out, or at the refusal.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { documentXml, lines, openWordRig, p, table, textBox, textsOf, writeDocx } from '../../../../test/wordFiles.ts';
import type { FormFields, ReportParts } from '../../../base/records/report.ts';
import { fillForm } from './fillForm.ts';
import { DOCUMENT, readPackage, type WordPackage } from './wordPackage.ts';

/**
 * The conclusion is empty on purpose: an old conclusion must then turn into an empty paragraph,
 * which shows that it was cleared and not merely left alone.
 */
const PARTS: ReportParts = { head: '', desc: [{ t: '', text: 'Норма' }], concl: '', rec: '' };
/**
 * The two dates lie a day apart, so an expected text tells which of them was used: the 25th goes
 * where the study is dated, the 26th where the signature is.
 */
const FIELDS: FormFields = {
  name: 'Новикова Дарья Олеговна',
  age: '44',
  sex: 'Женский',
  number: 'A-9',
  birth: '09.09.1982',
  studied: '25.12.2026',
  date: '26.12.2026',
};

/**
 * The body has to be one that the filler accepts. Otherwise the expectation in here fails before
 * any text is compared.
 */
function filled(body: string, parts = PARTS): string[] {
  // A new map for each call, holding the main document alone: cases can't influence each other,
  // and footers or notes need the tests with real files.
  const form: WordPackage = new Map([[DOCUMENT, Buffer.from(documentXml(body))]]);
  expect(fillForm(form, parts, FIELDS)).toBe(true);
  // Read from the same map, because the filler hands back only a flag and puts the new XML in the
  // place of the old entry.
  return textsOf(form.get(DOCUMENT));
}

// Each row holds a title, the top of an old form and the texts it must turn into. A label whose
// value the new record lacks loses its old value, as the clinical information does, but blanks
// such as «____» stay. With a label, «70 лет» becomes «44» as a whole; without one, beside a name,
// only the digits change and «47 лет» gives «44 лет». Technical values such as «1,5 Тл» or «4 мм»
// must come through untouched.
test.each<[string, string, string[]]>([
  [
    'inline labels with and without colons',
    lines(
      'Ф. И. О. пациента: Петров Пётр Петрович, 12.03.1950',
      'Пациент ....Петров П. П....   Пол: м   Возраст: 70 лет',
      'Дата рождения 12.03.1950\u00a0г.  Номер исследования 778/20  Аппарат: 1,5 Тл',
      'Клиническая информация: боли.  Со слов: травма',
      'Дата исследования: 03.03.2020 г.',
    ),
    [
      'Ф. И. О. пациента: Новикова Дарья Олеговна',
      'Пациент Новикова Дарья Олеговна   Пол: Женский   Возраст: 44',
      'Дата рождения 09.09.1982  Номер исследования A-9  Аппарат: 1,5 Тл',
      'Клиническая информация: ',
      'Дата исследования: 25.12.2026',
    ],
  ],
  [
    'three cells for one name, and lists of labels',
    table(['Фамилия', 'Имя', 'Отчество'], ['Петров', 'Пётр', 'Петрович']) +
      p('') +
      table([lines('Пол', 'Номер карты'), lines('М', '55120')]),
    ['Фамилия', 'Имя', 'Отчество', 'Новикова', 'Дарья', 'Олеговна', '', 'Пол', 'Номер карты', 'Женский', ''],
  ],
  [
    'no label at all',
    lines('Главный врач Мельников Олег Юрьевич', 'СИДОРЕНКО АННА ПАВЛОВНА, 1962 г.р.', 'МРТ от 05.05.2020'),
    ['Главный врач Мельников Олег Юрьевич', 'Новикова Дарья Олеговна, 09.09.1982', 'МРТ от 25.12.2026'],
  ],
  [
    'abbreviations, two languages and a sentence',
    lines(
      'Протокол № 1187 от 14 мая 2021 г.',
      'исследования Лебедевой Инны Петровны, 1955 года рождения',
      'Пол / Sex: Ж   № иссл.: 55-К   Дата иссл.: 14.05.2021',
      'Направлена терапевтом с пневмонией',
    ),
    [
      'Протокол №  от 25.12.2026',
      'исследования Новикова Дарья Олеговна, 09.09.1982',
      'Пол / Sex: Женский   № иссл.: A-9   Дата иссл.: 25.12.2026',
      'Направлена ',
    ],
  ],
  [
    'one value for two labels, and another spelling of the name',
    lines(
      'Name: SIDORENKO ANNA',
      'Сидоренко Анна Павловна (12.12.1949 г.р.)',
      'Пол / возраст: Ж / 71   Адрес: Выборг, Северная 3',
      'Дата рождения, пол\t12.12.1949, ж',
      'Пациентка Сидоренко А.П., обследована 21.12.2022 14:05 после травмы',
      'Лиц. ЛО-77 от 05.06.2012',
    ),
    [
      'Name: Новикова Дарья Олеговна',
      'Новикова Дарья Олеговна (09.09.1982)',
      'Пол / возраст: Женский / 44   Адрес: ',
      'Дата рождения, пол\t09.09.1982, Женский',
      'Пациентка Новикова Дарья Олеговна',
      'Лиц. ЛО-77 от 05.06.2012',
    ],
  ],
  [
    'relatives, a birth date beside the name, an address and a name in other letters',
    lines(
      'Исследование 05.12.2022 в 14:30 проведено пациентке Ястребова Анна Юрьевна, 47 лет',
      'Данные: А. Ю. Ястребова / 28-02-1975 / история болезни 15532',
      'Законный представитель: мать, Линдт Ольга Павловна',
      'Копия у мужа Ястребова Игоря. Анна, приходите ещё! Клиника «Анна»',
      'cc: YASTREBOVA ANNA, yastrebova75@mail.ru',
      'Ольга Павловна',
    ),
    [
      'Исследование 25.12.2026 проведено пациентке Новикова Дарья Олеговна, 44 лет',
      'Данные: Новикова Дарья Олеговна / 09.09.1982 / история болезни ',
      'Законный представитель: ',
      'Копия у . Дарья, приходите ещё! Клиника «Анна»',
      'cc: Новикова Дарья Олеговна, ',
      '',
    ],
  ],
  [
    'a name in a table of its own, in two alphabets or after «гр.»',
    table(['Пациент (ребёнок):', table(['Сомов'], ['Лев'], ['Янович']) + p('')], ['ИИН / ID', '900311300123']) +
      lines('Сомов Л. Я.   № 900311300123', 'гр. Ли Вэй, слесарь, таб. № 30577') +
      p('Patient: SOMOV LEV / Сомов Лев'),
    [
      'Пациент (ребёнок):',
      'Новикова Дарья Олеговна',
      '',
      '',
      '',
      'ИИН / ID',
      '',
      'Новикова Дарья Олеговна   № ',
      'гр. Новикова Дарья Олеговна, таб. № ',
      'Patient: Новикова Дарья Олеговна',
    ],
  ],
  [
    'the surname last, a bare year of birth and numbers of other papers',
    lines(
      'Имя пациента: Рудольф Эрнестович Вагнер, 19 августа 1952 года рождения',
      'Код пациента: NR-2023-881   Путёвка № 3305',
      'Снимки Вагнера | 1952',
    ),
    [
      'Имя пациента: Новикова Дарья Олеговна',
      'Код пациента:    Путёвка № ',
      'Снимки Новикова Дарья Олеговна | 09.09.1982',
    ],
  ],
  [
    'labels without colons, and others that are nowhere listed',
    lines(
      'Поликлиника Озёрная, ул. Мира 4',
      'Фамилия Белая Имя Анна Отчество Ильинична',
      'Адрес г. Самара, Полевая 5   Место работы школа № 12, учитель',
      'Воинская часть 51460',
      'Страховщик: Полюс',
      'Аппарат Вега 1,5 Тл',
      'Толщина среза 4 мм',
      'Белое вещество, Белой А. И.',
    ) + table(['Пол', 'ж', 'Прописка', 'Самара'], ['Возраст', '51', 'Участок', 'седьмой']),
    [
      'Поликлиника Озёрная, ул. Мира 4',
      'Фамилия Новикова Имя Дарья Отчество Олеговна',
      'Адрес    Место работы ',
      'Воинская часть ',
      'Страховщик: ',
      'Аппарат Вега 1,5 Тл',
      'Толщина среза 4 мм',
      'Белое вещество, Новикова Дарья Олеговна',
      ...['Пол', 'Женский', 'Прописка', '', 'Возраст', '44', 'Участок', ''],
    ],
  ],
  [
    'an empty form',
    lines('ФИО:', 'Пол: ____', 'Палата: ____'),
    ['ФИО: Новикова Дарья Олеговна', 'Пол: Женский', 'Палата: ____'],
  ],
])('the patient in a form with %s', (_name, passport, texts) => {
  // The heading is added here, so that no row has to repeat it. It has no old text below it, hence
  // the new description must appear as a paragraph of its own after it.
  expect(filled(passport + p('Описание'))).toEqual([...texts, 'Описание', 'Норма']);
});

// Titles are adapted to their surroundings: the line in capitals keeps its first words and gets
// the new organ in capitals too. A line that offers several studies of the clinic, and one that
// names the same joint without a side, stay as they were.
test('the name of another study gives way to that of the report', () => {
  const passport = lines(
    'ПРОТОКОЛ МАГНИТНО-РЕЗОНАНСНОЙ ТОМОГРАФИИ ГОЛОВНОГО МОЗГА',
    'ФИО: Ким',
    'Область исследования: головной мозг',
    'КТ органов грудной клетки от 05.05.2020',
    'МРТ коленного сустава',
    'Центр МРТ и КТ. У нас: МРТ головного мозга, позвоночника',
  );
  // No field carries the name of the study. It has to come from this sentence, as the words that
  // stand before «выполнена».
  const method = { t: '', text: 'МРТ левого коленного сустава выполнена в трёх плоскостях.' };
  // The fourth text changes twice: the organ and kind of study come from the description, and
  // 05.05.2020 becomes the 25th, the day of the study.
  expect(filled(passport + p('Описание'), { ...PARTS, desc: [method] })).toEqual([
    'ПРОТОКОЛ МАГНИТНО-РЕЗОНАНСНОЙ ТОМОГРАФИИ ЛЕВОГО КОЛЕННОГО СУСТАВА',
    'ФИО: Новикова Дарья Олеговна',
    'Область исследования: МРТ левого коленного сустава',
    'МРТ левого коленного сустава от 25.12.2026',
    'МРТ коленного сустава',
    'Центр МРТ и КТ. У нас: МРТ головного мозга, позвоночника',
    'Описание',
    'МРТ левого коленного сустава выполнена в трёх плоскостях.',
  ]);
});

// The rows differ in what the new description tells. With a side or without, its name replaces the
// whole old value. When it names no organ, as in the third row, the old organ stays but «левый»
// still goes, since the side belonged to the earlier study.
test.each<[string, string[]]>([
  ['МРТ правого коленного сустава', ['МРТ № A-9', 'Область: МРТ правого коленного сустава', 'Архив № , ГКБ № 115']],
  ['МРТ коленного сустава', ['МРТ № A-9', 'Область: МРТ коленного сустава', 'Архив № , ГКБ № 115']],
  ['Исследование', ['МРТ № A-9', 'Область: Коленный сустав', 'Архив № , ГКБ № 115']],
])('number and side of the earlier study go where no label tells of them: %s', (study, texts) => {
  // Three numbers with the same sign «№» and three outcomes: the study's own is replaced by A-9,
  // that of the archive is emptied, and that of the hospital stays because it is part of a name.
  const header = lines('МРТ № 771-24', 'Область: Коленный сустав, левый', 'Архив № 18/4467, ГКБ № 115');
  const parts = { ...PARTS, desc: [{ t: '', text: `${study} выполнено.` }] };
  // The cut leaves the three header lines; the heading and the description after them are the
  // business of other tests.
  expect(filled(header + p('Описание'), parts).slice(0, 3)).toEqual(texts);
});

// The patient's surname is spelled exactly like the street's, so the surname by itself decides
// nothing and only the words around it can.
test('streets that bear the name of the earlier patient stay the clinic’s', () => {
  // Three ways to write the address: the street word before the name with a house number after it,
  // the street word behind the name, and initials between the two.
  const clinic = ['Клиника «Здоровье», проспект Кирова, 12', 'Филиал: Кирова пр., д. 5', 'пр-т С. М. Кирова'];
  // Spreading the same array into the expected list demands that the clinic's lines return letter
  // for letter. The cut drops the heading and the new description.
  expect(filled(lines(...clinic, 'ФИО: Кирова Анна Ильинична', 'Повторно: М. Кирова', 'Описание')).slice(0, 5)).toEqual(
    [...clinic, 'ФИО: Новикова Дарья Олеговна', 'Повторно: '],
  );
});

// The doctor shares the patient's surname here. It must stay beside the word for the profession
// and go where it stands with the patient's initials.
test("the signature stays, without the earlier patient's name and date", () => {
  // Old text begins on the heading's own line in both parts, and the description runs on into a
  // second paragraph. The four paragraphs become five: both headings are stripped to their own
  // words, and each gets one paragraph of new text, empty for the conclusion.
  const report = lines('Пациент: Сидоров Олег Ильич', 'ОПИСАНИЕ: старое', 'ещё', 'Заключение: у Сидорова О. И. киста');
  // Three dates with different fates: that of the licence stays, the two that date the report
  // become the 26th. The last one is written with a quoted day and «г.», all of which must go with
  // it.
  const signature = lines(
    'Врач рентгенолог Сидоров',
    'Лицензия № 5 от 01.02.2010',
    'Дата: 03.03.2020',
    'Получил: Сидоров О.И. «03» марта 2020 г.',
  );
  expect(filled(report + signature)).toEqual([
    'Пациент: Новикова Дарья Олеговна',
    'ОПИСАНИЕ:',
    'Норма',
    'Заключение:',
    '',
    'Врач рентгенолог Сидоров',
    'Лицензия № 5 от 01.02.2010',
    'Дата: 26.12.2026',
    'Получил: Новикова Дарья Олеговна 26.12.2026',
  ]);
});

// In the first form each text belongs in the cell under its heading, in the next row. In the
// second the conclusion precedes the description, so the order of the form has to win over that of
// the report's parts.
test("the report's parts side by side, or the conclusion first", () => {
  const columns = table(['Описание', 'Заключение'], ['старое', 'старое']);
  expect(filled(lines('ФИО', 'Ким') + columns)).toEqual([
    'ФИО',
    'Новикова Дарья Олеговна',
    'Описание',
    'Заключение',
    'Норма',
    '',
  ]);
  // The empty text now comes before «Норма»: a filler that wrote the description first would swap
  // the two.
  expect(filled(lines('ФИО', 'Ким', 'Заключение', 'старое', 'Описание', 'старое'))).toEqual([
    'ФИО',
    'Новикова Дарья Олеговна',
    'Заключение',
    '',
    'Описание',
    'Норма',
  ]);
});

test('a table of organs gets a row for each section, under its headings', () => {
  // Two old rows against two titled sections and one untitled: the new rows must come from the
  // sections, and nothing of the old organs or their numbers may remain.
  const organs = table(['№', 'Орган', 'Описание'], ['1', 'Печень', 'увеличена до 180 мм'], ['2', 'Почки', 'камень']);
  // Gives the texts «Метод норма», «Сердце норма» and «Лёгкие норма». The first has an empty title
  // and so can't have a row of its own.
  const desc = ['', 'Сердце', 'Лёгкие'].map((t) => ({ t, text: `${t || 'Метод'} норма` }));
  const form = lines('ФИО', 'Ким', 'Описание') + organs + lines('Заключение', 'старое');
  // The untitled text goes between the heading and the table. The second «Описание» is the name of
  // a column, and the empty string after it is the number cell of the first new row.
  const wanted = ['Описание', 'Метод норма', '№', 'Орган', 'Описание', '', 'Сердце', 'Сердце норма'];
  expect(filled(form, { ...PARTS, desc })).toEqual([
    'ФИО',
    'Новикова Дарья Олеговна',
    ...wanted,
    '',
    'Лёгкие',
    'Лёгкие норма',
    'Заключение',
    '',
  ]);
  // Text without titles needs no columns.
  expect(filled(form)).toEqual(['ФИО', 'Новикова Дарья Олеговна', 'Описание', 'Норма', 'Заключение', '']);
});

// Old paragraphs lie between two headings, so all of them have to be found and removed. That is
// where work repeated for each paragraph would show.
test('a form of many paragraphs is read in a time that grows with their number', () => {
  // Gives the processor time in microseconds, of the program and of the system on its behalf.
  const time = (count: number) => {
    const form =
      lines('ФИО: Белая Анна Ильинична', 'Описание') + p('старое').repeat(count) + lines('Заключение', 'старое');
    // What other programs take of the processor doesn't count.
    const start = process.cpuUsage();
    filled(form);
    const { user, system } = process.cpuUsage(start);
    return user + system;
  };
  // A run whose result is dropped. The first one also pays for compiling the code, which would
  // distort the comparison.
  time(1000);
  // Sixteen times the paragraphs should cost about 16 times as much; work that grows with the
  // square would cost about 256 times. The limit of 80 lies between, with room for uneven
  // measurements.
  expect(time(16_000)).toBeLessThan(80 * time(1000));
});

// Word shows two tables as one when no paragraph stands between them, so the empty paragraph must
// outlive the clearing, though it holds no text. The plain paragraph after the tables does go.
test('two tables in the old text stay apart', () => {
  expect(filled(lines('Описание', 'старое') + table(['а']) + p('') + table(['б']) + lines('в', 'Подпись'))).toEqual([
    'Описание',
    'Норма',
    '',
    '',
    '',
    'Подпись',
  ]);
});

/**
 * A field keeps its code apart from the text it shows, so a name can sit in the code unseen by the
 * reader. Both arguments go into the XML as they are and must not contain «<» or «&».
 */
const FIELD = (code: string, shown: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r><w:r><w:instrText>${code}</w:instrText></w:r>` +
  `<w:r><w:fldChar w:fldCharType="separate"/></w:r><w:r><w:t>${shown}</w:t></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>`;

/**
 * The description is an attribute that doesn't show on the page. It must not contain double
 * quotes, which would end the attribute early.
 */
const picture = (id: number, description: string) =>
  `<w:r><w:drawing><wp:inline xmlns:wp="wp"><wp:docPr id="${id}" name="Picture" descr="${description}"/></wp:inline></w:drawing></w:r>`;

test('no part of the document still knows the earlier patient', async () => {
  const { api, platform, root } = await openWordRig();
  const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
  const TYPE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  // The number must agree with the references in the body: the picture there asks for rId7.
  const link = (id: number, type: string, target: string) =>
    `<Relationship Id="rId${id}" Type="${TYPE}/${type}" Target="${target}"/>`;
  // Each paragraph hides the patient in another way: a name split between two runs, a bookmark, a
  // tracked deletion, a field's code, a text box, a picture's description, and a picture and a
  // footnote inside the old findings.
  const body = [
    table(['Ф.И.О.', p('Пет', '', '<w:r><w:t>ров Пётр</w:t></w:r>')], ['Дата рождения', '12.03.1950']),
    p('МРТ', '', '<w:bookmarkStart w:id="1" w:name="Петров"/><w:bookmarkEnd w:id="1"/>'),
    p('', '', '<w:del w:id="2" w:author="x"><w:r><w:delText>Петров</w:delText></w:r></w:del>'),
    p('Клиника', '', FIELD('TITLE "Петров"', 'Здоровье')),
    p('Карта', '', textBox(p('для Петрова П.'))),
    p('Эмблема', '', picture(3, 'Герб клиники') + picture(4, 'Подпись Петрова П.')),
    p('Описание'),
    p('старое', '', '<w:r><w:drawing r:embed="rId7"/></w:r><w:r><w:footnoteReference w:id="2"/></w:r>'),
    p('Врач'),
  ];
  // The pictures are plain text here. The check below reads each part as a string, so any leftover
  // part is recognised by its words.
  const source = await writeDocx(join(root, 'form.docx'), body.join(''), {
    'word/_rels/document.xml.rels': `<Relationships>${link(1, 'comments', 'comments.xml')}${link(7, 'image', 'media/petrov.png')}</Relationships>`,
    'word/media/petrov.png': 'Петров',
    'word/comments.xml': `<w:comments ${W}>${p('Петров')}</w:comments>`,
    'word/footnotes.xml': `<w:footnotes ${W}><w:footnote w:id="2">${p('Сестра больного')}</w:footnote></w:footnotes>`,
    'word/footer1.xml': `<w:ftr ${W}>${p('ПЕТРОВ П., 12.03.1950')}</w:ftr>`,
    'word/settings.xml': `<w:settings ${W}><w:docVars><w:docVar w:name="a" w:val="Петров"/></w:docVars></w:settings>`,
    'docProps/core.xml': '<a>Петров</a>',
    'docProps/thumbnail.jpeg': 'Петров',
    'customXml/item1.xml': '<a>Петров</a>',
  });
  platform.answers.openFiles.push([source]);
  expect(await api.report.setForm('_common')).toBe(true);
  const { file, inForm } = (await api.report.word('a', PARTS, FIELDS, ''))!;
  const parts = await readPackage(file);
  // Checked before the rest, because a document made without the form would hold no trace of the
  // old patient and prove nothing.
  expect(inForm).toBe(true);
  // The words stand for the surname, the birth date, the old findings and the note about a
  // relative. Case is ignored because the footer has the name in capitals.
  for (const [name, content] of parts) expect(`${name} ${content}`).not.toMatch(/петров|1950|старое|сестра/i);
  // The footer has no labels, yet name and date are replaced and not just erased.
  expect(textsOf(parts.get('word/footer1.xml'))).toEqual(['Новикова Дарья Олеговна, 09.09.1982']);
  // The text shown by the field survives its code, which held the name.
  expect(textsOf(parts.get(DOCUMENT))).toContain('КлиникаЗдоровье');
  // Of the two pictures only the first is left; the description of the second named the patient.
  expect(String(parts.get(DOCUMENT)).match(/docPr id="\d/g)).toEqual(['docPr id="3']);
});

test('what a form keeps is told, and a form that can not be cleaned is not written', async () => {
  const { api, platform, root } = await openWordRig();
  // Gives what choosing the form returned: true, or a word for the reason of the refusal.
  const choose = async (name: string, body: string, parts = {}) => {
    platform.answers.openFiles.push([await writeDocx(join(root, `${name}.docx`), body, parts)]);
    return api.report.setForm('_common');
  };
  expect(await choose('a', lines('ФИО: Петров', 'Страховая: Полюс', 'Аппарат: Вега', 'Описание'))).toBe(true);
  // The insurer is missing from the list because its value gets emptied. Only what stays in the
  // form is told.
  expect(await api.report.keptInForm('_common')).toEqual(['Аппарат: Вега']);
  // Her surname is no part of the next patient's findings.
  expect(await choose('w', lines('ФИО: Белая Анна Ильинична', 'Описание'))).toBe(true);
  const white = { ...PARTS, desc: [{ t: '', text: 'Белое вещество и белая линия без изменений' }] };
  // Were the words above taken for the surname, the document would be refused with inForm false,
  // as happens at the end of this test.
  expect(await api.report.word('a', white, FIELDS, '')).toMatchObject({ inForm: true });
  // Clears away the document just written, so that the empty folder at the end speaks for the
  // refused form alone.
  rmSync(join(platform.paths.documents, 'Quillora описания'), { recursive: true });
  expect(await choose('a', lines('ФИО: Петров', 'Аппарат: Вега', 'Описание'))).toBe(true);
  expect(await choose('b', lines('ФИО: Петров', 'Текст'))).toBe('no-description');
  // A refused form doesn't take the place of the one chosen before: the answer still comes from
  // the form accepted last.
  expect(await api.report.keptInForm('_common')).toEqual(['Аппарат: Вега']);

  // Text inside a chart is a place where the old surname remains after filling in, which makes
  // this form impossible to clean.
  const chart = {
    'word/charts/chart1.xml': '<c:chart xmlns:c="c" xmlns:a="a"><a:p><a:t>Рост Петрова</a:t></a:p></c:chart>',
  };
  expect(await choose('c', lines('ФИО: Петров', 'Описание'), chart)).toBe(true);
  // Choosing the form succeeded; the refusal comes only now. It returns the surname as the chart
  // has it, in its inflected form, and no file.
  expect(await api.report.word('a', PARTS, FIELDS, '')).toEqual({ file: '', inForm: false, former: 'Петрова' });
  expect(readdirSync(platform.paths.documents)).toEqual([]);
});
