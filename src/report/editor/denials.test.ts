// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { judgeTemplate, withoutDenials } from './denials.ts';
import { htmlOf, markupHtml, textOf } from './markup.ts';
import { newReport, type OpenReport } from './openReport.ts';
import { readKeptDraft } from './savedDraft.ts';

/**
 * «МРТ без отёка.» stands here to show that a method section is never judged: it goes out even
 * beside «Отёк.» The size in ⟦ ⟧ and the choice in ⟨ ⟩ start unfilled, so they go out only once
 * something is measured or picked.
 */
const TEMPLATE: ReportTemplate = {
  id: 't',
  group: 'Живот',
  name: 'норма',
  sections: [
    { t: 'Методика', x: 'МРТ без отёка.' },
    { t: 'Печень', x: 'Не увеличена, размером ⟦145 мм⟧. Контуры ровные. Очаговых образований не выявлено.' },
    { t: 'Почки', x: 'Чашечно-лоханочные системы ⟨не расширены|расширены⟩. Конкрементов нет.' },
    { t: 'Заключение', k: 'concl', x: 'МР-признаков патологических изменений не выявлено.' },
  ],
};

/**
 * With nothing said, the unmeasured «размером 145 мм» drops out of its sentence, and the kidneys'
 * open choice takes its whole sentence with it.
 */
const LIVER = 'Не увеличена. Контуры ровные. Очаговых образований не выявлено.';
const KIDNEYS = 'Конкрементов нет.';
const NORMAL = 'МР-признаков патологических изменений не выявлено.';

const leaving = (report: OpenReport) => withoutDenials(report.sections, judgeTemplate(report, TEMPLATE));
const texts = (report: OpenReport) => leaving(report).map(({ tpl }) => textOf(tpl));
/**
 * A doubtful sentence still goes out, so the texts alone would not show the mark. Sentences are
 * compared by notation, the key that `stays` uses too.
 */
const doubtful = (report: OpenReport) =>
  judgeTemplate(report, TEMPLATE)
    .flat()
    .filter(({ state }) => state === 'doubtful')
    .map(({ notation }) => notation);

function reportWith(edit: (sections: OpenReport['sections'], report: OpenReport) => void): OpenReport {
  const report = newReport(TEMPLATE);
  edit(report.sections, report);
  return report;
}

// Each row lists the texts of the liver, the kidneys and the conclusion; the method's is the same
// in all and is added in the body.
test.each<[string, Parameters<typeof reportWith>[0], string[]]>([
  ['nothing', () => {}, [LIVER, KIDNEYS, NORMAL]],
  [
    'a finding in a section',
    (sections) => {
      sections[1]!.said = 'Киста в седьмом сегменте. Отёк.';
    },
    ['Не увеличена. Контуры ровные.', KIDNEYS, ''],
  ],
  [
    'a finding in the conclusion alone',
    (sections) => {
      // A remark counts against every judged section, so this one strikes the kidneys'
      // «Конкрементов нет.» as well as the norm beside it.
      sections[3]!.said = 'Конкремент правой почки';
    },
    [LIVER, '', ''],
  ],
  [
    "a finding typed into the template's text",
    (sections) => {
      // No template sentence has this notation, so it counts as the doctor's own: it goes out and
      // speaks against the others.
      sections[1]!.tpl = `Гемангиома 12 мм. ${sections[1]!.tpl}`;
    },
    ['Гемангиома 12 мм. Не увеличена. Контуры ровные.', KIDNEYS, ''],
  ],
  [
    'a chosen option',
    (sections) => {
      sections[2]!.tpl = sections[2]!.tpl.replace('<i>расширены', '<i class="on">расширены');
    },
    [LIVER, 'Чашечно-лоханочные системы расширены. Конкрементов нет.', ''],
  ],
  [
    'a draft under review',
    (_, report) => {
      // A section with a draft gets no judged sentences and is returned untouched, which is why
      // its unmeasured 145 мм is still there.
      report.asm = readKeptDraft({ secs: { 1: 'В печени киста.' } });
    },
    // The draft stands in place of the liver's.
    ['Не увеличена, размером 145 мм. Контуры ровные. Очаговых образований не выявлено.', KIDNEYS, ''],
  ],
  [
    "the doctor's decision",
    (sections) => {
      sections[1]!.said = 'Киста';
      // `true` lets a sentence out despite the cyst, and `false` strikes one that nothing
      // contradicts. The conclusion has no decision, so the cyst still strikes it.
      sections[1]!.stays = { 'Очаговых образований не выявлено.': true, 'Контуры ровные.': false };
    },
    ['Не увеличена. Очаговых образований не выявлено.', KIDNEYS, ''],
  ],
])('beside %s, the template says only what can be true', (_name, edit, expected) => {
  const report = reportWith(edit);
  expect(texts(report)).toEqual(['МРТ без отёка.', ...expected]);
  expect(doubtful(report)).toEqual([]);
});

