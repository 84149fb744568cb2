/*
 * Tests the way from a Word file to a template, from the smallest step to the whole. First come
 * the marking of sizes and choices in plain text, the splitting of paragraphs into sections and
 * the reading of paragraphs from document XML. Then whole files are imported from temporary
 * folders, with a patient's name and findings taken out. The last tests go through the program's
 * api, where the order of calls matters: the answer of the file dialog is queued before the call
 * that opens it.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import {
  documentXml,
  LIVER_TEMPLATE,
  lines,
  openWordRig,
  p,
  table,
  textBox,
  writeDocx,
} from '../../../../test/wordFiles.ts';
import { encrypted, writeZip } from '../../../../test/zips.ts';
import { mark } from '../markText.ts';
import { importTemplates } from './importFiles.ts';
import { readSections } from './readSections.ts';
import { templateParagraphs } from './templateParagraphs.ts';

// Slots stand in ⟦⟧ and choices in ⟨⟩. A unit at the end of a list serves the bare numbers before
// it: «5, 7x4 и 9 мм» gives three slots in mm, while the level L4 stays plain text. «и/или» keeps
// its whole phrase from becoming a choice, and a choice that is already marked is left as it is.
test.each([
  ['12.5 x 10 ММ', '⟦12,5×10 мм⟧'],
  ['угол 45º, до 10-12мм', 'угол ⟦45°⟧, до ⟦10-12 мм⟧'],
  ['3х4*5 см.', '⟦3×4×5 см⟧.'],
  ['10 – 12 мм, 3—4 см, 5−6×7–8 мм', '⟦10-12 мм⟧, ⟦3-4 см⟧, ⟦5-6×7-8 мм⟧'],
  ['10 мм – 12 мм, от 1,5 до 2 см, 10 мм x 8 мм', '⟦10-12 мм⟧, ⟦1,5-2 см⟧, ⟦10×8 мм⟧'],
  ['98 на 40 мм, 3 на 2,5 на 4 см, 12 мм на 8 мм', '⟦98×40 мм⟧, ⟦3×2,5×4 см⟧, ⟦12×8 мм⟧'],
  ['узлы 5, 7x4 и 9 мм, L4 и 5 мм', 'узлы ⟦5 мм⟧, ⟦7×4 мм⟧ и ⟦9 мм⟧, L4 и ⟦5 мм⟧'],
  ['10…12 мм, 10±2 мм, L4–L5 мм', '⟦10-12 мм⟧, ⟦10±2 мм⟧, L4–L5 мм'],
  ['5 ммоль, L5 мм', '5 ммоль, L5 мм'],
  ['размером    мм', 'размером ⟦ мм⟧'],
  ['размером ___х____мм, угол __°', 'размером ⟦ × мм⟧, угол ⟦ °⟧'],
  ['____________.', ''],
  ['правый/левый/ бок', '⟨правый|левый⟩ бок'],
  ['Правый/левый и/или', 'Правый/левый и/или'],
  ['не расширена/расширена, видна / не видна', '⟨не расширена|расширена⟩, ⟨видна|не видна⟩'],
  ['не увеличена/уменьшена, узлов / свободной жидкости', 'не ⟨увеличена|уменьшена⟩, узлов / свободной жидкости'],
  ['⟨до 5 мм|нет⟩ и 6 мм', '⟨до 5 мм|нет⟩ и ⟦6 мм⟧'],
])('slots and choices in "%s"', (text, marked) => expect(mark(text)).toBe(marked));

/**
 * Each section becomes one "title=text" string. When no sections are found the result stays
 * undefined, which the tests below rely on.
 */
const brief = (paragraphs: string[], marks?: object) => readSections(paragraphs, marks)?.map(({ t, x }) => `${t}=${x}`);

