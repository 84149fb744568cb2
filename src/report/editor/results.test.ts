// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import { change, goThroughSteps, openDocument } from '../document/changes.ts';
import templates from '../templates/templates.json';
import { correctedText } from './joinText.ts';
import { textOf } from './markup.ts';
import { newReport } from './openReport.ts';
import { judgeTemplate } from './readyText.ts';
import { addResult, correctPassages, replaceResult, sectionOfResult } from './results.ts';
import { writeDraft } from './savedDraft.ts';

/** As for a study that shows all that the ready text tells of. */
function templateOf(id: string): ReportTemplate {
  const template = (templates as ReportTemplate[]).find((one) => one.id === id)!;
  const told = (text: string) => text.replace(/⟨([^|⟩]*)⟩/g, '$1');
  return { ...template, sections: template.sections.map((section) => ({ ...section, x: told(section.x) })) };
}

const EARLIER = 'Функция желудочков.\nЛЖ: КДО 100 мл, ФВ 60%.\nПЖ: КДО 90 мл, ФВ 55%.';
const NEWER = 'Функция желудочков.\nЛЖ: КДО 110 мл, ФВ 64%.\nПЖ: КДО 90 мл, ФВ 57%.';

test.each([
  ['as it was', EARLIER, NEWER],
  [
    'with words of the doctor’s',
    'ЛЖ: КДО 100 мл, ФВ 60%, верхушка акинетична.\nПЖ: КДО сохранён, 90 мл, ФВ 55%.',
    'ЛЖ: КДО 110 мл, ФВ 64%, верхушка акинетична.\nПЖ: КДО сохранён, 90 мл, ФВ 57%.',
  ],
  ['with a line taken out', 'ПЖ: КДО 90 мл, ФВ 55%.', 'ПЖ: КДО 90 мл, ФВ 57%.'],
  ['in one paragraph', EARLIER.replaceAll('\n', ' '), NEWER.replaceAll('\n', ' ')],
  ['with a number of the doctor’s', EARLIER.replace('100', '105'), NEWER.replace('110', '105')],
])('a newer result takes the place of the earlier one %s', (_, text, expected) => {
  expect(correctedText(EARLIER, text, NEWER)).toBe(expected);
});

const WEAK = { says: 'Выброс правого желудочка снижен', organ: 'Правый желудочек', denials: ['ократи'] };
const ANEURYSM = { says: 'Аневризма: Аорта артерия' };

test.each([
  ['сердце-норма', 'Объём левого желудочка', [], 'Количественные показатели', []],
  [
    'сердце-норма',
    'Объём левого желудочка',
    [WEAK],
    'Количественные показатели',
    ['Сократимость сохранена.', 'МР-признаков патологических изменений сердца не выявлено.'],
  ],
  [
    'кт-брюшная-полость',
    ANEURYSM.says,
    [ANEURYSM],
    'Сосуды',
    [
      'Брюшная аорта не расширена, диаметром ⟦18 мм⟧.',
      'КТ-признаков патологических изменений органов брюшной полости и забрюшинного пространства не выявлено.',
    ],
  ],
  ['молочные-железы-и-средостение-средостение', 'Объём левого желудочка', [], 'Сердце и сосуды', []],
  ['сосуды-артерии-шеи', 'Стеноз: ВСА справа артерия', [], 'Внутренние сонные артерии', []],
])('a result in %s, about %s, with %o', (id, about, finds, title, struck) => {
  const template = templateOf(id);
  const held = openDocument('1', '1', newReport(template));
  const at = sectionOfResult(template.sections, about, 'Количественные показатели');
  addResult(held, { source: 'one', text: EARLIER, finds }, at);
  expect(held.report.sections[at]!.t).toBe(title);
  expect(replaceResult(held, { source: 'other', text: NEWER, finds })).toBe(false);
  expect(replaceResult(held, { source: 'one', text: NEWER, finds })).toBe(true);
  expect(textOf(held.report.sections[at]!.said)).toBe(NEWER);

  const judged = judgeTemplate(held.report, template).flat();
  expect(judged.flatMap((sentence) => (sentence.struck ? sentence.notation : []))).toEqual(struck);
});

test('a result that a draft has taken over is corrected there, too', () => {
  const held = openDocument('1', '1', newReport(templateOf('сердце-норма')));
  addResult(held, { source: 'one', text: EARLIER, finds: [] }, 3);
  change(held, ({ sections }) => writeDraft(sections[3]!, `${EARLIER}\nТромб.`));
  replaceResult(held, { source: 'one', text: NEWER, finds: [] });
  expect(textOf(held.report.sections[3]!.said)).toBe(`${NEWER}\nТромб.`);
});

test('undo and redo never bring back older numbers', () => {
  const held = openDocument('1', '1', newReport(templateOf('сердце-норма')));
  const said = () => textOf(held.report.sections[3]!.said);
  addResult(held, { source: 'one', text: EARLIER, finds: [] }, 3);
  change(held, ({ sections }) => Object.assign(sections[3]!, { said: '' }));
  expect(replaceResult(held, { source: 'one', text: NEWER, finds: [] })).toBe(false);
  const go = (back: boolean) => {
    goThroughSteps(held, back);
    correctPassages(held);
  };
  go(true);
  expect(said()).toBe(NEWER);
  for (const back of [true, false]) go(back);
  expect(said()).toBe(NEWER);
});
