/*
 * Pins in tables how a radiology conclusion is found, offered or accepted, with Russian dictation
 * as input and the exact resulting text as expectation. One group cuts a conclusion out of what
 * was said, with or without the word «заключение»; another builds one from the texts of the
 * sections; the last lets a proposed wording through only if it agrees with the dictation. An
 * empty string or the unchanged dictation stands for refusal, and those rows matter as much as the
 * accepted ones. Nearly all groups share one list of section titles and address it by position.
 */
import { expect, test } from 'vitest';
import { ABDOMEN, requestFor, titled } from '../../../../test/drafting.ts';
import { conclusionEdit } from './conclusionEdit.ts';
import { conclusionRange, dictatedConclusion } from './dictated.ts';
import { briefImpression, impressionDraft } from './impressionDraft.ts';
import { verifiedBrief } from './verifiedBrief.ts';

/**
 * The numeric keys in the tables below and in WRITTEN are positions here: 0 is «Печень», 2 the
 * segment, 6 «Селезёнка». A title inserted in the middle shifts them all. The titles also end a
 * dictated conclusion, as «Печень.» and «левый сустав:» do in the next table.
 */
const SECTIONS = titled('Печень', 'Почки', 'Сегмент L4-L5', 'Сравнение', 'Левый сустав', 'Заключение', 'Селезёнка');

// Of two headings the last wins. A dash after the heading is skipped unless a digit follows, so
// «-40 HU» keeps its minus. Line breaks are breaths: «для оценки…» moves to the advice behind it,
// but «для саркоидоза» stays with «типичные», whose ending marks it as unfinished.
test.each([
  ['Заключение: грыжа L4-L5. Рекомендации: консультация', 'Грыжа L4-L5.'],
  ['размер два см. Заключение: киста', 'Киста.'],
  ['Заключение очаг. Заключение — киста. Печень. Без особенностей', 'Киста.'],
  ['заключение киста, левый сустав: норма', 'Киста.'],
  ['заключение -40 HU', '-40 HU.'],
  ['см. заключение МРТ от мая', ''],
  ['прочитано предыдущее заключение коллег', ''],
  ['Заключение пока не диктую, потом', ''],
  ['заключение: оставьте пустым', ''],
  ['заключение: по предыдущему', ''],
  ['заключение левый яичник киста 34 мм', 'Левый яичник: киста 34 мм.'],
  ['заключение холедохолитиаз\nконкремент 7 мм', 'Холедохолитиаз.\nКонкремент 7 мм.'],
  ['заключение одним словом, гонартроз 3 степени', 'Гонартроз 3 степени.'],
  [
    'заключение перелом L1\nдля оценки спинного мозга и связок советую мрт',
    'Перелом L1.\nДля оценки спинного мозга и связок советую мрт.',
  ],
  [
    'заключение гидронефроз слева\nпри нарастании болей\nповторить кт',
    'Гидронефроз слева.\nПри нарастании болей повторить кт.',
  ],
  [
    'заключение изменения типичные\nдля саркоидоза\nконсультация пульмонолога',
    'Изменения, типичные для саркоидоза.\nКонсультация пульмонолога.',
  ],
  [
    'заключение метастазы в лимфоузлы средостения левое лёгкое\nправый надпочечник\nасцит',
    'Метастазы в лимфоузлы средостения, левое лёгкое, правый надпочечник.\nАсцит.',
  ],
])('dictatedConclusion: %s', (said, conclusion) => expect(dictatedConclusion(said, SECTIONS)).toBe(conclusion));

test('the range ends where the next section begins', () => {
  const said = 'Киста. Заключение: киста. Рекомендации: контроль';
  // The range starts at the heading word itself, at 7, and ends at 25, before the blank that leads
  // to «Рекомендации». No sections are passed, so only the built-in headings can stop it.
  const { start, end } = conclusionRange(said)!;
  expect(said.slice(start, end)).toBe('Заключение: киста.');
});

