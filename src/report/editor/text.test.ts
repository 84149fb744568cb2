// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportFile, ReportTemplate } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { plainText } from '../plainReport.ts';
import { draftRequest } from '../review/draftRequest.ts';
import { sampleText } from '../templates/sampleText.ts';
import { cleanMarkup, htmlOf, markupHtml, textOf } from './markup.ts';
import { fileOf, newReport, noVoice, reportOfFile } from './openReport.ts';
import { readKeptDraft, withDraft } from './savedDraft.ts';
import { enteredText, finishedParts, hasWork } from './sectionText.ts';
import { slotText } from './slot.ts';

const TEMPLATE: ReportTemplate = {
  id: 't',
  group: 'Живот',
  name: 'норма',
  sections: [
    { t: 'Методика', x: 'МРТ.' },
    { t: 'Печень', x: 'Размер ⟦12×8 мм⟧, киста ⟨есть|нет⟩.', aliases: ['Орган'] },
    { t: 'Заключение', k: 'concl', x: 'Норма' },
    { t: 'Рекомендации', k: 'rec', x: '' },
  ],
};

test('a template reads back as written, and otherwise as the doctor and the model see it', () => {
  const text = 'a <b> & "c" ⟦<12 мм⟧\n⟦ см⟧ ⟨есть|<нет>⟩';
  const markup = markupHtml(text);
  expect(textOf(markup, 'notation')).toBe(text);
  expect(textOf(markup)).toBe('a <b> & "c" <12 мм\n— см есть/<нет>');
  expect(textOf(markup, 'model')).toBe('a <b> & "c" {<12 мм}\n— см есть/<нет>');
  expect(cleanMarkup(markup)).toBe(markup);
});

test('a choice keeps what the study told in its place, and that the doctor took the answer back', () => {
  const told =
    '<span class="rch" contenteditable="false"><i class="on auto" data-tpl="в режимах Т1 и Т2">в режиме Т1</i></span>';
  expect(cleanMarkup(told)).toBe(told);
  expect([textOf(told), textOf(told, 'notation')]).toEqual(['в режиме Т1', '⟨в режимах Т1 и Т2⟩']);
  const refused = '<span class="rch" contenteditable="false" data-refused=""><i>a</i></span>';
  expect(cleanMarkup(refused)).toBe(refused);
});

test('markup keeps only text, line breaks, slots and choices', () => {
  const hostile =
    '<b onclick="x()">a</b><img src=x onerror="x()"><script>x()</script><div>b</div><div><br></div><div>c&nbsp; d</div>' +
    '<span class="rslot filled" onclick="x()" data-tpl="5 мм" data-vals="[7]" data-ref="1"><img src=x></span>' +
    '<span class="rch"><i class="on" style="x">e</i><i class="on"><u>f</u></i></span>';
  const clean = cleanMarkup(hostile);
  expect(clean).not.toMatch(/x\(\)|<img|<b |<u|style|data-ref/);
  expect(textOf(clean)).toBe('a\nb\n\nc d7 ммe');
});

test.each<[string, number[], string]>([
  ['12 мм', [23.4], '23 мм'],
  ['12 мм', [7.26], '7,3 мм'],
  ['12 мм', [9.96], '10 мм'],
  ['12 мм', [31.2, 18.6], '31×19 мм'],
  ['12×8 мм', [31.2], '31×… мм'],
  ['1,5 см ', [23.4], '2,3 см'],
  ['30°', [12.04], '12°'],
  ['5', [8], '8 мм'],
])('the slot "%s" with %j reads "%s"', (tpl, vals, text) => expect(slotText({ tpl, vals })).toBe(text));

test('the finished text closes what was said, and leaves out what is switched off or empty', () => {
  const { sections } = newReport(TEMPLATE);
  Object.assign(sections[1]!, { said: 'Киста', off: true });
  sections[2]!.said = 'Киста:<br>';
  const ready = sections.map(({ tpl, off }) => (off ? '' : textOf(tpl)));
  expect(plainText(finishedParts(sections, ready, ' Протокол '))).toBe(
    'Протокол\nМРТ.\nПечень: Киста.\nЗаключение\nКиста: Норма',
  );
  expect(finishedParts(sections, ready, '', { section: 1, text: 'Очаг.', concl: 'Очаг', rec: 'КТ' })).toMatchObject({
    desc: [{ t: '' }, { t: 'Печень', text: 'Киста. Очаг.' }],
    concl: 'Киста: Очаг',
    rec: 'КТ',
  });
  // A finding stands before what is normal beside it, wherever it comes from.
  sections[1]!.said = '';
  const { desc } = finishedParts(sections, ['', 'Контуры ровные.', ''], '', { section: 1, text: 'Очаг.' });
  expect(desc).toEqual([{ t: 'Печень', text: 'Очаг. Контуры ровные.' }]);
});

