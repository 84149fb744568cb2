/*
 * Checks the filling of Word forms at two depths. The first tests call `fillForm` on a package
 * held in memory and compare the texts or the raw XML of the result. The later ones go through
 * `api.report.word` on a rig with its own folders, then look at the file names, the parts of the
 * saved file and the calls to the platform. All of them share one report and one set of patient's
 * fields, so the expected texts can be compared between cases. Where a form is used in the later
 * tests, its file is queued as the dialog's answer before `setForm` is called.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import loadCodec from '@cornerstonejs/codec-libjpeg-turbo-8bit/wasmjs';
import { expect, test } from 'vitest';
import { testDisk } from '../../../../test/testDisk.ts';
import {
  documentXml,
  lines,
  openWordRig,
  p,
  parseStrictly,
  table,
  textBox,
  textsOf,
  textsOfFile,
  writeDocx,
} from '../../../../test/wordFiles.ts';
import type { FormFields, ReportParts, WordFrame } from '../../../base/records/report.ts';
import { failureText } from '../../../shell/main/files/failureText.ts';
import { fillForm } from './fillForm.ts';
import { DOCUMENT, readPackage } from './wordPackage.ts';

/**
 * The line break must yield two paragraphs with the title on the first alone, and the `<` must be
 * escaped to survive in XML.
 */
const PARTS: ReportParts = { head: 'МРТ', desc: [{ t: 'Печень', text: 'киста\n<5 мм' }], concl: 'Киста', rec: 'УЗИ' };
/**
 * The empty values matter too: a form's old number «77» or birth date has to be cleared by them,
 * not left from the earlier patient.
 */
const FIELDS: FormFields = {
  name: 'Иванова А.',
  age: '44',
  sex: 'Женский',
  number: '',
  birth: '',
  studied: '',
  date: '26.12.2026',
};
/**
 * What a form with only the description's label receives: the other two sections have no place of
 * their own, so their titles stand in bold within the line, as in «Заключение: Киста».
 */
const REPORT = ['Описание', 'Печень: киста', '<5 мм', 'Заключение: Киста', 'Рекомендации: УЗИ'];

/**
 * `fillForm` changes the map in place and returns whether the form could be used, so the XML is
 * read back from the same map. Each case therefore also asserts that its form was accepted.
 */
function filledXml(body: string): string {
  const form = new Map([[DOCUMENT, Buffer.from(documentXml(body))]]);
  expect(fillForm(form, PARTS, FIELDS)).toBe(true);
  return String(form.get(DOCUMENT));
}

// Old text goes up to the next label or to a line such as «Подпись», which stays with all that
// follows. A cell emptied of its text still keeps one paragraph, because Word requires a cell to
// end with one; hence the empty strings in the expected lists.
test.each<[string, string, string[]]>([
  [
    'all three labels',
    lines('Описание:', 'старое', 'ещё', 'Заключение', 'Рекомендации', 'старое', 'Дата', '01.01.2020', '02.02.2020'),
    [
      'Описание:',
      'Печень: киста',
      '<5 мм',
      'Заключение',
      'Киста',
      'Рекомендации',
      'УЗИ',
      'Дата',
      '26.12.2026',
      '26.12.2026',
    ],
  ],
  [
    'the description alone',
    lines('Описание', 'старое', 'Подпись', 'ФИО', 'Сидоров'),
    [...REPORT, 'Подпись', 'ФИО', 'Сидоров'],
  ],
  [
    'no recommendations',
    lines('Описание', 'Заключение', 'старое'),
    ['Описание', 'Печень: киста', '<5 мм', 'Заключение', 'Киста', 'Рекомендации: УЗИ'],
  ],
  ['cells, which keep a paragraph', table([lines('Описание', 'а', 'б', 'в'), lines('г', 'д')]), [...REPORT, '']],
  ['a table inside a cell', table([lines('Описание', 'а') + table(['б']) + p('в')]), [...REPORT, '', '']],
  [
    'text boxes on a label and in the old text',
    p('Описание', '', textBox(p('Клиника'))) +
      p('старое', '', textBox(p('Заключение'))) +
      p('Дата', '', textBox(p('01.01.2020'))),
    ['Описание', 'Клиника', ...REPORT.slice(1), 'Дата', '26.12.2026'],
  ],
])('a form with %s', (_name, body, texts) => expect(textsOf(filledXml(body))).toEqual(texts));

