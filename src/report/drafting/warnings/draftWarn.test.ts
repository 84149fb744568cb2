/*
 * Runs small drafts and their dictation through `draftWarn` and checks the warnings that come
 * back. A draft is keyed by the index of the section it fills, so key 4 is the conclusion of the
 * shared `SECTIONS`. Matching is partial: a case pins only the fields it names, but a named empty
 * list must really be empty.
 */
import { expect, test } from 'vitest';
import { titled } from '../../../../test/drafting.ts';
import type { DraftWarnings } from '../../../base/records/drafts.ts';
import { draftWarn } from './draftWarn.ts';

const SECTIONS = titled('Печень', 'Почки', 'Сегмент L4-L5', 'Сегмент L5-S1', 'Заключение');
SECTIONS[0]!.x = 'Размер {145 мм}. Контуры ровные. Кист не выявлено.';
// This stock sentence has to read as normal: a draft that keeps it beside a new finding raises
// `norm`.
SECTIONS[4]!.x = 'Патологии не выявлено.';

/**
 * `concl` is left out on purpose, as a finding drafted without a new conclusion raises it even
 * where all else is quiet.
 */
const QUIET = {
  meaning: false,
  review: [],
  routes: [],
  lost: [],
  extra: [],
  back: [],
  sides: false,
  made: [],
  norm: false,
};

// Numbers are compared without their units, so 1,5 см written as 15 мм is both lost (1.5) and
// extra (15).
test.each<[string, Record<number, string>, Partial<DraftWarnings>]>([
  ['киста правой почки двенадцать миллиметров', { 1: 'Киста правой почки 12 мм.' }, QUIET],
  ['узлы 4 и 6 мм', { 1: 'Узлы 4 и 6 мм.' }, QUIET],
  ['киста слева, нет, справа 6 мм', { 1: 'Справа киста 6 мм.' }, { meaning: false }],
  ['киста 1,5 см', { 1: 'Киста 15 мм.' }, { meaning: true, lost: [1.5], extra: [15], review: ['киста 1,5 см'] }],
  ['киста справа', { 1: 'Киста слева.' }, { meaning: true, sides: true, made: ['слева'] }],
  ['лоханка не расширена', { 1: 'Лоханка расширена.' }, { meaning: true, review: ['лоханка не расширена'] }],
  ['киста с перегородками, конкремент', { 1: 'Киста с перегородками.' }, { meaning: true }],
  ['киста', { 1: 'Киста, вероятно метастаз.' }, { made: ['вероятно', 'метастаз'] }],
  ['грыжа диска L5-S1', { 2: 'Грыжа диска L5-S1.' }, { meaning: true, routes: [{ from: 2, to: 3 }] }],
  ['киста', { 0: 'Контуры ровные. Кист не выявлено. Киста.' }, { meaning: true }],
  ['киста', { 0: 'Контуры ровные. Киста.' }, { ...QUIET, concl: true }],
  // The second line stands there for the program.
  [
    'киста почки\nТакже в заключение: гемангиома печени 12 мм.',
    { 1: 'Киста почки.', 4: 'Гемангиома печени 12 мм.' },
    QUIET,
  ],
  ['заключение киста', { 4: 'Патологии не выявлено. Киста.' }, { norm: true, concl: false }],
])('%s → %j', (said, secs, warn) => expect(draftWarn(SECTIONS, secs, [], said).warn).toMatchObject(warn));

test.each(['Выпот с обеих сторон до 2 мм.', 'Выпот преимущественно справа, 3 мм.'])(
  '«%s» may stand under both joints',
  (text) => {
    const joints = titled('Правый сустав', 'Левый сустав');
    expect(draftWarn(joints, { 0: text, 1: text }, [], text).warn).toMatchObject(QUIET);
  },
);

test('a correction that the model names counts only where the doctor made one', () => {
  const claimed = [{ was: '12 мм', now: '15 мм' }];
  const said = 'киста 12 мм, точнее 15 мм';
  expect(draftWarn(SECTIONS, { 1: 'Киста 15 мм.' }, [], said, claimed)).toMatchObject({ warn: QUIET, fixed: claimed });
  // Once the correction is applied only 15 is still meant: the draft's 12 was said but withdrawn,
  // so it is `back`, and 15 is `lost`.
  expect(draftWarn(SECTIONS, { 1: 'Киста 12 мм.' }, [], said, claimed).warn).toMatchObject({ back: [12], lost: [15] });
  // Nothing in this dictation takes 12 back, so the claim is dropped and 12 still counts as meant.
  expect(draftWarn(SECTIONS, { 1: 'Киста 15 мм.' }, [], 'кисты 12 мм и 15 мм', claimed)).toMatchObject({
    warn: { lost: [12] },
    fixed: [],
  });
  // `sides` is raised by a side that still stands in the dictation but is absent from the draft,
  // so both mentions of «слева» must be gone by then.
  const side = draftWarn(SECTIONS, { 1: 'Киста справа.' }, [], 'киста слева, нет, не слева, а справа', [
    { was: 'слева' },
  ]);
  expect(side.warn.sides).toBe(false);
});

test('a described level is reminded of the usual items; a standard wording brings its own words', () => {
  const items = [
    { name: 'канал', kw: ['канал'] },
    { name: 'корешки', kw: ['кореш'] },
  ];
  const ext = { check: { items }, std: [{ id: 'm1', name: 'Modic 1', text: 'Отёк костного мозга' }] };
  const secs = { 2: 'Грыжа. Отёк костного мозга.', 3: 'Диск не изменён.' };
  // L5-S1 reads as normal and gets no reminder. At L4-L5 the dictation alone mentions «канал»,
  // which is enough, so just «корешки» remains.
  expect(draftWarn(SECTIONS, secs, [], 'грыжа, канал узкий, диск не изменен', [], ext)).toMatchObject({
    miss: [{ level: 'L4-L5', items: ['корешки'] }],
    std: ['Modic 1'],
    warn: { made: [] },
  });
});
