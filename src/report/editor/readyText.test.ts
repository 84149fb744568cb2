// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportTemplate } from '../../base/records/report.ts';
import builtIn from '../templates/templates.json';
import { htmlOf, isSlot, piecesOf } from './markup.ts';
import { newReport } from './openReport.ts';
import { judgeTemplate, readyTextLeaving } from './readyText.ts';

// A finding would strike each of these sentences, but a measured number that the finding doesn't
// repeat keeps its sentence, and only the denial beside it is cut. In the first row « не
// расширена,» goes with its comma; in the third «, без дефектов» goes up to the full stop, which
// stays. «Структура однородная» has no number and is struck whole.
test.each([
  ['Брюшная аорта не расширена, диаметром ⟦18 мм⟧.', 'Брюшная аорта диаметром 50 мм.'],
  ['Не увеличена, размер доли ⟦145 мм⟧. Структура однородная.', 'Размер доли 50 мм.'],
  ['Общий проток диаметром ⟦5 мм⟧, без дефектов.', 'Общий проток диаметром 50 мм.'],
])('of «%s» the measured number stays beside a finding: "%s"', (x, expected) => {
  const template: ReportTemplate = { id: 'a', name: 'A', group: '', sections: [{ t: 'Сосуды', x }] };
  const report = newReport(template);
  const [section] = report.sections;
  // Puts 50 into the slot as if the doctor had measured it; an unmeasured slot would not save the
  // sentence.
  section!.tpl = htmlOf(piecesOf(section!.tpl).map((piece) => (isSlot(piece) ? { ...piece, vals: [50] } : piece)));
  // A function, because the report is changed between the two calls and has to be judged anew.
  const leaving = () => readyTextLeaving(judgeTemplate(report, template)[0]!);
  expect(leaving()).toBe(x.replace(/⟦.*⟧/, '50 мм'));
  section!.said = 'Расширение аневризматическое.';
  expect(leaving()).toBe(expected);
});

// «Обычных размеров» names no structure, so it speaks of the whole section and not of some other
// part of it. For advice that question isn't asked: whatever is said there replaces the ready
// text.
test.each([
  [{ t: 'Печень', x: 'Не увеличена.' }, 'Обычных размеров.'],
  [{ t: 'Рекомендации', k: 'rec', x: 'Консультация невролога.' } as const, 'Рекомендована консультация нейрохирурга.'],
])('what is said of a section takes the place of its ready text, be it normal or advice: %j', (section, said) => {
  const template: ReportTemplate = { id: 'a', name: 'A', group: '', sections: [section] };
  const report = newReport(template);
  report.sections[0]!.said = said;
  expect(judgeTemplate(report, template)[0]).toMatchObject([{ struck: true, because: said }]);
});

const [HEAD, STEM] = ['головной-мозг-норма', 'Ствол и мозжечок'];
// Ready text stays only beside a normal statement about a part that neither the title nor that
// ready sentence names, as with the auditory canals in the first row. Naming «ствол» too, naming
// no part, or telling of a finding such as «образование 9 мм» empties it. «Рёбра целы» removes
// what is ready on the bones and leaves the soft tissues.
test.each([
  [HEAD, STEM, 'Внутренние слуховые проходы симметричные.', 'Обычной формы, без очаговых изменений.'],
  [HEAD, STEM, 'Мостомозжечковые углы не изменены, ствол и мозжечок тоже.', ''],
  [HEAD, STEM, 'Без особенностей.', ''],
  [HEAD, STEM, 'В правом слуховом проходе образование 9 мм.', ''],
  ['суставы-коленный-сустав-артроз', 'Крестообразные связки', 'ПКС и ЗКС целые.', ''],
  ['малый-таз-мужской-норма', 'Предстательная железа', 'Простата без особенностей.', ''],
  ['кт-органы-грудной-клетки', 'Кости и мягкие ткани', 'Рёбра целы.', 'Мягкие ткани без особенностей.'],
  ['брюшная-полость-норма', 'Печень', 'Обычных размеров, структура однородная.', ''],
])(
  'in %s, beside «%s: %s» stands what is ready on the other parts of the section: "%s"',
  (id, where, said, expected) => {
    const template = (builtIn as ReportTemplate[]).find((one) => one.id === id)!;
    const report = newReport(template);
    const at = report.sections.findIndex(({ t }) => t === where);
    report.sections[at]!.said = said;
    expect(readyTextLeaving(judgeTemplate(report, template)[at]!)).toBe(expected);
  },
);

// A mention of another organ isn't enough to strike its sentences. In the last row the kidneys
// stand in advice, from which no findings are taken.
test.each([
  ['брюшная-полость-норма', 'Селезёнка', 'Селезёнка и почки не изменены.', 'Почки'],
  ['суставы-коленный-сустав-артроз', 'Медиальный мениск', 'Мениски целы.', 'Латеральный мениск'],
  ['брюшная-полость-норма', 'Рекомендации', 'УЗИ почек через год.', 'Почки'],
])('in %s, «%s: %s» leaves what is ready under «%s»', (id, where, said, other) => {
  const template = (builtIn as ReportTemplate[]).find((one) => one.id === id)!;
  const report = newReport(template);
  report.sections.find(({ t }) => t === where)!.said = said;
  const judged = judgeTemplate(report, template);
  expect(judged[report.sections.findIndex(({ t }) => t === other)]!.some(({ struck }) => struck)).toBe(false);
});

test('advice that nobody gave leaves only with the template of the doctor himself', () => {
  const template = (builtIn as ReportTemplate[]).find(({ id }) => id === 'мягкие-ткани-перианальная-область-свищ')!;
  const standsIn = (one: ReportTemplate, said: string) => {
    const report = newReport(one);
    report.sections.find(({ t }) => t === 'Свищевые ходы')!.said = said;
    return !judgeTemplate(report, one)[report.sections.findIndex(({ k }) => k === 'rec')]![0]!.struck;
  };
  expect(standsIn(template, '')).toBe(true);
  expect(standsIn(template, 'Транссфинктерный свищ.')).toBe(false);
  // With an own template a finding elsewhere isn't held against the advice, so only something said
  // in that section itself, or the doctor's decision, could strike it.
  expect(standsIn({ ...template, user: true }, 'Транссфинктерный свищ.')).toBe(true);
});

// The finding is told under C4-C5 only. For each other segment it is first reduced to what it
// tells of that level, and where nothing is left it can't deny anything: C5-C6 is named and loses
// its ready text, C6-C7 keeps it.
test('a finding on two levels takes the place of what both say ready', () => {
  const template = (builtIn as ReportTemplate[]).find(({ id }) => id === 'позвоночник-шейный-отдел')!;
  const report = newReport(template);
  report.sections.find(({ t }) => t === 'Сегмент C4-C5')!.said = 'Остеофиты C4-C5 и C5-C6 сужают канал до 7 мм.';
  const judged = judgeTemplate(report, template);
  const strikes = (level: string) => judged[report.sections.findIndex(({ t }) => t === level)]![0]!.struck;
  expect(['Сегмент C5-C6', 'Сегмент C6-C7'].map(strikes)).toEqual([true, false]);
});