// A value is sought beside its label, below it or in the same line. When another label follows at
// once, as «Возраст» after «ФИО» in the case of missing values, nothing is inserted and that label
// must not be overwritten. «Модальность» has no field here, so its «МРТ» stays.
test.each<[string, string, string[]]>([
  [
    'beside their labels',
    table(['ФИО', lines('Петров', 'Пётр'), 'Пол:', 'М'], ['Возраст', '<w:p/>', '№ исследования (КТ)', '77']),
    ['ФИО', 'Иванова А.', '', 'Пол:', 'Женский', 'Возраст', '44', '№ исследования (КТ)', ''],
  ],
  [
    'below their labels',
    table(['ФИО', 'Дата рождения', 'Модальность', 'Пол'], ['Петров', '01.01.1950', 'МРТ', 'М']),
    ['ФИО', 'Дата рождения', 'Модальность', 'Пол', 'Иванова А.', '', 'МРТ', 'Женский'],
  ],
  ['missing', lines('ФИО', 'Возраст', '70', 'Пол'), ['ФИО', 'Возраст', '44', 'Пол']],
  [
    'in one line with their labels',
    p('ФИО: Пет', '', '<w:r><w:t>ров П.  Пол: М</w:t><w:tab/><w:t>Каб. 3</w:t></w:r>'),
    ['ФИО: Иванова А.  Пол: ЖенскийКаб. 3'],
  ],
  ['in a text box', p('Клиника', '', textBox(lines('ФИО', 'Петров'))), ['Клиника', 'ФИО', 'Иванова А.']],
])("the patient's values %s", (_name, passport, texts) => {
  // The description's label comes after the passport in each form, so one pass shows that filling
  // the fields doesn't disturb the report, nor the reverse.
  expect(textsOf(filledXml(passport + p('Описание')))).toEqual([...texts, ...REPORT]);
});

// The sample stands after an empty paragraph, whose lack of style must not win. Its italics belong
// to the paragraph mark, so they stay in `w:pPr` and don't reach the runs. For the title a fresh
// `<w:b/>` is set between the fonts and the size, the place that the schema's order gives it.
test("the report takes the sample's style without its bold and its section break", () => {
  const look = '<w:rPr><w:rFonts w:ascii="Arial"/><w:b w:val="1"/><w:bCs/><w:sz w:val="20"/></w:rPr>';
  const sample = `<w:p><w:pPr><w:jc w:val="both"/><w:rPr><w:i/></w:rPr><w:sectPr/></w:pPr><w:r>${look}<w:t>старое</w:t></w:r></w:p>`;
  expect(filledXml(`${p('Описание')}<w:p/>${sample}`)).toContain(
    '<w:p><w:pPr><w:jc w:val="both"/><w:rPr><w:i/></w:rPr></w:pPr>' +
      '<w:r><w:rPr><w:rFonts w:ascii="Arial"/><w:b/><w:sz w:val="20"/></w:rPr><w:t xml:space="preserve">Печень: </w:t></w:r>' +
      '<w:r><w:rPr><w:rFonts w:ascii="Arial"/><w:sz w:val="20"/></w:rPr><w:t xml:space="preserve">киста</w:t></w:r></w:p>',
  );
});

/**
 * A real JPEG of one even grey, since broken image data is refused. The encoder hands out its
 * input buffer for the given size, so that must be filled before `encode`.
 */
async function frame(width: number, height: number, caption = ''): Promise<WordFrame> {
  const encoder = new (await loadCodec()).JPEGEncoder();
  const info = { width, height, bitsPerSample: 8, componentCount: 3, isSigned: false };
  encoder.getDecodedBuffer(info).fill(90);
  encoder.encode();
  return { image: `data:image/jpeg;base64,${Buffer.from(encoder.getEncodedBuffer()).toString('base64')}`, caption };
}

// The form offers only «Клиника» and no label to write under. The conclusion carries two control
// characters and half of a surrogate pair, which XML can't hold: they are dropped, and the line
// break still parts «ab» from «c».
test('without a usable form a plain document is written under a free name, and opened', async () => {
  const { api, platform, root } = await openWordRig();
  platform.answers.openFiles.push([await writeDocx(join(root, 'form.docx'), lines('Клиника'))]);
  await api.report.setForm('_common');
  const parts = { ...PARTS, concl: 'a\u0000b\u000b\ud83d\nc', rec: '' };
  const write = async (name: string) => (await api.report.word(name, parts, FIELDS, ''))!;
  const written = [await write('../И. И.: 01.02.2024'), await write(' '), await write('')];

  // Slashes and colons leave the name, so `../` can't lead out of the folder. A blank name becomes
  // «Описание», and the second such document gets a number instead of replacing the first.
  expect(written.map(({ file }) => basename(file))).toEqual([
    '.. И. И. 01.02.2024.docx',
    'Описание.docx',
    'Описание (2).docx',
  ]);
  expect(written[0]!.inForm).toBe(false);
  expect(platform.calls).toContainEqual(['openFile', join(root, 'Documents/Quillora описания/Описание.docx')]);
  expect(await textsOfFile(written[0]!.file)).toEqual(['МРТ', 'Печень: киста', '<5 мм', 'Заключение', 'ab', 'c']);
});

