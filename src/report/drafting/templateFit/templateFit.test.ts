/*
 * Follows a draft from the prompt to the checked answer: which standard wordings are offered, how
 * the user message is laid out, and what of the model's JSON gets into the draft. The message and
 * answer tests share SECTIONS. Sections are numbered from 1 in the message and the answer but
 * keyed from 0 in secs.
 */
import { expect, test } from 'vitest';
import { titled } from '../../../../test/drafting.ts';
import { checkDraft } from './checkDraft.ts';
import { draftMessages } from './draftMessages.ts';
import { stdFor } from './stdFor.ts';

const SECTIONS = titled('Печень', 'Заключение', 'Селезёнка', 'Рекомендации');
// The answer tests need both values: text that merely repeats the example size or the hint must
// count as nothing new.
Object.assign(SECTIONS[0]!, { x: 'Размер {145 мм}.', hint: 'Очаги' });

// In the fourth row the grade stands six tokens before the structure, out of the reach of four. In
// the last, one 2 stands before «модик» although after is set, and 20 is not the whole token 2.
test.each([
  ['выраженный стеноз канала', ['severe']],
  ['выраженный фораминальный стеноз', []],
  ['не выраженный стеноз', []],
  ['выраженный отёк костного мозга без всякого стеноза', []],
  ['модик два, стеноз выражен', ['severe', 'modic']],
  ['два модик, модик 20', []],
])('stdFor: %s', (said, ids) => {
  const common = { name: '', text: '' };
  // The stems of neck equal those of severe, so its absence from the results shows that the
  // template name is checked as well.
  const std = [
    { ...common, id: 'severe', at: ['стеноз'], with: ['выраж'], far: ['фораминальн'], no: ['не'] },
    { ...common, id: 'modic', at: ['модик'], with: ['2'], after: true },
    { ...common, id: 'neck', at: ['стеноз'], with: ['выраж'], only: ['шейный'] },
  ];
  const region = { region: 'spine', name: '', groups: [], pathologies: [], std };
  expect(stdFor(region, 'Поясничный', said).map(({ id }) => id)).toEqual(ids);
});

test('the user message numbers the sections and hints where a phrase goes', () => {
  const said = 'Печень: киста. Заключение: киста в сегменте печени.';
  const subject = { tplName: 'норма', modality: 'КТ', group: '', sections: SECTIONS.slice(0, 2), said, alt: 'иначе' };
  const [, { content }] = draftMessages(subject, [{ id: 'a', name: 'Имя', text: 'Текст.' }]);
  // The hint pattern is anchored after one phrase, so the sentence for the conclusion must get no
  // hint.
  expect(content.split('\n\n')).toEqual([
    'ИССЛЕДОВАНИЕ: КТ. ШАБЛОН «норма»:',
    '[1] Печень\nТекст шаблона: Размер {145 мм}.\nОриентир раздела: Очаги',
    '[2] Заключение (заключение)\n(пусто)',
    'СТАНДАРТНЫЕ ФОРМУЛИРОВКИ:\nИмя: Текст.',
    expect.stringMatching(/^СЛОВАРЬ: киста/),
    'ВТОРОЕ РАСПОЗНАВАНИЕ:\nиначе',
    expect.stringMatching(/^Ориентиры по разделам\..*\n«Печень: киста» → \[1\]$/),
    `ДИКТОВКА ВРАЧА:\n${said}`,
  ]);
});

const check = (answer: object, said: string) => checkDraft(JSON.stringify(answer), SECTIONS, said, {});

test('entries that bring nothing, or name no section of the description, are skipped', () => {
  // In turn: the template's sentence without its braces, the hint, the conclusion, the placeholder
  // for an empty section, a number beyond the four sections, and a text that is no string.
  const texts = [
    [1, 'Размер 145 мм.'],
    [1, 'Очаги'],
    [2, 'Киста.'],
    [3, '(пусто)'],
    [9, 'Киста.'],
    [1, 5],
  ];
  expect(check({ sections: [null, ...texts.map(([n, text]) => ({ n, text }))] }, 'киста')).toBeNull();
  expect(checkDraft('Не могу помочь', SECTIONS, 'киста', {})).toBeNull();
});

test('the model’s own questions and its own spleen index never enter the draft', () => {
  const said = 'Киста печени. Селезёнка 12 на 5 на 4 см. Посчитай индекс селезёнки. Рекомендации контроль.';
  const sections = [
    { n: 1, text: 'Киста печени. Уточните размер. Гемангиома? Есть ли перегородки?' },
    { n: 3, text: 'Селезёнка 12 × 5 × 4 см, селезёночный индекс 35,6 куб. см.' },
  ];
  const draft = check({ sections, rec: 'Контроль.', concl: 'Киста печени' }, said)!;
  // The spleen index is 12 × 5 × 4 = 240 from the dictated sizes, not the model's 35,6. Key 1 is
  // filled from concl and key 3 from rec.
  expect(draft.secs).toEqual({
    0: 'Киста печени.',
    1: 'Киста печени.',
    2: 'Селезёнка 12 × 5 × 4 см. Селезёночный индекс 240 см³.',
    3: 'Контроль.',
  });
  expect(draft).toMatchObject({ generatedConclusion: true, warn: { extra: [] } });
  // A question stays when the doctor dictated it.
  expect(check({ sections }, 'Киста печени. Гемангиома?')?.secs[0]).toBe('Киста печени. Гемангиома?');
});