test('a draft that stays behind contradicts the template, and repeats nothing', () => {
  // «Не увеличена.» equals the template's first sentence, yet strikes nothing as a repetition,
  // because text left behind won't go out in its place. «Киста» still contradicts the third.
  const report = { ...reportWith(() => {}), left: { 1: 'Не увеличена. Киста.' } };
  const [, liver] = judgeTemplate(report, TEMPLATE);
  expect(liver!.map(({ state }) => state)).toEqual(['', '', 'struck']);
});

// Denied clauses and clauses already said are both cut, and the rest becomes a sentence again with
// its capital and full stop. When all were said, the whole is struck and the text is empty.
test.each([
  ['Киста 18 мм', 'Не увеличена.'],
  ['Увеличена до 150 мм', 'Контуры ровные, структура однородная.'],
  ['Контуры неровные', 'Не увеличена.'],
  ['Селезёнка не увеличена', 'Контуры ровные, структура однородная.'],
  ['Селезёнка не увеличена, однородной структуры, контуры ровные', ''],
  ['Без кальцинатов', 'Не увеличена, контуры ровные, структура однородная.'],
])('beside «%s» a list of clauses keeps what can be true and was not said yet', (said, text) => {
  const template = {
    ...TEMPLATE,
    sections: [{ t: 'Селезёнка', x: 'Не увеличена, контуры ровные, структура однородная.' }],
  };
  const report = newReport(template);
  report.sections[0]!.said = said;
  expect(textOf(withoutDenials(report.sections, judgeTemplate(report, template))[0]!.tpl)).toBe(text);
});

test('what the doctor measured or typed is marked, and never struck unasked', () => {
  const report = reportWith((sections) => {
    sections[1]!.said = 'Печень увеличена. Киста.';
    sections[1]!.tpl = `Не увеличена, размером ${htmlOf([{ tpl: '145 мм', vals: [170] }])}. Кист нет.`;
  });
  // The notation keeps the template's 145 мм while the text that goes out has the measured 170 мм.
  expect(doubtful(report)).toEqual(['Не увеличена, размером ⟦145 мм⟧.', 'Кист нет.']);
  expect(texts(report)[1]).toBe('Не увеличена, размером 170 мм. Кист нет.');
});

// No remark is made here: the sentence is checked against its own number, so 150 passes and 190
// raises the doubt.
test('a measured size that no normal organ has is marked in the sentence that calls it normal', () => {
  const measured = (size: number) =>
    reportWith((sections) => {
      sections[1]!.tpl = `Не увеличена, размером ${htmlOf([{ tpl: '145 мм', vals: [size] }])}.`;
    });
  expect(doubtful(measured(150))).toEqual([]);
  expect(doubtful(measured(190))).toEqual(['Не увеличена, размером ⟦145 мм⟧.']);
});

test('the report itself keeps all of its markup', () => {
  const report = newReport(TEMPLATE);
  // Only the effect on the report matters here: struck sentences must stay in its markup, or the
  // doctor could not bring them back.
  leaving(report);
  expect(report.sections[1]!.tpl).toBe(markupHtml(TEMPLATE.sections[1]!.x));
});
