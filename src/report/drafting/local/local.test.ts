/*
 * Feeds dictated Russian text through `plan`, and typed rows through `fromSections` and
 * `assemble`, and compares the outcome with what a reader of the report would see. Items carry
 * only an index `to`, so most cases turn it back into the section's title, looked up in the same
 * sections that were planned. The template decides which sections exist, and the same words may
 * land elsewhere under another one. Cases on `plan` come first: placing, names and sides carried
 * on, advice, and diagnoses added to the conclusion. The last ones check how a model's edits and
 * known mishearings are applied, offered or refused.
 */
import { expect, test } from 'vitest';
import { ABDOMEN, LUMBAR, requestFor, titled } from '../../../../test/drafting.ts';
import { alsoConcluded } from '../conclusion/dictated.ts';
import { assemble } from './assemble.ts';
import { fromSections, plan } from './plan.ts';

/**
 * This template has a section for each meniscus, so one phrase about both has to come out as two
 * items.
 */
const KNEE = 'суставы-коленный-сустав-артроз';
const JAW = 'суставы-внчс-норма';

/** The title that each phrase goes to, in the order placed, and then "?" for each unclear one. */
test.each<[string, string, string[]]>([
  [LUMBAR, 'грыжа диска L4-L5 с компрессией корешка L5 и стенозом позвоночного канала', ['Сегмент L4-L5']],
  [LUMBAR, 'Протрузия L4-L5 3 мм, L5-S1 4 мм', ['Межпозвонковые диски']],
  [LUMBAR, 'L3-L4 и L4-L5 без грыж', ['Межпозвонковые диски']],
  [LUMBAR, 'Протрузия L3-L4 Определяется грыжа L5-S1', ['Сегмент L3-L4', 'Сегмент L5-S1']],
  [ABDOMEN, 'Печень: киста. Контуры ровные. Почки в норме. Конкрементов нет.', ['Печень', 'Печень', 'Почки', 'Почки']],
  [ABDOMEN, 'Печень: киста. Селезёнка не увеличена, почки тоже.', ['Печень', 'Селезёнка']],
  [KNEE, 'разрыв медиального мениска, латеральный не изменён', ['Медиальный мениск', 'Латеральный мениск']],
  [JAW, 'слева анкилоз. движений нет', ['Левый сустав', 'Левый сустав']],
  [ABDOMEN, 'киста печени 12 мм\nрекомендована консультация хирурга', ['Печень', 'Рекомендации']],
  [ABDOMEN, 'киста печени 12 мм узи почек через 6 недель', ['Печень', 'Рекомендации']],
  [ABDOMEN, 'заключение киста печени\nконтроль через год', ['Заключение', 'Рекомендации']],
  [ABDOMEN, 'заключение метастаз печени\nКТ органов грудной клетки', ['Заключение', 'Рекомендации']],
  // Without its word, but said last
  [ABDOMEN, 'киста печени\nзаключение киста печени показано узи через год', ['Печень', 'Заключение', 'Рекомендации']],
  [
    ABDOMEN,
    'печень бугристая\nселезёнка увеличена\nМР-картина цирроза\nконсультация гепатолога',
    ['Печень', 'Селезёнка', 'Заключение', 'Рекомендации'],
  ],
  [ABDOMEN, 'печень бугристая\nкартина цирроза\nпочки увеличены', ['Печень', 'Печень', 'Почки']],
  [ABDOMEN, 'печень бугристая\nМР-картина цирроза\nконсультация гепатолога', ['Печень', 'Заключение', 'Рекомендации']],
  [ABDOMEN, 'почка увеличена\nМР-картина опухоли\nконсультация онколога', ['Почки', 'Заключение', 'Рекомендации']],
  [ABDOMEN, 'рекомендована консультация онколога\nКТ органов грудной клетки', ['Рекомендации', 'Рекомендации']],
  [ABDOMEN, 'печень не увеличена\nподождите минутку\nселезёнка 120 мм', ['Печень', 'Селезёнка', '?']],
  [KNEE, 'мрт правого коленного сустава\nвыпот', ['Полость сустава']],
  [ABDOMEN, 'Заключение: не диктую.', []],
  [ABDOMEN, 'Заключение киста. Почки: увеличены. Заключение очаг. Печень: очаг.', ['Почки', 'Заключение', 'Печень']],
])('%s: %s', (template, said, places) => {
  // Unclear phrases are kept in a list of their own, so «?» stands at the end whenever it was
  // said: «подождите минутку» comes before the spleen in the dictation and behind it here.
  const { sections } = requestFor(template, said);
  const { items, unclear } = plan(sections, said);
  expect([...items.map(({ to }) => sections[to]!.t), ...unclear.map(() => '?')]).toEqual(places);
});

