// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportSection } from '../../base/records/report.ts';
import { previewText } from '../cloud/previewText.ts';
import { takePhrase } from '../dictation/intake.ts';
import { htmlOf } from '../editor/markup.ts';
import { newReport, noVoice, type OpenReport } from '../editor/openReport.ts';
import { draftTexts, readKeptDraft, withDraft, writeDraft } from '../editor/savedDraft.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { conclude } from './conclusion.ts';
import { canReword, reviewOf, swapVariant } from './keptDraft.ts';
import { mergeAnswer } from './merge.ts';
import { correctionsLeftOpen, questionBefore } from './questions.ts';

/**
 * Builds a report around a stored draft. The draft goes through `readKeptDraft`, so a case can
 * name only the fields that it is about.
 */
const reviewed = (sections: ReportSection[], draft: object): OpenReport => ({
  ...newReport(),
  ...withDraft(sections, readKeptDraft(draft)),
});
const empty = (t: string) => ({ t, said: '', tpl: '', off: false });

// Columns: name, conclusion so far, marks on its section, whether the answer's conclusion was
// generated, and the expected text. `impressionInput` alone marks an untouched offer; without it
// the text counts as the doctor's own.
test.each<[string, string, Partial<ReportSection>, boolean, string]>([
  ['a generated one leaves a typed one', 'Стеатоз.', {}, true, 'Стеатоз.'],
  [
    'a generated one leaves an edited one',
    'Стеатоз.',
    { impressionInput: 'old', impressionEdited: true },
    true,
    'Стеатоз.',
  ],
  ['an untouched offer is replaced', 'Стеатоз.', { impressionInput: 'old' }, true, 'Киста.'],
  ['a dictated one is added', 'Стеатоз.', {}, false, 'Стеатоз.\nКиста.'],
  ['a dictated one is not added twice', 'Киста.\nСтеатоз.', {}, false, 'Киста.\nСтеатоз.'],
  ['a dictated one replaces what it denies', 'Патологии не выявлено. Стеатоз.', {}, false, 'Стеатоз.\nКиста.'],
])('the conclusion: %s', (_name, own, marks, generated, wanted) => {
  const sections = [{ t: 'Заключение', k: 'concl' as const, said: own, tpl: '', off: false, ...marks }];
  // When `generated` is false the spread adds nothing, so the flag is absent rather than false.
  const answer = { secs: { 0: 'Киста.' }, unclear: [], ...(generated && { generatedConclusion: true as const }) };
  const report = { ...newReport(), sections, raw: 'киста' };
  mergeAnswer(report, answer, 'киста');
  expect(draftTexts(report)[0]).toBe(wanted);
});

// The answer holds the section's old text, the 14 mm cyst once more and a new 9 mm finding. Only
// the last may be added to the two sentences that stood there.
test('a phrase that was dictated once more does not stand twice', () => {
  const own = 'Печень не увеличена. Киста 14 мм.';
  const sections = [{ t: 'Печень', said: own, tpl: '', off: true }];
  const raw = 'киста 14 мм\nгемангиома 9 мм';
  const answer = { secs: { 0: `${own}\nКиста 14 мм.\nГемангиома 9 мм.` }, unclear: [] };
  const report = { ...newReport(), sections, raw };
  mergeAnswer(report, answer, raw);
  expect(draftTexts(report)[0]).toBe(`${own}\nГемангиома 9 мм.`);
});

// The answer speaks only of section 1. Section 0 has to keep its markup, which plain text could
// not restore, so `said` is compared and not the visible text.
test('what an analysis program put into a draft keeps its source when the draft is extended', () => {
  const text = 'Диаметр 48 мм.';
  const markup = { 0: htmlOf([{ source: 'aorta', given: text, text }]) };
  const report = reviewed(['Аорта', 'Печень'].map(empty), { secs: { 0: text }, markup });
  mergeAnswer(report, { secs: { 1: 'Киста.' }, unclear: [] }, 'киста');
  expect(report.sections.map(({ said }) => said)).toEqual([markup[0], 'Киста.']);
});

