// @vitest-environment jsdom
import { TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import type { MeasureRef, ReportTemplate } from '../../base/records/report.ts';
import { htmlOf, isSlot, textOf } from '../editor/markup.ts';
import { fileOf, newReport, type OpenReport, reportOfFile } from '../editor/openReport.ts';
import { addResult, replaceResult } from '../editor/results.ts';
import { readKeptDraft, withDraft, withoutDraft, writeDraft } from '../editor/savedDraft.ts';
import { change, goThroughSteps, openDocument, takeOver } from './changes.ts';
import { fieldsIn } from './fields.ts';
import { placeIn } from './records.ts';

/**
 * Holds the document of a report to its plain records. What is written through `change` must read
 * back as if the records themselves had been changed, and it must come back with undo and survive
 * the way through a file. Each test opens its own report from this template, lets drafts, program
 * results or another window change it, and compares texts, fields or the caret.
 */
const TEMPLATE: ReportTemplate = {
  id: 't',
  group: '',
  name: 't',
  sections: [
    { t: 'Печень', x: 'Не увеличена, размером ⟦145 мм⟧. Контуры ⟨ровные|неровные⟩.' },
    { t: 'Сосуды', x: 'Аорта не расширена.' },
    { t: 'Заключение', k: 'concl', x: 'Без патологии.' },
  ],
};

const opened = (report = newReport(TEMPLATE)) => openDocument('1', '1', report);
/**
 * The JSON round trip drops keys that are undefined, and `updated` is fixed, so only what a file
 * would say is compared.
 */
const plain = (report: OpenReport) => JSON.parse(JSON.stringify({ ...fileOf(report), updated: 0 }));

const SIZE = { tpl: ' мм', vals: [12], ref: { seriesUid: '1', marks: [] } as unknown as MeasureRef };
const AORTA = { source: 'aorta', text: 'Диаметр 48 мм.\nДлина 90 мм.', finds: [] };

test('a document says what was written into it, and undo brings back each step', () => {
  const held = opened();
  const steps: ((report: OpenReport) => void)[] = [
    ({ sections }) => Object.assign(sections[0]!, { said: 'Киста.<br>Очаг.', off: true, stays: { a: true } }),
    (report) => Object.assign(report, { raw: 'киста 5 мм\nотёк', voiceConflicts: [['а', 'б']] }),
    (report) =>
      Object.assign(
        report,
        withDraft(report.sections, readKeptDraft({ secs: { 0: 'Киста 5 мм.', 2: '' }, said: 'киста 5 мм' })),
      ),
    ({ sections }) => {
      for (const [i, text] of ['', 'Аорта 20 мм.', 'Киста.'].entries()) writeDraft(sections[i]!, text);
    },
    (report) => Object.assign(report, withoutDraft(report), { raw: '' }),
    ({ sections }) => sections.splice(1, 1),
    ({ sections }) => sections.splice(1, 0, { t: 'Новый', said: 'а', tpl: '', off: false }),
    (report) => Object.assign(report, newReport({ ...TEMPLATE, id: 'u', sections: TEMPLATE.sections.toReversed() })),
  ];
  const states = [plain(held.report)];
  for (const step of steps) {
    // `recordsOf` freezes a report, its section list and each section, while the steps assign and
    // splice. They need copies of all three.
    const wanted = { ...held.report, sections: held.report.sections.map((one) => ({ ...one })) };
    step(wanted);
    // Removing and inserting a section changes the number of nodes, so `align` replaces a range;
    // the last step keeps the number and is written text by text.
    change(held, step);
    expect(plain(held.report)).toEqual(plain(wanted));
    states.push(plain(held.report));
  }
  // The last state is the current one, so eight steps are undone through eight earlier states,
  // down to the untouched report.
  for (const state of states.toReversed().slice(1)) {
    expect(goThroughSteps(held, true)).toBe(true);
    expect(plain(held.report)).toEqual(state);
  }
});

test('what the program corrects is no step of the doctor, and stands in stored reports of every version', () => {
  const held = opened();
  addResult(held, AORTA, 1);
  change(held, ({ sections }) => Object.assign(sections[0]!, { said: 'Киста.' }));
  const newer = { ...AORTA, text: AORTA.text.replace('48', '50') };
  replaceResult(held, newer);
  // One undo takes back «Киста.», the doctor's last step, and leaves the 50 that the program wrote
  // after it.
  goThroughSteps(held, true);
  expect(held.report.sections.map(({ said }) => textOf(said))).toEqual(['', newer.text, '']);

  // An earlier version knows no marks of a source.
  const file = plain(held.report);
  for (const section of file.sections) section.said = section.said.replace(/<\/?span[^>]*>/g, '');
  const again = opened(reportOfFile(file)!);
  // The file says 50, so reading 48 afterwards shows that the passage was found without its span.
  replaceResult(again, AORTA);
  expect(textOf(again.report.sections[1]!.said)).toBe(AORTA.text);
});

test('a measured number stays measured in whatever is made of its sentence, and no other becomes one', () => {
  const report = newReport(TEMPLATE);
  report.sections[0]!.said = htmlOf(['Киста правой доли ', SIZE, '. Киста левой доли 12 мм.']);
  const held = opened(report);
  // Words count by their first five letters. The right lobe's new sentence shares «киста» and
  // «право» with the measured one, 2 of 3; the left lobe's shares only «киста», 1 of 3, which is
  // below `LEAST_SHARE`.
  const secs = { 0: 'В левой доле киста 12 мм.\nВ правой доле киста 12 мм.', 2: 'Киста правой доли 12 мм.' };
  change(held, (changed) => Object.assign(changed, withDraft(changed.sections, readKeptDraft({ secs }))));
  // In document order: the doctor's own words, now in `before`, then the draft of the same
  // section, then the conclusion. Slots without values are left out.
  expect(fieldsIn(held, isSlot).flatMap(({ value, section }) => (value.vals.length ? section : []))).toEqual([0, 0, 2]);
  expect(held.report.sections[0]!.said).toMatch(/^В левой доле киста 12 мм\.<br>В правой доле киста <span/);
  const again = opened(reportOfFile(plain(held.report))!);
  expect(plain(again.report)).toEqual(plain(held.report));
});

test.each([
  ['Очаг. Кис отёк.', 'Очаг. Кис'],
  ['Очаг. Выпот. Кис отёк.', 'Очаг. Выпот. Кис'],
])('the caret stays in the word that is being typed while another window makes it «%s»', (written, beforeCaret) => {
  const report = newReport(TEMPLATE);
  report.sections[0]!.said = 'Очаг. Кис';
  const held = opened(report);
  const { from, to } = placeIn(held.state.doc, 0, 'said')!;
  // The caret stands exactly where « отёк.» will be inserted. Plain mapping of a selection would
  // carry it behind the new words.
  held.state = held.state.apply(held.state.tr.setSelection(TextSelection.create(held.state.doc, to)));
  const other = held.report.sections.map((section, i) => (i ? section : { ...section, said: written }));
  takeOver(held, { ...held.report, sections: other });
  // `from` still holds, since nothing before this text changed. The caret moves from 9 characters
  // behind it to 16 in the second case, by the length of «Выпот. ».
  expect(held.state.selection.from).toBe(from + beforeCaret.length);
});