test('headings of three forms start sections; the passport part and the signature stay out', () => {
  // A heading may be written in capitals behind a bullet, stand before a colon or fill a line of
  // its own. The label of seven words is too long for a heading and stays in the text of the
  // liver. The second «Печень» gets a number, so that both sections are kept.
  const paragraphs = [
    'ФИО: Петров',
    'ОПИСАНИЕ:',
    'Выполнена МРТ.',
    'Без контраста.',
    'Качество хорошее.',
    '• ЖЕЛЧНЫЙ ПУЗЫРЬ без особенностей',
    'Сегмент L4–L5. Диск 3 мм',
    'Печень:',
    'ровная',
    'Это заголовок из целых семи разных слов: нет',
    'Печень: вторая',
    'ЧЛС: не расширена',
    'Заключение',
    '1. Киста   - 2. Гемангиома',
    'Рекомендации',
    'Контроль',
    'Врач-рентгенолог Сидоров',
  ];
  expect(brief(paragraphs)).toEqual([
    'Методика=Выполнена МРТ.',
    'Описание=Без контраста.\nКачество хорошее.',
    'Желчный пузырь=без особенностей',
    'Сегмент L4–L5=Диск ⟦3 мм⟧',
    'Печень=ровная\nЭто заголовок из целых семи разных слов: нет',
    'Печень (2)=вторая',
    'ЧЛС=не расширена',
    'Заключение=1. Киста\n- 2. Гемангиома',
    'Рекомендации=Контроль',
  ]);
});

test('a document without the heading is read by marks, on the conclusion or on its first line', () => {
  const paragraphs = ['Клиника', 'Почки: в норме.', 'Вывод', 'Патологии нет.', 'Дата'];
  const found = ['Почки=в норме.', 'Заключение=Патологии нет.', 'Рекомендации='];
  // Without the word «Описание» and without marks there is nothing to start from.
  expect(brief(paragraphs)).toBe(undefined);
  expect(brief(paragraphs, { start: 1, concl: 2 })).toEqual(found);
  // Paragraph 2 is the heading «Вывод» and paragraph 3 its first line. Either mark must give the
  // same sections, including an empty one for the recommendations, which the document lacks.
  expect(brief(paragraphs, { start: 1, concl: 3 })).toEqual(found);
  // Marks outside the document give no sections instead of an error.
  expect(brief(paragraphs, { start: 99, concl: -1 })).toBe(undefined);
});

test('a label may have its text in the same line, and an organ in the next cell of its row', () => {
  // The header row takes the place of the heading «Описание». An organ is recognised with or
  // without a colon, and the colon inside «Контуры: ровные.» starts no section, because the
  // organ's cell already did.
  const organs = table(['Орган', 'Описание'], ['Печень', 'Контуры: ровные.'], ['Почки:', 'Не увеличены.']);
  const xml = documentXml(organs + lines('Выводы: Норма.', 'Рекомендовано: контроль'));
  expect(brief(templateParagraphs(xml))).toEqual([
    'Печень=Контуры: ровные.',
    'Почки=Не увеличены.',
    'Заключение=Норма.',
    'Рекомендации=контроль',
  ]);
  expect(brief(templateParagraphs(documentXml(lines('Описание: Печень: ровная.'))))).toContain('Печень=ровная.');
});

test('lists become choices, and a text box does not cut the paragraph that it hangs on', () => {
  // The first entry is Word's prompt to choose an item, so it must not become one of the choices.
  const items = ['Выберите элемент', 'есть', 'нет'].map((text) => `<w:listItem w:displayText="${text}"/>`).join('');
  const list = `<w:sdt><w:sdtPr><w:dropDownList>${items}</w:dropDownList></w:sdtPr><w:sdtContent><w:r><w:t>есть</w:t></w:r></w:sdtContent></w:sdt>`;
  const rest = '<w:r><w:tab/><w:t>a &lt; b&#160;&#x416; Место для ввода текста.</w:t></w:r>';
  // The text box holds a paragraph inside a paragraph. Its end must not close the outer one, or
  // the text after «До» would be lost. The box's own text and the empty paragraph give nothing.
  const xml = documentXml(`${p('Выпот ', '', list)}<w:p/>${p('До', '', textBox(p('Печать')) + rest)}`);
  expect(templateParagraphs(xml)).toEqual(['Выпот ⟨есть|нет⟩', 'До a < b Ж']);
});

