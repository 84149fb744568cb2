/*
 * Runs small drafts against a dictation through `checkDraft` and pins down which wordings may
 * stand, which give way to the doctor's words, and which are dropped. Cases go mostly through
 * `fitted`, which plays the model's JSON answer and returns the section texts by title, the
 * reasons for doubt and the unplaced phrases. An empty `why` is as much a part of a case as the
 * text, since it tells a silent correction from one that is offered for a decision.
 */
import { expect, test } from 'vitest';
import { ABDOMEN, byTitle, LUMBAR, requestFor } from '../../../../test/drafting.ts';
import { withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { checkDraft } from './checkDraft.ts';

const KNEE = 'суставы-коленный-сустав-артроз';

/**
 * Sections are numbered from one in the answer, hence the `+ 1` in `numberOf`; a title that the
 * template lacks becomes 0. The dictation is passed with its corrections already applied, so
 * expected texts have to be the corrected ones.
 */
function fitted(template: string, said: string, texts: Record<string, string>, more = {}, own = '') {
  const { sections, tpl } = requestFor(template, said);
  const numberOf = (title: string) => sections.findIndex(({ t }) => t === title) + 1;
  const entries = Object.entries(texts).map(([title, text]) => ({ n: numberOf(title), text }));
  // `own` stands for text the doctor already had, and goes into the section of the first entry
  // alone.
  if (own) Object.assign(sections[entries[0]!.n - 1]!, { x: own, own: true });
  const draft = checkDraft(
    JSON.stringify({ sections: entries, ...more }),
    sections,
    withCorrectionsApplied(said).text,
    { tpl },
  )!;
  return { texts: byTitle(sections, draft.secs), why: draft.doubts!.map(({ why }) => why), unclear: draft.unclear };
}

// All three results are compared exactly: a rewording that stands must also raise no doubt and
// leave no dictated phrase over.
test.each<[string, string, Record<string, string>]>([
  [
    ABDOMEN,
    'в правой почке киста двенадцать на восемь миллиметров',
    { Почки: 'Киста правой почки размерами 12 × 8 мм.' },
  ],
  [ABDOMEN, 'киста печени 12 мм, точнее 15 мм', { Печень: 'Определяется киста 15 мм.' }],
  [ABDOMEN, 'Киста в левой, нет, в правой почке 9 мм.', { Почки: 'В правой почке киста 9 мм.' }],
  [ABDOMEN, 'киста почки 12 мм без перегородок', { Почки: 'Киста 12 мм. Перегородок не выявлено.' }],
  [ABDOMEN, 'холедох 5 мм', { 'Жёлчные протоки': 'Холедох диаметром 5 мм, без дефектов наполнения.' }],
  [ABDOMEN, 'Печень, правая доля 150 мм.', { Печень: 'Краниокаудальный размер правой доли 150 мм.' }],
  [ABDOMEN, 'емангиома печени на тэ два яркая', { Печень: 'Гемангиома печени, на Т2 яркая.' }],
  [
    ABDOMEN,
    'мрт брюшной полости. печень не увеличена киста правой почки 12 мм селезёнка не увеличена',
    { Печень: 'Не увеличена.', Почки: 'Киста правой почки 12 мм.', Селезёнка: 'Не увеличена.' },
  ],
  [
    LUMBAR,
    'Протрузия эль три эль четыре 5 мм, протрузия L4-L5 3 мм',
    {
      'Сегмент L3-L4': 'Протрузия диска 5 мм.',
      'Сегмент L4-L5': 'Протрузия диска 3 мм.',
    },
  ],
])('a fair rewording stands: %#', (template, said, texts) =>
  expect(fitted(template, said, texts)).toEqual({ texts, why: [], unclear: [] }),
);

// In the first row the sizes are swapped. For the written «Киста правой почки 8 мм», three
// matching words score 3; reaching on to the 8 of the next sentence costs more than the 0.5 it
// brings. The source stays «Киста правой почки 12 мм», and 12 against 8 gives «число».
test.each([
  ['Киста правой почки 12 мм. Киста левой почки 8 мм.', 'Киста правой почки 8 мм. Киста левой почки 12 мм.', 'число'],
  ['Кисты почек справа 12 мм, слева 8 мм.', 'Кисты почек справа 8 мм, слева 12 мм.', 'число'],
  ['Киста почки 12 мм, точнее 15 мм.', 'Киста почки 12 мм.', 'число'],
  ['Киста почки 12 мм.', 'Киста почки.', 'число'],
  ['Киста почки.', 'Киста почки 110 мм.', 'число'],
  ['Киста почки плотностью -15 единиц.', 'Киста почки плотностью 15 единиц.', 'число'],
  ['Киста правой почки.', 'Киста левой почки.', 'сторона'],
  ['Лоханка расширена.', 'Лоханка не расширена.', 'отрицание'],
])('«%s» stands in place of «%s»', (said, written, why) => {
  const draft = fitted(ABDOMEN, said, { Почки: written });
  // A row may raise the same doubt for two sentences, so the reasons are compared as a set.
  expect([draft.texts, new Set(draft.why)]).toEqual([{ Почки: withCorrectionsApplied(said).text }, new Set([why])]);
});

test.each([
  ['суставы-коленный-сустав-артроз', 'Медиальный мениск', 'Разрыв заднего рога медиального мениска.'],
  ['суставы-плечевой-сустав-артроз', 'Вращательная манжета', 'Частичный разрыв сухожилия надостной мышцы 7 мм.'],
  [ABDOMEN, 'Жёлчный пузырь', 'В жёлчном пузыре конкремент 8 мм.'],
  [ABDOMEN, 'Селезёнка', 'Селезёнка увеличена, 150 мм.'],
  ['головной-мозг-норма', 'Желудочковая система', 'Боковые желудочки расширены.'],
  ['малый-таз-женский-норма', 'Яичники', 'Киста правого яичника 35 мм.'],
  [LUMBAR, 'Сегмент L4-L5', 'Грыжа диска L4-L5 6 мм.'],
  ['сосуды-артерии-головного-мозга', 'Аневризмы и мальформации', 'Аневризма правой средней мозговой артерии 4 мм.'],
  ['кт-ангиография-лёгочных-артерий', 'Лёгочные артерии', 'Тромб в долевой ветви правой лёгочной артерии.'],
])('%s: «%s» keeps no ready text beside «%s»', (template, title, said) => {
  const { x } = requestFor(template, said).sections.find(({ t }) => t === title)!;
  // Braces mark example values in a template. They are removed here because the answer is to look
  // like finished prose.
  const ready = x.replace(/[{}]/g, '');
  const last = ready.split(/(?<=\.) /).at(-1)!;
  // The ready text comes before the finding, after it, or as a clause of the same sentence. Whole
  // sentences are dropped once the section has a finding, while the joined clause has to be cut
  // out of its sentence, so the three shapes take different paths.
  for (const written of [`${said} ${ready}`, `${ready} ${said}`, `${said.slice(0, -1)}, ${last.toLowerCase()}`])
    expect(fitted(template, said, { [title]: written })).toEqual({ texts: { [title]: said }, why: [], unclear: [] });
});

test.each([
  ['Конкремент 4 мм.', '4 конкремента.', 'число'],
  ['Три полипа.', 'Полип 3 мм.', 'число'],
])('«%s» is not «%s»', (said, written, why) => {
  const { texts, why: whys } = fitted(ABDOMEN, said, { 'Жёлчный пузырь': written });
  // One doubt lists all its reasons in a single string, so the expected one may stand among
  // others.
  expect([texts, whys]).toEqual([{ 'Жёлчный пузырь': said }, [expect.stringContaining(why)]]);
});

test('another name of the section vouches for no finding', () => {
  const said = 'Небольшой выпот в полости сустава.';
  const written = { 'Полость сустава': 'Небольшой синовит в полости сустава.' };
  // An alias that is itself a finding helps to locate the section but is left out of the names
  // that excuse a wording. Both reasons belong to one doubt, as «выпот» is gone and «синовит» is
  // new.
  expect(fitted(KNEE, said, written)).toMatchObject({
    texts: { 'Полость сустава': said },
    why: ['пропущено слово, лишнее слово'],
  });
});

test.each(['**Печень:** Киста 12 мм.', '### Печень\n- Киста 12 мм.', 'Печень: Печень: <b>киста</b> _12 мм_.'])(
  'neither markup nor the section’s own title enters it: %j',
  (written) => {
    expect(fitted(ABDOMEN, 'Киста печени 12 мм.', { Печень: written })).toEqual({
      texts: { Печень: 'Киста 12 мм.' },
      why: [],
      unclear: [],
    });
  },
);

test('what the doctor said stays, though the template says it too', () => {
  const said = 'Конкремент жёлчного пузыря 8 мм, стенка не утолщена.';
  const written = { 'Жёлчный пузырь': 'Конкремент 8 мм, стенка не утолщена.' };
  expect(fitted(ABDOMEN, said, written)).toEqual({ texts: written, why: [], unclear: [] });
});

test.each(['Разрыв задней крестообразной связки, передняя цела.', 'Разрыв задней крестообразной связки, задняя цела.'])(
  'two structures do not change places: %s',
  (written) => {
    // Each written variant uses words that were dictated, so a check of the vocabulary alone would
    // pass it; what differs is which ligament is torn.
    const said = 'Разрыв передней крестообразной связки, задняя цела.';
    expect(fitted(KNEE, said, { 'Крестообразные связки': written })).toMatchObject({
      texts: { 'Крестообразные связки': said },
      why: ['смысл'],
    });
  },
);

test('a sentence of the template that lost its denial unasked has it back', () => {
  // The second sentence matches a template clause except for its «не», and nobody spoke of it, so
  // the template's form returns. It is kept because the dictation holds no finding that would push
  // ready sentences out.
  const written = { Почки: 'Почки не увеличены. Чашечно-лоханочные системы расширены.' };
  expect(fitted(ABDOMEN, 'Почки не увеличены.', written).texts).toEqual({
    Почки: 'Почки не увеличены. Чашечно-лоханочные системы не расширены.',
  });
});

test('a count in the template vouches for no size', () => {
  const title = 'Ось и нумерация позвонков';
  const { texts, why } = fitted(LUMBAR, 'Антелистез L4 на 5 мм.', {
    [title]: 'Антелистез L4 на 5 см. Поясничных позвонков пять.',
  });
  expect([texts[title], why]).toEqual(['Антелистез L4 на 5 мм.', ['число']]);
});

test('a word that goes without saying takes no other’s place', () => {
  const said = 'Мениски целы. Хрящ обычной толщины.';
  const written = { 'Суставной хрящ': 'Диск обычной толщины.', 'Медиальный мениск': 'Мениски целы.' };
  expect(fitted(KNEE, said, written)).toMatchObject({
    texts: { ...written, 'Суставной хрящ': 'Хрящ обычной толщины.' },
    why: ['смысл'],
  });
});

test.each([
  ['Почки', 'справа в почке киста тридцать миллиметров простая', 'В правой почке простая киста 30 мм.'],
  ['Почки', 'в обеих почках множественные кисты до 20 мм', 'Множественные кисты обеих почек до 20 мм.'],
  ['Печень', 'в седьмом сегменте гемангиома пятнадцать мм', 'В S7 гемангиома 15 мм.'],
  ['Печень', 'печень увеличена\nправая доля сто семьдесят мм', 'Увеличена, правая доля 170 мм.'],
  [
    'Почки',
    'простые кисты обеих почек справа до 35 мм\nслева до 18 мм',
    'Простые кисты обеих почек справа до 35 мм. Слева до 18 мм.',
  ],
  ['Печень', 'контур печени бугристый структура неоднородная', 'Контуры бугристые, структура неоднородная.'],
])('no change of meaning is feared where «%s» has «%s» as «%s»', (title, said, text) => {
  const { sections, tpl } = requestFor(ABDOMEN, said);
  const n = sections.findIndex(({ t }) => t === title) + 1;
  const draft = checkDraft(JSON.stringify({ sections: [{ n, text }] }), sections, said, { tpl });
  // `secs` is keyed by the position from zero, while the answer's `n` counts from one.
  expect(draft).toMatchObject({ secs: { [n - 1]: text }, doubts: [], unclear: [], warn: { meaning: false, made: [] } });
});

test('what was said word for word needs no other source', () => {
  const written = { 'Крестообразные связки': 'Передняя крестообразная связка целая.', Кости: 'Перелома нет.' };
  // The dictation is built from the written sentences themselves, so each is found by the
  // word-for-word lookup, which is tried before the scored search.
  expect(fitted(KNEE, Object.values(written).join(' '), written)).toEqual({ texts: written, why: [], unclear: [] });
});

test('one word of another phrase is no source of a sentence', () => {
  // The invented tumour shares just «пузырь» with the dictation. A source with fewer than two
  // words of over three letters and no number is a scrap, so the sentence is kept out of the text
  // and offered beside the one that stands.
  const said = 'Гидронефроз справа. Желчный пузырь перегнут.';
  const written = {
    'Жёлчный пузырь': 'Жёлчный пузырь перегнут.',
    Почки: 'Гидронефроз справа. Определяется опухоль мочевого пузыря.',
  };
  expect(fitted(ABDOMEN, said, written)).toEqual({
    texts: { ...written, Почки: 'Гидронефроз справа.' },
    why: ['лишнее слово'],
    unclear: [],
  });
});

test('a size or a side is not borrowed from another finding', () => {
  // «Стеатоз.» matters here: a side may be taken from one sentence back, and it puts «правого» two
  // sentences away from the cyst.
  const said = 'Узел правого надпочечника 12 мм. Стеатоз. Киста почки.';
  expect(fitted(ABDOMEN, said, { Почки: 'Киста правой почки 12 мм.' })).toMatchObject({
    texts: { Почки: 'Киста почки.' },
    why: ['число, сторона'],
  });
});

test('a finding under another segment keeps its own level', () => {
  expect(fitted(LUMBAR, 'Грыжа L5-S1 6 мм.', { 'Сегмент L4-L5': 'Грыжа 6 мм.' })).toMatchObject({
    texts: { 'Сегмент L4-L5': 'Грыжа L5-S1 6 мм.' },
    why: ['уровень'],
  });
});

test('of two like findings, each is held to the one under its own heading', () => {
  // The 5 mm protrusion matches the first written sentence word for word, but lies under another
  // heading, which rules that lookup out. In the scored search it gets 1 + 0.5 = 1.5, while the
  // one under the right heading gets 1 + 0.75 = 1.75 and wins despite its different size.
  const said = 'Сегмент L3-L4. Протрузия 3 мм. Сегмент L4-L5. Протрузия 5 мм.';
  expect(fitted(LUMBAR, said, { 'Сегмент L3-L4': 'Протрузия 5 мм.', 'Сегмент L4-L5': 'Протрузия 6 мм.' })).toEqual({
    texts: { 'Сегмент L3-L4': 'Протрузия 3 мм.', 'Сегмент L4-L5': 'Протрузия 5 мм.' },
    why: ['число', 'число'],
    unclear: [],
  });
});

test('the template’s example numbers and invented sizes do not become measurements', () => {
  // The haemangioma has no source and its 7 mm was never said, so it disappears without a doubt;
  // an invented sentence with no such value would be offered instead.
  const written = 'Не увеличена, краниокаудальный размер правой доли 145 мм. Киста правой доли 12 мм. Гемангиома 7 мм.';
  expect(fitted(ABDOMEN, 'Киста правой доли печени 12 мм.', { Печень: written })).toEqual({
    texts: { Печень: 'Киста правой доли 12 мм.' },
    why: [],
    unclear: [],
  });
});

test('a number in the doctor’s earlier text is put back', () => {
  // The 12 mm is in the earlier text, not in the dictation. The refused sentence shares «киста»
  // with it, and that shared word brings the doctor's sentence back.
  const { texts } = fitted(ABDOMEN, 'Стеатоз печени.', { Печень: 'Киста 15 мм. Стеатоз.' }, {}, 'Киста 12 мм.');
  expect(texts).toEqual({ Печень: 'Киста 12 мм. Стеатоз.' });
});

test('what the draft does not say is listed in the doctor’s words, not in the model’s copy', () => {
  const said = 'Печень увеличена. Стеатоз печени. Узел брыжейки 1,5 см.';
  // «Не увеличена» contradicts the dictation and claims no part of it, so «Печень увеличена»
  // remains unplaced. The model's «15 см» is not found literally in the dictation and is discarded
  // in favour of «1,5 см».
  const { unclear } = fitted(ABDOMEN, said, { Печень: 'Не увеличена. Стеатоз.' }, { unclear: ['Узел брыжейки 15 см'] });
  expect(unclear).toEqual(['Печень увеличена', 'Узел брыжейки 1,5 см']);
});