// Segments rank before organs, and remarks such as «Сравнение» come last and never make a
// conclusion alone. One doubtful section empties the whole offer, not just its own line: «Киста.»
// under the liver is lost with it.
test.each<[string, Record<number, string>, string]>([
  [
    'segments first, remarks last, norm left out',
    {
      0: 'Печень не увеличена. Определяется киста 12 мм.',
      1: 'Без особенностей.',
      2: 'Грыжа 4 мм',
      3: 'Без динамики.',
    },
    'L4-L5: грыжа 4 мм.\nПечень: киста 12 мм.\nБез динамики.',
  ],
  ['the side that only the title names', { 4: 'Диск смещён.' }, 'Левый сустав: диск смещён.'],
  ['remarks alone', { 3: 'Без динамики.' }, ''],
  ['an unresolved correction', { 0: 'Киста 12 мм, точнее 15 мм', 2: 'Грыжа.' }, ''],
  ['another level than the title', { 0: 'Киста.', 2: 'L5-S1: протрузия' }, ''],
  ['another side than the title', { 0: 'Киста.', 4: 'Выпот справа.' }, ''],
])('impressionDraft: %s', (_, secs, offer) => {
  expect(impressionDraft(SECTIONS, secs, ['киста'])).toBe(offer);
  // The same findings give nothing once a speech part mentions the conclusion in any way, even to
  // decline it.
  expect(impressionDraft(SECTIONS, secs, ['киста', 'без заключения'])).toBe('');
});

// The title goes in front only where the finding doesn't tell its place: a stone of 8 mm may lie
// in many organs, a fifth rib can't.
test.each([
  ['Кости и мягкие ткани', 'Перелом пятого ребра слева.', 'Перелом пятого ребра слева.'],
  ['Почки', 'Гидронефроз справа.', 'Гидронефроз справа.'],
  ['Жёлчный пузырь', 'Конкремент 8 мм.', 'Жёлчный пузырь: конкремент 8 мм.'],
  ['Печень', 'Киста 12 мм.', 'Печень: киста 12 мм.'],
])('under «%s» «%s» is concluded as «%s»', (title, text, offer) => {
  // The text is passed as speech too, so it can't be discarded as one of the template's own
  // sentences.
  const { sections } = requestFor(ABDOMEN, text);
  expect(impressionDraft(sections, { [sections.findIndex(({ t }) => t === title)]: text }, [text])).toBe(offer);
});

// Both sections rank alike in impressionDraft, so only gravity puts the rupture before the cyst.
// The second case has 22 words of three or more letters in its findings, above the limit of 20.
test.each([
  [{ 0: 'Киста 12 мм.', 6: 'Разрыв 3 см.' }, 'Селезёнка: разрыв 3 см.\nПечень: киста 12 мм.'],
  [
    {
      0: 'В седьмом сегменте у капсулы киста 12 мм с тонкой перегородкой и ровными контурами.',
      6: 'Разрыв верхнего полюса длиной 3 см, вокруг него скопление крови, которое распространяется вдоль левого бокового канала.',
    },
    '',
  ],
])('a conclusion is offered while it is short, the gravest finding first: %j', (secs, offer) => {
  expect(briefImpression(SECTIONS, secs, ['киста'])).toBe(offer);
});

// Nobody says «заключение» here, so the start is scored from the last remark backwards. Closing
// advice adds 3 to the score; «справа… слева…» counts as a description going on.
test.each([
  [
    'отёк крестца\nкартина перелома крестца\nлучевой проктит\nрекомендован контроль',
    'картина перелома крестца\nлучевой проктит',
  ],
  [
    'на L5-S1 грыжа 6 мм слева\nкорешок S1 оттеснён\nна L4-L5 протрузия 3 мм\nитак, грыжа L5-S1 с компрессией корешка\nпротрузия L4-L5',
    'итак, грыжа L5-S1 с компрессией корешка\nпротрузия L4-L5',
  ],
  [
    'в желчном пузыре камни до 9 мм\nстенка 2 мм\nпочки без особенностей желчнокаменная болезнь\nжировой гепатоз\nрекомендована консультация',
    'желчнокаменная болезнь\nжировой гепатоз',
  ],
  ['справа вывих диска без репозиции\nслева вывих диска с репозицией', undefined],
  ['гонартроз\nразрыв медиального мениска\nсиновит\nкиста Бейкера', undefined],
  ['картина гепатоза\nпечень увеличена', undefined],
  ['уплотнение слева\nкартина пневмонии\nсердце увеличено', undefined],
])('«%s» concludes without the word', (said, conclusion) => {
  // Advice stays in the range, since only «рекомендации» as a heading ends it; it is cut off here
  // to compare the diagnoses alone. With no conclusion the whole chain yields undefined.
  expect(conclusionRange(said)?.text.replace(/\nрекоменд.*/, '')).toBe(conclusion);
});