// The first disk refuses all writing; the second runs out of inodes while it still has free bytes,
// which is reported as a lack of space.
test.for([
  ['ro', 'диск защищён от записи'],
  ['nr_inodes=2', 'на диске не хватает места'],
] as const)(
  'on a disk mounted with %s no document is left, and the doctor reads: %s',
  async ([options, why], { skip }) => {
    const { api, platform } = await openWordRig();
    const documents = testDisk(options);
    if (!documents) return skip();
    Object.assign(platform.paths, { documents });
    // A write that succeeded would give an object here and not a text, so the comparison also
    // proves that the call failed.
    expect(await api.report.word('a', PARTS, FIELDS, '').catch(failureText)).toBe(why);
    // Only documents are looked for: a folder may have been made before the write failed.
    expect(readdirSync(documents, { recursive: true }).filter((name) => String(name).endsWith('.docx'))).toEqual([]);
  },
);

// The form already holds `quillora-1.jpg` and its relationships use a prefix, so new images must
// count on from 2 and join the list under that same prefix.
test('key images go before the page setup, under free names and within their size; the form stays', async () => {
  const { api, platform, root } = await openWordRig();
  const source = await writeDocx(join(root, 'form.docx'), p('Описание'), {
    'word/media/quillora-1.jpg': 'logo',
    'word/_rels/document.xml.rels': '<r:Relationships xmlns:r="urn:r"/>',
    'word/header1.xml': `<w:hdr xmlns:w="urn:w">${p('ФИО: Петров')}</w:hdr>`,
  });
  platform.answers.openFiles.push([source]);
  await api.report.setForm('own');
  const frames = [await frame(400, 300, 'a\tb\u000b'), await frame(960, 960)];
  const { file, inForm } = (await api.report.word('a', PARTS, FIELDS, 'own', frames))!;

  const parts = await readPackage(file);
  const values = (part: string, tag: string, name: string) =>
    [...parseStrictly(parts.get(part)).getElementsByTagName(tag)].map((one) => one.getAttribute(name));
  expect(inForm).toBe(true);
  expect(textsOf(parts.get(DOCUMENT))).toEqual([...REPORT, 'a\tb', '', '', '']);
  expect(textsOf(parts.get('word/header1.xml'))).toEqual(['ФИО: Иванова А.']);
  expect(String(parts.get(DOCUMENT))).toMatch(/<w:sectPr\/><\/w:body>/);
  // Widths in EMU, 9525 to a pixel: 400 pixels give 3810000. The square of 960 would take 9144000
  // and is reduced to 4297680, which is 4.7 inches.
  expect(values(DOCUMENT, 'wp:extent', 'cx')).toEqual(['3810000', '4297680']);
  expect(values(DOCUMENT, 'a:blip', 'r:embed')).toEqual(['rIdQuillora2', 'rIdQuillora3']);
  expect(values('word/_rels/document.xml.rels', 'r:Relationship', 'Target')).toEqual([
    'media/quillora-2.jpg',
    'media/quillora-3.jpg',
  ]);
  expect(values('[Content_Types].xml', 'Override', 'PartName')).toContain('/word/media/quillora-3.jpg');
  // The kept form equals the chosen file byte for byte, so filling works on a copy and the next
  // patient starts from the same form.
  expect(readFileSync(join(platform.paths.userData, 'report-forms/own.docx'))).toEqual(readFileSync(source));
});

// Thirteen pictures, a side of 961 pixels where 960 still passed above, a type other than JPEG,
// and data cut short. The answer is `null` and not an error, and the documents folder stays empty.
test('one unsound picture, or too many, and nothing is written', async () => {
  const { api, platform } = await openWordRig();
  const good = await frame(64, 64);
  const refused = [
    Array(13).fill(good),
    [good, await frame(961, 64)],
    [{ ...good, image: good.image.replace('jpeg', 'png') }],
    [{ ...good, image: good.image.slice(0, 300) }],
  ];
  for (const frames of refused) expect(await api.report.word('a', PARTS, FIELDS, '', frames)).toBe(null);
  expect(readdirSync(platform.paths.documents)).toEqual([]);
});