test('a swap changes only the doubted words, and a second one brings them back', () => {
  // «6 см» occurs three times, once inside «16 см». Only the sentence in `in` tells which one is
  // meant, so a plain search for the first match would change the wrong number.
  const doubts = [{ to: 0, text: '6 см', maybe: '6 мм', in: 'Экструзия 6 см.' }];
  const report = reviewed([empty('Диски')], { secs: { 0: 'Киста 16 см. Очаг 6 см. Экструзия 6 см.' }, doubts });
  // The swap changes the report in place, so the comparison at the end needs a deep copy.
  const before = structuredClone(report);
  swapVariant(report, report.asm!.doubts[0]!);
  expect(draftTexts(report)[0]).toBe('Киста 16 см. Очаг 6 см. Экструзия 6 мм.');
  // The doubt is read from the report again, since the first swap may have changed or replaced it.
  swapVariant(report, report.asm!.doubts[0]!);
  expect(report).toEqual(before);
});

// Follows one number through the conclusion: 14 at first, 41 after a swap. Once the conclusion is
// the doctor's own, the swap back to 14 must leave it alone.
test('a checked draft is concluded anew with each change, until the doctor writes there himself', () => {
  const sections = [empty('Печень'), { ...empty('Заключение'), k: 'concl' as const }];
  const report = { ...newReport(), sections, raw: 'киста 14 мм' };
  const doubts = [{ to: 0, text: '14 мм', maybe: '41 мм', heard: '', why: 'число', in: 'Киста 14 мм.' }];
  mergeAnswer(report, { secs: { 0: 'Киста 14 мм.' }, unclear: [], checked: true, doubts }, report.raw);
  const concluded = () => {
    conclude(report);
    return draftTexts(report)[1];
  };
  expect(concluded()).toContain('14 мм');
  swapVariant(report, report.asm!.doubts[0]!);
  expect(concluded()).toContain('41 мм');
  // Stands for typing by hand: the text alone would not do, as `impressionEdited` is what marks it
  // as the doctor's.
  Object.assign(report.sections[1]!, { said: 'Простая киста.', impressionEdited: true });
  swapVariant(report, report.asm!.doubts[0]!);
  expect(concluded()).toBe('Простая киста.');
});

// The sentence has to fill a line by itself, and only one such line may exist. Two equal lines
// leave open which is meant, and in the last case the sentence shares its line with another.
test.each([
  ['Очаг.\nКиста.', true],
  ['Киста.\nКиста.', false],
  ['Очаг. Киста.', false],
])('a rewording of one whole line in %j applies: %s', (text, applies) => {
  expect(canReword(reviewed([empty('Печень')], { secs: { 0: text } }), { to: 0, was: 'Киста.', now: 'Кисты.' })).toBe(
    applies,
  );
});

test('what the doctor types into a draft raises no warning, also after an addition', () => {
  const template = { id: 't', group: '', name: '', sections: [{ t: 'Печень', x: 'Не увеличена.' }] };
  // `panel` is shared by the whole module, so these templates stay set for the tests that follow.
  panel.templates = [template];
  const merged = (before: OpenReport, text: string, written: string) => {
    // Dictation grows: what the draft already covers comes first, then the new phrase. The
    // sections are cloned below, so the earlier report stays as it was.
    const raw = [before.asm?.said, text].filter(Boolean).join('\n');
    const report = { ...before, sections: structuredClone(before.sections), raw };
    mergeAnswer(report, { secs: { 0: written }, unclear: [] }, text);
    return report;
  };
  const report = merged(newReport(template), 'киста 14 мм', 'Киста 14 мм.');
  // The 10 was never dictated. It must not show up in `extra`, because the doctor typed it.
  const typed = 'Простая киста 14 мм, ранее 10 мм.';
  writeDraft(report.sections[0]!, typed);
  expect(reviewOf(report)).toMatchObject({ meaning: false, extra: [], made: [] });
  // The answer repeats the typed sentence, so its 10 now comes back by way of a merge and still
  // has to count as the doctor's.
  const longer = merged(report, 'гемангиома 20 мм', `${typed} Гемангиома 20 мм.`);
  expect(reviewOf(longer)).toMatchObject({ meaning: false, extra: [], made: [] });
  // The counterpart: here the 41 comes from the answer while 14 was dictated, so the warning must
  // appear.
  const wrong = merged(newReport(template), 'киста 14 мм', 'Киста 41 мм.');
  expect(reviewOf(wrong)).toMatchObject({ meaning: true, extra: [41] });
});

