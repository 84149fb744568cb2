// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { handedOutOf, judgedAsThen } from './handedOut.ts';
import { htmlOf } from './markup.ts';
import { fileOf, newReport, reportOfFile } from './openReport.ts';
import { judgeTemplate, readyTextLeaving } from './readyText.ts';

const TEMPLATE: ReportTemplate = {
  id: 't',
  group: '',
  name: 't',
  sections: [
    { t: 'Печень', x: 'Не увеличена. Контуры ровные.' },
    { t: 'Протоки', x: 'Не расширены. Общий проток диаметром ⟦5 мм⟧, без дефектов.' },
    { t: 'Сосуды', x: 'Аорта не расширена.' },
  ],
};

/** A report that an earlier version handed out with the liver's contours, with the vessels out, and without a cut. */
function handedOutReport() {
  const report = newReport(TEMPLATE);
  report.sections[0]!.said = 'Камень общего протока.';
  const handedOut = handedOutOf(report, TEMPLATE, judgeTemplate(report, TEMPLATE));
  const [liver, ducts, vessels] = handedOut.sections.map(({ ready }) => ready);
  liver![Object.keys(liver!)[1]!] = [];
  for (const sentence of Object.keys(ducts!)) ducts![sentence] = [];
  vessels![Object.keys(vessels!)[0]!] = null;
  return reportOfFile(JSON.parse(JSON.stringify(fileOf({ ...report, handedOut }))))!;
}

const LIVER = 'Контуры ровные.';
const DUCTS = 'Не расширены. Общий проток диаметром — мм, без дефектов.';

test.each<[string, (liver: ReportSection, ducts: ReportSection, vessels: ReportSection) => void, string[]]>([
  ['nothing', () => {}, [LIVER, DUCTS, '']],
  ['a finding that denies more', (liver) => (liver.said += ' Аневризма аорты.'), ['', 'Не расширены.', '']],
  ['a finding elsewhere', (_, ducts) => (ducts.said = 'Расширены.'), ['', '', 'Аорта не расширена.']],
  [
    'the words that stood in its place',
    (liver) => (liver.said = ''),
    [`Не увеличена. ${LIVER}`, 'Не расширены. Общий проток без дефектов.', 'Аорта не расширена.'],
  ],
  [
    'a sentence brought back',
    (_, __, vessels) => (vessels.stays = { 'Аорта не расширена.': true }),
    [LIVER, DUCTS, 'Аорта не расширена.'],
  ],
  [
    'a measured number',
    (_, ducts) => (ducts.tpl = ducts.tpl.replace(/<span.*<\/span>/, htmlOf([{ tpl: '5 мм', vals: [7] }]))),
    [LIVER, 'Не расширены. Общий проток диаметром 7 мм.', ''],
  ],
])('an earlier decision holds until something changes that it was made from: %s', (_, change, expected) => {
  const report = handedOutReport();
  const [liver, ducts, vessels] = report.sections as [ReportSection, ReportSection, ReportSection];
  change(liver, ducts, vessels);
  const judged = judgedAsThen(report, report.handedOut!, judgeTemplate(report, TEMPLATE));
  expect(judged.map(readyTextLeaving)).toEqual(expected);
});