test("Word's own hyphens, blanks and signs are read as they look", () => {
  const pieces = [
    '<w:t>L5</w:t><w:noBreakHyphen/><w:t>S1:\u00a010</w:t><w:noBreakHyphen/><w:t>12\u202fмм, уве</w:t><w:softHyphen/>',
    '<w:t>ли\u00adчен, 10\u201112 мм, 45</w:t><w:sym w:font="Symbol" w:char="F0B0"/>',
  ];
  // Text that was moved away or deleted under tracked changes is still in the XML, but must not be
  // read.
  const removed =
    '<w:moveFrom><w:r><w:t>старое</w:t></w:r></w:moveFrom><w:del><w:r><w:delText>х</w:delText></w:r></w:del>';
  // The older kind of drop-down keeps its entries in the field's opening character. The field
  // instruction is no text of the document and must not show up in the result.
  const field =
    '<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:ddList><w:listEntry w:val="есть"/><w:listEntry w:val="нет"/></w:ddList></w:ffData></w:fldChar></w:r>' +
    '<w:r><w:instrText>FORMDROPDOWN</w:instrText></w:r><w:r><w:fldChar w:fldCharType="end"/></w:r>';
  const xml = documentXml(
    `<w:p>${pieces.map((piece) => `<w:r>${piece}</w:r>`).join('')}${removed}</w:p>${p('Выпот ', '', field)}`,
  );
  expect(templateParagraphs(xml)).toEqual(['L5-S1: 10-12 мм, увеличен, 10-12 мм, 45°', 'Выпот ⟨есть|нет⟩']);
});

test('first-level folders name the groups, and files of one name stay two templates', async () => {
  const root = testFolder();
  // The extension counts in either case. Word's lock file, the hidden file and the old .doc are
  // passed over without being reported as failed.
  for (const name of ['МРТ/Колено/a.docx', 'МРТ/Плечо/a.docx', 'КТ/a.docx', 'D.DOCX', '~$a.docx', '.b.docx', 'c.doc']) {
    mkdirSync(dirname(join(root, name)), { recursive: true });
    await writeDocx(join(root, name), LIVER_TEMPLATE);
  }
  const { items, failed } = await importTemplates([root]);
  // Only the first folder names the group, so both files under «МРТ» would be called «a» and the
  // second gets a number. A file at the root has no group. The names are sorted so that the order
  // of reading does not matter.
  expect(items.map(({ group, name }) => `${group}/${name}`).sort()).toEqual(['/D', 'КТ/a', 'МРТ/a', 'МРТ/a (2)']);
  expect(failed).toEqual([]);
});

test("a patient's report becomes a template without the name and the findings of its conclusion", async () => {
  const read = async (conclusion: string) => {
    const text = lines(
      'Фамилия Белая Имя Анна Отчество Ильинична',
      'Описание',
      'Пациентка Белая А. И., 45 лет.',
      'Белое вещество: у пациентки Белой А. И. без очагов.',
      'Заключение',
      conclusion,
      'Рекомендации',
      'Контроль через год',
    );
    const { items } = await importTemplates([await writeDocx(join(testFolder(), 'a.docx'), text)]);
    return items.map(({ sections, ofPatient }) => [...sections.map(({ t, x }) => `${t}=${x}`), ofPatient]);
  };
  const description = 'Белое вещество=без очагов.';
  // A conclusion with a finding is emptied, and the recommendations that followed from it go too.
  // A normal conclusion keeps both and loses only the name.
  expect(await read('Киста печени.')).toEqual([[description, 'Заключение=', 'Рекомендации=', true]]);
  expect(await read('Белая А. И.: патологии не выявлено.')).toEqual([
    [description, 'Заключение=Патологии не выявлено.', 'Рекомендации=Контроль через год', true],
  ]);
});

test('what was found in one patient, and the side, are no ready text for the next one', async () => {
  const read = async (...report: string[]) => {
    const text = lines('Пациент: Иванов Пётр Сергеевич', 'Описание', ...report, 'Заключение', 'Разрыв.');
    const { items } = await importTemplates([await writeDocx(join(testFolder(), 'Колено Иванов.docx'), text)]);
    return items.flatMap(({ name, sections }) => [name, ...sections.flatMap(({ k, t, x }) => (k ? [] : `${t}=${x}`))]);
  };
  // «Содержимое её однородное» sounds normal but speaks of the cyst in the sentence before, so it
  // has to go with it.
  expect(
    await read(
      'Разрыв заднего рога медиального мениска.',
      'Латеральный мениск не изменён. Киста Бейкера. Содержимое её однородное. Мышцы без отёка, атрофии и жировой перестройки.',
    ),
  ).toEqual(['Колено', 'Описание=Латеральный мениск не изменён. Мышцы без отёка, атрофии и жировой перестройки.']);
  // The side becomes a choice in the technique but is dropped from a section's title. The measured
  // volumes, mass and percentages are left out, while the thickness stays as a slot to fill in. A
  // section whose text was all findings remains, but empty.
  expect(
    await read(
      'МРТ правого коленного сустава выполнена в трёх плоскостях.',
      'Хрящ истончён: до 1 мм',
      'Мениски: Разрыв не определяется/определяется.',
      'Связки: Непрерывны, в передней крестообразной связке отёк.',
      'Полость правого коленного сустава: Жидкости не больше обычного.',
      'Мышцы: Ход волокон L4 обычный. КДО 131 мл, ФВ 60%. Масса 160 г. Толщина 12 мм. Все 4 группы симметричны. Сужение 51 %.',
    ),
  ).toEqual([
    'Колено',
    'Методика=МРТ ⟨правого|левого⟩ коленного сустава выполнена в трёх плоскостях.',
    'Хрящ=',
    'Мениски=Разрыв ⟨не определяется|определяется⟩.',
    'Связки=',
    'Полость коленного сустава=Жидкости не больше обычного.',
    'Мышцы=Ход волокон L4 обычный. Толщина ⟦12 мм⟧. Все 4 группы симметричны.',
  ]);
});