// A predicate follows the name after a space, anything else after a colon. The name is dropped
// where the next line repeats it or names another organ, and a leading «она» goes because the name
// takes its place.
test.each([
  ['Правая почка:\nкиста 22 мм', 'Правая почка: киста 22 мм'],
  ['Правая почка:\nувеличена', 'Правая почка увеличена'],
  ['Правая почка:\nв правой почке киста', 'в правой почке киста'],
  ['Правая почка:\nселезёнка увеличена', 'селезёнка увеличена'],
  ['Холедох:\nрасширен', 'Холедох расширен'],
  ['Левая почка:\nона увеличена', 'Левая почка увеличена'],
])('what was named by itself is what comes next spoken of: %s', (said, text) => {
  // The whole list is compared, so a name left over as an item of its own would fail as well.
  expect(plan(requestFor(ABDOMEN, said).sections, said).items.map((item) => item.text)).toEqual([text]);
});

// In a study of both hips a side is written before later remarks in sections not yet told of since
// it was named. «Левый сустав:» opens «Кости», so «хрящ истончён» in the next section gets
// «слева». A plural such as «суставные губы» means both joints and ends the side. A joint named on
// a line by itself clears the sections told of, which is why «головка круглая» gets «слева»
// although «Кости» was already used for the right.
test.each([
  [KNEE, 'Надколенник:\nхрящ истончён', ['Надколенник и разгибательный аппарат: хрящ истончён']],
  [
    ABDOMEN,
    'рекомендации\nмрт печени с контрастом\nкт лёгких',
    ['Рекомендации: МРТ печени с контрастом', 'Рекомендации: КТ лёгких'],
  ],
  [
    'суставы-тазобедренные-суставы-артроз',
    'Левый сустав:\nв головке киста 6 мм\nхрящ истончён\nсуставные губы целы',
    [
      'Кости: Левый сустав: в головке киста 6 мм',
      'Суставной хрящ: слева хрящ истончён',
      'Вертлужная губа: суставные губы целы',
    ],
  ],
  [
    'суставы-тазобедренные-суставы-артроз',
    'справа в головке бедра некроз\nв суставе выпот\nлевый тазобедренный сустав\nголовка круглая\nвыпота нет\nсуставные щели не сужены',
    [
      'Кости: справа в головке бедра некроз',
      'Полость сустава: справа в суставе выпот',
      'Кости: слева головка круглая',
      'Полость сустава: слева выпота нет',
      'Суставной хрящ: суставные щели не сужены',
    ],
  ],
])('%s: what was turned to holds', (template, said, placed) => {
  const { sections } = requestFor(template, said);
  expect(plan(sections, said).items.map(({ to, text }) => `${sections[to]!.t}: ${text}`)).toEqual(placed);
});

// The line break decides in the first two cases: «контроль через 3 месяца» in one breath with
// «очаг S5» stays with that diagnosis, on its own line it becomes advice. A consultation moves out
// even from between two diagnoses, while «следующий контроль» there stays in its place.
test.each([
  [
    'цирроз\nкиста почки\nочаг S5 контроль через 3 месяца',
    ['Заключение: Цирроз.\nКиста почки.\nОчаг S5, контроль через 3 месяца.'],
  ],
  [
    'цирроз\nкиста почки\nочаг S5\nконтроль через 3 месяца',
    ['Заключение: Цирроз.\nКиста почки.\nОчаг S5.', 'Рекомендации: Контроль через 3 месяца.'],
  ],
  [
    'очаг лёгкого\nконсультация торакального онколога\nэмфизема',
    ['Заключение: Очаг лёгкого.\nЭмфизема.', 'Рекомендации: Консультация торакального онколога.'],
  ],
  [
    'очаги обоих легких без динамики\nследующий контроль через 2 года\nгрыжа пищеводного отверстия диафрагмы',
    [
      'Заключение: Очаги обоих легких без динамики.\nСледующий контроль через 2 года.\nГрыжа пищеводного отверстия диафрагмы.',
    ],
  ],
  ['разрыв селезёнки\nдежурному хирургу сообщил', ['Заключение: Разрыв селезёнки.\nДежурному хирургу сообщил.']],
  [
    'гиперплазия простаты\nрекомендуется консультация уролога сопоставление с уровнем пса',
    [
      'Заключение: Гиперплазия простаты.',
      'Рекомендации: Рекомендуется консультация уролога, сопоставление с уровнем ПСА.',
    ],
  ],
])('advice has its own section, unless it is for one diagnosis alone: %s', (said, placed) => {
  // The leading «заключение» puts everything said into the conclusion, and the exact list shows
  // that nothing strays into the description.
  const { sections } = requestFor(ABDOMEN, '');
  const { items } = plan(sections, `заключение ${said}`);
  expect(items.map(({ to, text }) => `${sections[to]!.t}: ${text}`)).toEqual(placed);
});