// Vitest passes this only while the expectation fails; once the output matches, the test turns red
// and should become a plain one.
test.fails('a conclusion gets no comma before what it says', () => {
  const said = 'заключение очаги в белом веществе\nдля демиелинизации нехарактерны';
  expect(dictatedConclusion(said, SECTIONS)).toBe('Очаги в белом веществе для демиелинизации нехарактерны.');
});

test.fails('what was found last in a region may look like a conclusion', () => {
  const said =
    'складка утолщена\nподскладочный отдел свободен\nлимфоузел 17 мм\nсонные артерии проходимы\nв верхушках легких фиброзные тяжи очагов нет\nшейный отдел позвоночника остеохондроз';
  expect(conclusionRange(said)).toBeUndefined();
});

// Tokens under four letters, with a digit, or naming a side must match exactly, so «мм» never
// becomes «см». Added colons and commas are no tokens and don't count as changes.
test.each([
  ['обсцесс печени', 'абсцесс печени', true],
  ['эль четыре пять грыжа диска', 'L4-L5: грыжа диска', true],
  ['лейкоареоз фазекас два', 'лейкоареоз, Fazekas 2', true],
  ['киста правой почки 12 мм', 'киста левой почки 12 мм', false],
  ['киста правой почки 12 мм', 'киста правой почки 15 мм', false],
  ['киста правой почки 12 мм', 'киста правой почки 12 см', false],
  ['киста Bosniak II', 'киста Bosniak III', false],
  ['гиперинтенсивный очаг', 'гипоинтенсивный очаг', false],
  ['подозрение на кисту', 'киста', false],
  ['киста не выявлена', 'киста выявлена', false],
])('conclusionEdit: %s → %s', (dictated, edited, taken) => {
  const finished = `${edited[0]!.toUpperCase()}${edited.slice(1)}.`;
  // A refused edit returns the dictated words untouched, without capital or full stop.
  expect(conclusionEdit(dictated, edited)).toBe(taken ? finished : dictated);
});

const SAID = 'В седьмом сегменте печени киста размером 12 мм. Почки не увеличены. Селезенка 12 на 5 см.';
const WRITTEN = {
  0: 'В S7 печени определяется киста размером 12 мм.',
  1: 'Почки не увеличены.',
  6: 'Селезенка 12 × 5 см.',
};

// The spleen's size is merely left out of the first result, while an invented or normal line
// rejects the whole proposal, cyst included. The last four rows keep the proposal and change only
// what was heard.
test.each<[string, string, { said?: string; alt?: string }, string]>([
  ['one finding in another order', '- киста S7 печени\nСелезенка 12 × 5 см', {}, 'Киста S7 печени.'],
  ['another size', 'Киста S7 печени 15 мм', {}, ''],
  ['one invented line', 'Киста S7 печени\nГепатоз', {}, ''],
  ['plain norm', 'Киста S7 печени\nПочки не увеличены', {}, ''],
  ['two findings behind one line', 'Киста S7 печени', { said: `${SAID} Киста S7 печени размером 5 мм.` }, ''],
  ['a finding of the history', 'Киста S7 печени', { said: `Показания: боли. ${SAID}` }, ''],
  ['a correction', 'Киста S7 печени', { said: `${SAID} Поправка.` }, ''],
  ['a transcript that heard otherwise', 'Киста S7 печени', { alt: SAID.replace('12 мм', '20 мм') }, ''],
])('verifiedBrief: %s', (_, proposed, { said = SAID, alt }, brief) => {
  expect(verifiedBrief(proposed, WRITTEN, SECTIONS, said, alt)).toBe(brief);
});