test('damaged, huge and hostile files fail one by one, and none becomes a form', async () => {
  const { api, platform, root } = await openWordRig();
  const file = (name: string) => join(root, `${name}.docx`);
  writeFileSync(file('text'), 'no archive');
  // In turn: no archive at all, an archive without a Word document, an encrypted one, one that
  // unpacks to millions of characters and one with 100,000 paragraphs left open.
  const bad = [
    file('text'),
    await writeZip(file('other'), { 'a.txt': 'x' }),
    await writeZip(file('locked'), { 'word/document.xml': documentXml(LIVER_TEMPLATE) }, encrypted),
    await writeDocx(file('bomb'), LIVER_TEMPLATE + ' '.repeat(9_000_000)),
    await writeDocx(file('unclosed'), LIVER_TEMPLATE + '<w:p>'.repeat(100_000)),
  ];
  // Long runs of blanks and colons make a valid file, so it must be read, and within the time of a
  // test. A pattern that backtracks over them would not finish.
  const slow = await writeDocx(file('spaces'), lines('Описание', `а${' '.repeat(2e6)}б`, `x${' :'.repeat(1e6)}x`));
  platform.answers.openFiles.push([...bad, slow, await writeDocx(file('bare'), lines('Текст'))]);
  const { items, failed } = (await api.report.importDocx(false))!;
  expect(items.map(({ name }) => name)).toEqual(['spaces']);
  // The failures keep the order of the files. The last file can be read but has no description, so
  // its reason differs.
  expect(failed.map((one) => one.failed)).toEqual([...bad.map(() => 'unreadable'), 'no-sections']);
  // The import has named these files, so the refusal comes from their content.
  for (const one of bad) await expect(api.report.setForm('t', one)).rejects.toThrow();
  expect(await api.report.hasForm('t')).toBe(false);
});

test('a page gets only files read that an import named; forms follow templates', async () => {
  const { api, platform, root } = await openWordRig();
  const file = await writeDocx(join(root, 'T.DOCX'), LIVER_TEMPLATE);
  // Nothing was imported yet, so the path alone gives the page no access to the file.
  expect(await api.report.paragraphsOf(file)).toBe(null);
  expect(await api.report.parseAt(file, { start: 0 })).toBe(null);
  expect(await api.report.setForm('a', file)).toBe(false);

  platform.answers.openFiles.push([file]);
  await api.report.importDocx(false);
  expect(await api.report.paragraphsOf(file)).toHaveLength(6);
  // Template «a» has no form at this point, so there is nothing to copy.
  expect(await api.report.setForm('b', { copyOf: 'a' })).toBe(false);
  expect(await api.report.setForm('a', file)).toBe(true);
  expect(await api.report.setForm('b', { copyOf: 'a' })).toBe(true);
  expect(await api.report.setForm('a', null)).toBe(true);
  // The copy is independent: removing the form of «a» leaves that of «b».
  expect([await api.report.hasForm('a'), await api.report.hasForm('b')]).toEqual([false, true]);
  platform.answers.openFiles.push([file]);
  // Without a second argument the file comes from the dialog, whose answer was queued above. The
  // common form then serves «a», which has none of its own.
  await api.report.setForm('_common');
  expect(await api.report.hasForm('a')).toBe(true);
});