test('the other transcripts grow with the dictation, and are given up when too long', () => {
  const held = { report: newReport(), voice: { ...noVoice(), raw: '' } };
  // Plays the part of the editor and appends each phrase to the report's raw text.
  const heard = (text: string) => {
    held.report.raw = `${held.report.raw} ${text}`.trim();
  };
  takePhrase(held, { text: 'киста', alt: 'кисть', third: '' }, heard, '');
  takePhrase(held, { text: 'слева', alt: '', third: 'справа' }, heard, '');
  // Where a phrase has no other reading, its main text fills the gap: `alt` is empty for the
  // second phrase, so «слева» follows «кисть».
  expect(held.voice).toMatchObject({ raw: 'киста слева', alt: 'кисть слева', third: 'киста справа' });
  takePhrase(held, { text: 'да', alt: 'а'.repeat(9000), third: '' }, heard, '');
  // All transcripts are emptied, not just the one that grew too long, and the flag records why.
  expect(held.voice).toEqual({ ...noVoice(), alternatesOverflow: true });
});

// The numbered list is used only if it shows everything. The extra `to` would be lost in it, so
// the second request appears as it is sent.
test('the preview hides nothing of what is sent', () => {
  const more = '{"phrases":[{"id":1,"text":"Киста","to":2}]}';
  expect(previewText({ user: '{"phrases":[{"id":1,"text":"Киста"}]}', source: 'sections' })).toBe('1. Киста');
  expect(previewText({ user: more, source: 'sections' })).toBe(more);
});

const DOUBT = { to: 0, text: '14 мм', maybe: '41 мм', heard: '', why: 'число', in: 'Киста 14 мм.' };
/**
 * Parts of the two sentences that `correctionsLeftOpen` returns: the request and the quoted text.
 */
const MISSING = ['не хватает размера', 'Выпот ___ мм.'];

// A point of attention that the quoted correction already contains asks for no comparison, despite
// its different case and full stop. «Киста почки» is quoted nowhere, so it does. With a doubted
// number as well, both are asked, the size first.
test.each([
  ['a missing size', 'Выпот ___ мм.', { attention: ['выпот ___ мм'] }, MISSING],
  ['a missing size that was typed into a section', 'Выпот ___ мм.', {}, MISSING],
  ['a sentence to compare', 'Киста почки.', { attention: ['киста почки'] }, ['Сверьте черновик']],
  ['a missing size and a doubted number', 'Киста 14 мм. Выпот ___ мм.', { doubts: [DOUBT] }, [...MISSING, 'Сверьте']],
])('before a draft is accepted the doctor is asked about %s', (_name, text, draft, wanted) => {
  const report = reviewed([empty('Печень')], { secs: { 0: text }, ...draft });
  const held = { report } as StudyReport;
  // For a missing size alone, `questionBefore` returns a question without sentences, so just the
  // two from the corrections remain.
  const sentences = [...correctionsLeftOpen(held, report), ...questionBefore(held, 'accept')!.sentences];
  expect(sentences).toEqual(wanted.map((part) => expect.stringContaining(part)));
});