// Position alone does not decide: «контроль через год» is advice elsewhere, but with «после
// резекции кишки» at the start it tells why the study was made. The comparison goes back to L5-S1,
// where the hernia was, and not to the L4-L5 spoken of just before it.
test.each([
  [
    ABDOMEN,
    'печень не увеличена\nв яичнике киста 38 мм\nрекомендую узи малого таза',
    'Рекомендации: рекомендую УЗИ малого таза',
  ],
  [
    ABDOMEN,
    'контроль через год после резекции кишки\nпечень не увеличена\nкиста почки 12 мм',
    'Показания: контроль через год после резекции кишки',
  ],
  [
    LUMBAR,
    'на уровне L5-S1 грыжа 6 мм\nна уровне L4-L5 протрузия 3 мм\nпо сравнению с исследованием от 12 февраля 2024 года грыжа появилась',
    'Сегмент L5-S1: по сравнению с исследованием от 12 февраля 2024 года грыжа появилась',
  ],
  [ABDOMEN, 'киста почки 12 мм\nпоказания\nконтроль после лечения', 'Показания: контроль после лечения'],
])('%s: what was said last stands where it belongs: %s', (template, said, placed) => {
  const { sections } = requestFor(template, said);
  expect(plan(sections, said).items.map(({ to, text }) => `${sections[to]!.t}: ${text}`)).toContain(placed);
});

/**
 * Rows below address these by index: 0 is the liver, 1 the segment.
 */
const SECTIONS = titled('Печень', 'Сегмент L4-L5');

test('what belongs to the conclusion too stands there once, and the description goes on', () => {
  // The marked line stands between two plain ones, to show that the description resumes behind it.
  const said = ['в печени киста 12 мм', alsoConcluded('киста печени'), 'селезёнка не увеличена'];
  const sections = requestFor(ABDOMEN, '').sections;
  const read = (lines: string[]) =>
    plan(sections, lines.join('\n')).items.map(({ to, text }) => `${sections[to]!.t}: ${text}`);
  // Order is left open here: with no conclusion dictated, `planning` places the added one before
  // it describes the rest.
  expect(read(said)).toEqual(
    expect.arrayContaining(['Заключение: Киста печени.', 'Селезёнка: селезёнка не увеличена']),
  );
  // A dictated conclusion is placed after the description before it, hence the last item. Its own
  // sentences lead and the added ones follow; one that repeats them is left out.
  expect(read([...said, 'заключение стеатоз']).at(-1)).toBe('Заключение: Стеатоз.\nКиста печени.');
  expect(read([...said, 'заключение киста печени']).at(-1)).toBe('Заключение: Киста печени.');
  // What is said behind it is no part of the conclusion before it.
  const advised = alsoConcluded('узи почек через год', 'rec');
  // Once a conclusion is dictated, the marks stay in the text while its range is sought, so that
  // either kind ends it.
  for (const also of [alsoConcluded('камень почки'), advised])
    expect(read(['заключение киста печени', also, 'селезёнка увеличена'])).toContain('Селезёнка: селезёнка увеличена');
  expect(read([...said, advised]).at(-1)).toBe('Рекомендации: УЗИ почек через год.');
});