test.each([
  [['МРТ.', '', 'Киста.'], 'МРТ.\nКиста.'],
  [['МРТ.', 'Боль.', 'Киста.'], 'МРТ.\nПоказания: Боль.\nОписание: Киста.'],
])('of %j the findings have a title only behind another one', (ready, text) => {
  const { sections } = newReport({
    ...TEMPLATE,
    sections: ['Методика', 'Показания', 'Описание'].map((t) => ({ t, x: '' })),
  });
  expect(plainText(finishedParts(sections, ready, ''))).toBe(text);
});

test.each<[string, (markup: string) => string, boolean]>([
  ['nothing', (markup) => markup, false],
  ['a slot only pointed at', (markup) => markup.replace('rslot', 'rslot target'), false],
  ['a typed word', (markup) => `${markup} Очаг.`, true],
  ['a pick', (markup) => markup.replace('<i>', '<i class="on">'), true],
])("in the template part, %s: the doctor's work or not", (_name, edit, isWork) => {
  const report = newReport(TEMPLATE);
  const section = report.sections[1]!;
  section.tpl = edit(section.tpl);
  expect(enteredText(section, 1, TEMPLATE, () => 'a') !== '').toBe(isWork);
  section.off = true;
  expect(hasWork(report, TEMPLATE)).toBe(isWork);
});

test('a finding that is open in the assistant is work', () =>
  expect(hasWork({ ...newReport(TEMPLATE), live: {} }, TEMPLATE)).toBe(true));

test("a measured number is work, but makes no sentence the doctor's own", () => {
  const report = newReport(TEMPLATE);
  const section = report.sections[1]!;
  section.tpl = section.tpl.replace(/<span.*?<\/span>/, htmlOf([{ tpl: '12×8 мм', vals: [3, 4] }]));
  expect(enteredText(section, 1, TEMPLATE, () => 'a')).toBe('');
  expect(hasWork(report, TEMPLATE)).toBe(true);
});

test('a saved report comes back without what is wrong in it', () => {
  const report = newReport(TEMPLATE);
  report.log = Array.from({ length: 400 }, (_, at) => ({ k: 'text', at, sec: 0, text: 'a', ins: 'a' }));
  const file: ReportFile = JSON.parse(JSON.stringify(fileOf(report)));
  expect(reportOfFile(file)).toEqual({ ...report, log: report.log.slice(100) });
  const odd = {
    sections: [7, { t: 'a', said: '<img src=x>b', k: 'x' }],
    raw: 1,
    asm: {},
    voiceConflicts: [['a'], ['a', ' '], ['a', 'b']],
  };
  expect(reportOfFile({ ...file, ...odd })).toMatchObject({
    sections: [{ t: 'a', said: 'b', tpl: '', off: false, k: undefined }],
    raw: '',
    asm: null,
    voiceConflicts: [['a', 'b']],
  });
  expect(reportOfFile({ ...file, sections: [] })).toBe(null);
});

test("a draft request tells the doctor's text from the template's, and offers recordings only for untouched dictation", () => {
  const report = { ...newReport(TEMPLATE), raw: 'киста' };
  const voice = { ...noVoice(), raw: 'киста', takes: [4], alt: 'кисть' };
  report.sections[2]!.said = 'Киста';
  const study = { uid: '1', series: [{ modality: 'MR' }] } as StudyRecord;
  const setting = { study, template: TEMPLATE, voice, local: true };
  const ask = (input = {}) => draftRequest(report, { text: 'киста', onto: report, ...input }, setting);

  expect(ask()).toMatchObject({ title: 'Живот · норма', modality: 'MR', takes: [4], alt: 'кисть' });
  expect(ask().sections[1]).toEqual({
    t: 'Печень',
    aliases: ['Орган'],
    x: 'Размер {12×8 мм}, киста есть/нет.',
    own: false,
  });
  expect(ask({ fromSections: true })).toMatchObject({
    takes: [],
    alt: '',
    fromSections: true,
    sectionInputs: [{ to: 2, text: 'Киста' }],
  });
  Object.assign(report, withDraft(report.sections, readKeptDraft({ secs: { 1: 'Очаг.' } })));
  expect(ask()).toMatchObject({ takes: [], sections: { 1: { x: 'Очаг.', own: true } } });
  report.raw += ' справа';
  expect(ask().takes).toEqual([]);
});

test('the sample of a section is the first named one that has a text', () => {
  expect(sampleText(TEMPLATE, ['Почки', 'Рекомендации', 'орган'])).toBe('Размер 12×8 мм, киста есть.');
  expect(sampleText(TEMPLATE, ['Почки'])).toBe('');
});