// A diagnosis is dropped only if another has all its words in a row, passing over adjectives and
// oblique forms that the shorter one lacks. «Киста почки» is thus found in «простая киста правой
// почки», but «киста левой почки» is not, for «левой» is its own word. It works both ways: a
// dictated «стеатоз» yields to an added «стеатоз печени».
test.each([
  [
    'гидронефроз справа\nкамень справа, гидронефроз слева',
    [],
    'Гидронефроз справа.\nКамень справа, гидронефроз слева.',
  ],
  ['гемангиома печени, киста почки', ['киста печени'], 'Гемангиома печени, киста почки.\nКиста печени.'],
  ['стеатоз печени', ['стеатоз'], 'Стеатоз печени.'],
  [
    'простая киста правой почки',
    ['киста почки', 'киста левой почки'],
    'Простая киста правой почки.\nКиста левой почки.',
  ],
  ['стеатоз', ['стеатоз печени', 'киста почки'], 'Стеатоз печени.\nКиста почки.'],
])('no diagnosis leaves the conclusion that only shares its words with others: %s + %j', (said, added, text) => {
  // The additions are said before the conclusion, so their place behind its sentences comes from
  // the merging and not from the order of speech.
  const { items } = plan(
    requestFor(ABDOMEN, '').sections,
    [...added.map((one) => alsoConcluded(one)), `заключение ${said}`].join('\n'),
  );
  expect(items.at(-1)?.text).toBe(text);
});

test('typed text is cut into paragraphs, but not behind a negation; bad rows give no plan', () => {
  // The break behind «не» becomes a space, since cutting there would part the negation from its
  // word; the one behind the full stop cuts.
  const texts = fromSections(SECTIONS, [{ to: 0, text: 'Печень не\r\nувеличена.\nКонтуры ровные.' }])?.items;
  expect(texts?.map(({ text }) => text)).toEqual(['Печень не увеличена.', 'Контуры ровные.']);
  // One bad row voids the whole plan. The indices −1 and 0.5 find no section, and 6001 characters
  // are one more than `MAX_DICTATION`, which limits the sum over all rows.
  for (const row of [{ to: -1, text: 'а' }, { to: 0.5, text: 'а' }, { to: 0 }, null, { to: 0, text: 'а'.repeat(6001) }])
    expect(fromSections(SECTIONS, [row])).toBeNull();
});

// In the first case both texts have the same `editKey`: spelling, «l4l5» and the decimal comma are
// evened out. The second pair agrees only in `reviewKey`, which ignores endings and commas. With
// «не» in the phrase the comma counts, because it changes how far the negation reaches. A changed
// unit, side or question mark alters both keys.
test.each([
  ['дифузная протрузия l4l5 3,5 мм', 'Диффузная протрузия L4-L5 3.5 мм.', 'taken'],
  ['протрузия медианный широкая', 'Протрузия медианная, широкая.', 'offered'],
  ['канал не сужен деформирован', 'Канал не сужен, деформирован.', 'refused'],
  ['грыжа 3 мм', 'Грыжа 3 см.', 'refused'],
  ['грыжа слева', 'Грыжа справа.', 'refused'],
  ['грыжа?', 'Грыжа.', 'refused'],
])('the edit of «%s» to «%s» is %s', (text, edit, outcome) => {
  const planned = fromSections(SECTIONS, [{ to: 1, text }])!;
  // Assembled without any answer of the model, this is what the section must still hold when an
  // edit is offered or refused.
  const asDictated = assemble(SECTIONS, planned, null).secs[1];
  // Id 1 is the number that `fromSections` gives its first item. An offered edit counts as
  // `edited` too, though the section keeps its wording.
  expect(assemble(SECTIONS, planned, JSON.stringify({ phrases: [{ id: 1, text: edit }] }))).toMatchObject({
    secs: { 1: outcome === 'taken' ? edit : asDictated },
    suggestions: outcome === 'offered' ? [{ to: 1, was: asDictated, now: edit }] : [],
    attention: outcome === 'refused' ? [text] : [],
    edited: outcome === 'refused' ? 0 : 1,
  });
});

test('a known misrecognition stays, after the doctor’s own text, and its wording is offered', () => {
  const sections = [{ t: 'Сегмент L4-L5', x: 'Своё.', own: true }];
  const lines = 'Грыжа с деформацией.\nПраво лутрального кармана Крешковая канал сужен.';
  // The offer covers both lines at once, because the mended wording moves the sentence boundary
  // between them. The doctor's own «Своё.» stays in front in the section and is no part of `was`.
  expect(assemble(sections, fromSections(sections, [{ to: 0, text: lines }])!, null)).toMatchObject({
    secs: { 0: `Своё.\n${lines}` },
    suggestions: [{ was: lines, now: 'Грыжа с деформацией правого латерального кармана. Корешковый канал сужен.' }],
  });
});
