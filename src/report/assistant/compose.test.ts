/*
 * Checks how a doctor's recorded actions become report text, using one small cyst card. Actions
 * are replayed against the card into choices, and the choices go to the function under test: the
 * confirmed sentences, the provisional text, the conclusion or the reminders. Two tables skip the
 * replay and hand a model's raw answer to the functions that check it. Where a test needs other
 * signs or rules, it spreads the shared card into a copy of its own.
 */
import { expect, test } from 'vitest';
import type { LiveAction } from '../../base/records/assistant.ts';
import type { KbPathology, KbRegion } from '../../base/records/knowledgeBase.ts';
import { replay } from './choices.ts';
import { readyText } from './compose.ts';
import { concluded, conclusion, hints, waiting } from './conclusion.ts';
import { checkReply, checkStyle } from './main/checkAnswers.ts';
import { textSoFar } from './textSoFar.ts';

/**
 * Both options of `wall` end with a full stop, so `{wall}` makes a sentence of its own, while the
 * `contour` fragment shares the first sentence with the size. A missing size therefore holds back
 * the contours but not the wall.
 */
const CYST: KbPathology = {
  id: 'cyst',
  name: 'Киста',
  say: ['киста', 'эхинококк'],
  section: 'Печень',
  measure: { slots: ['длина', 'ширина', 'высота'], unit: 'мм' },
  signs: [
    { id: 'contour', label: 'Контуры', def: 0, options: [{ c: 'ровные', t: 'с ровными контурами' }] },
    {
      id: 'wall',
      label: 'Стенка',
      def: 0,
      options: [
        { c: 'тонкая', t: 'Стенка тонкая.' },
        { c: 'толстая', t: 'Стенка толстая.' },
      ],
    },
  ],
  text: 'Киста размерами {size}, {contour}. {wall}',
  short: 'Киста, стенка {wall.short}.',
  conclusion: {
    base: 'Киста',
    add: [{ t: 'печени' }, { if: 'size>20 && wall==1', t: 'сложная' }],
    recIf: [{ if: 'wall!=0', t: 'Контроль.' }],
  },
};

/**
 * Ids follow the position, so a later action can point at the first one as `e0`.
 */
const after = (...actions: LiveAction[]) =>
  replay(
    actions.map((action, i) => ({ ...action, id: `e${i}`, at: 0, got: '' })),
    CYST,
  );
/**
 * A spoken phrase that sets nothing; each test overrides only the fields it is about.
 */
const said = (more: object): LiveAction => ({
  k: 'say',
  text: '',
  set: {},
  free: [],
  own: true,
  concl: false,
  short: false,
  ...more,
});
/**
 * Accepts what is offered as typical, here option 0 of both signs. Sizes have no typical value and
 * go on waiting.
 */
const ALL: LiveAction = { k: 'okall' };
const skip = (sign: string): LiveAction => ({ k: 'pick', sign, v: 'skip' });
const FIRST = 'Киста размерами 18 × 14,5 × 12 мм, с ровными контурами.';

// The number counts what still waits: the three sizes together are one item, each sign is one, and
// so is each unconfirmed phrase of the model. Of three such phrases one is accepted and one
// deleted, which leaves 1 + 3 = 4. In the case of the named size, 12 already holds the last slot,
// so 18 and 14.5 take the free ones and 9 finds no place. With the size skipped, its lead-in
// «размерами» goes too, but the sentence stays for its contours.
test.each<[string, LiveAction[], text: string, waits: number]>([
  ['nothing chosen', [], '', 3],
  [
    'words that the model has another wording for',
    [said({ free: ['Стенка фестончатая.'], own: false, instead: 'Там фестоны.' })],
    'Там фестоны.',
    4,
  ],
  ['two of three sizes', [{ k: 'meas', vals: [18, 14.5] }, ALL], 'Стенка тонкая.', 1],
  [
    'a named size, then the free slots',
    [said({ sizeAt: { 2: 12 } }), { k: 'meas', vals: [18, 14.5, 9] }, ALL],
    `${FIRST} Стенка тонкая.`,
    0,
  ],
  ['all sizes said anew', [{ k: 'meas', vals: [1] }, said({ size: [18, 14.5, 12] }), skip('wall'), ALL], FIRST, 0],
  ['sizes left out', [skip('size'), { k: 'ok', ids: ['contour'] }], 'Киста, с ровными контурами.', 1],
  [
    'the model’s phrases',
    [
      said({ free: ['Раз.', 'Два.', 'Три.'], own: false }),
      { k: 'freeok', of: 'e0', i: 1 },
      { k: 'freedel', of: 'e0', i: 0 },
    ],
    'Два.',
    4,
  ],
  ['the short form', [said({ set: { wall: 1 }, short: true })], 'Киста, стенка толстая.', 2],
])('only what is confirmed is ready: %s', (_, actions, text, waits) => {
  expect([readyText(CYST, after(...actions)), waiting(CYST, after(...actions)).all]).toEqual([text, waits]);
});

test('the conclusion follows options and the largest size', () => {
  // With the wall not chosen, neither `wall==1` nor `wall!=0` holds, so 30 mm alone adds nothing.
  expect(conclusion(CYST, after(said({ size: [30] })))).toEqual({ text: 'Киста печени.', rec: '' });
  // 30 stands in the second slot and still satisfies `size>20`, though the first holds 9.
  expect(conclusion(CYST, after(said({ size: [9, 30], set: { wall: 1 } })))).toEqual({
    text: 'Киста печени, сложная.',
    rec: 'Контроль.',
  });
});

// Most of these leave a slot or a sign open, so the first template sentence is not ready. The
// doctor's wording then fills in, without repeating what a finished sentence tells: «стенка
// толстая» comes out once. A corrected size replaces the spoken one, so 18 disappears when 14
// takes its slot.
test.each<[string, LiveAction[], string]>([
  ['a phrase with its size', [said({ text: 'киста 18 мм', size: [18] })], 'Киста 18 мм.'],
  [
    'a measurement and a click',
    [
      { k: 'meas', vals: [18] },
      { k: 'pick', sign: 'contour', v: 0 },
    ],
    'Киста: 18 мм, с ровными контурами.',
  ],
  [
    'the whole sentence',
    [said({ text: 'киста 18 на 14,5 на 12', size: [18, 14.5, 12] }), ALL],
    `${FIRST} Стенка тонкая.`,
  ],
  [
    'a size that was corrected',
    [said({ text: 'киста 18 мм', size: [18] }), said({ text: '14 мм', sizeAt: { 0: 14 } })],
    'Киста: 14 мм.',
  ],
  [
    'a name that the finished sentences lack',
    [said({ text: 'эхинококк печени, стенка толстая', set: { wall: 1 } }), skip('contour')],
    'Эхинококк печени. Стенка толстая.',
  ],
  [
    'a phrase that says what a finished sentence would',
    [said({ text: 'киста, стенка толстая', set: { wall: 1 } })],
    'Киста, стенка толстая.',
  ],
  ['nothing', [], ''],
])('while a sentence is incomplete, what was said stands for it: %s', (_, actions, text) => {
  expect(textSoFar(CYST, after(...actions))).toBe(text);
});

test('a typical option is withheld where another choice contradicts it, and "none" finds what nobody chose', () => {
  const sign = {
    id: 'edge',
    label: 'Край',
    def: 0,
    unless: 'wall==1',
    options: [{ c: 'гладкий', t: 'Край гладкий.' }],
  };
  const add = [
    { if: 'edge==0', t: 'Гладкая киста' },
    { if: 'edge==none', t: 'Киста' },
    { if: 'size==none', t: 'печени' },
  ];
  // There is no `base` here, so the conclusion consists only of the additions whose conditions
  // hold.
  const pathology: KbPathology = { ...CYST, signs: [...CYST.signs, sign], text: '{wall} {edge}', conclusion: { add } };
  const read = (wall: number) => {
    const choices = replay(
      [
        { ...said({ set: { wall } }), id: '', at: 0, got: '' },
        { ...ALL, id: '', at: 0, got: '' },
      ],
      pathology,
    );
    return [readyText(pathology, choices), conclusion(pathology, choices).text];
  };
  // Wall 0 lets the typical edge be accepted, and `edge==0` holds. Wall 1 withholds it, so
  // accepting everything leaves the edge unset and `edge==none` holds instead. No size is given in
  // either run, hence «печени» in both.
  expect(read(0)).toEqual(['Стенка тонкая. Край гладкий.', 'Гладкая киста печени.']);
  expect(read(1)).toEqual(['Стенка толстая.', 'Киста печени.']);
  // The sign's typical option denies the effusion that the doctor has just described, so it must
  // not be offered.
  const knee: KbPathology = {
    ...CYST,
    section: 'Полость сустава',
    signs: [{ ...sign, options: [{ c: 'нет', t: 'Выпота нет.' }] }],
  };
  const heard = replay([{ ...said({ free: ['Умеренный выпот.'] }), id: '', at: 0, got: '' }], knee);
  expect(waiting(knee, heard).offered).toBe(0);
});

// The JSON is found amid other words, and "1" is read as the number 1. Wall 2 is past the last
// option, 0.5 is no index, and `other` is no sign of the card. A size list with a gap turns into
// sizes by slot, while 18 and 14 without one stay a list.
test.each([
  ['Вот: {"set": {"wall": "1", "contour": null, "other": 0}} готово', { set: { wall: 1 } }],
  ['{"set": {"wall": 2, "contour": 0.5}, "pathology": "none"}', { set: {}, pathology: null }],
  ['{"size": [18, null, 1500, 4]}', { size: null, sizeAt: { 0: 18 } }],
  ['{"size": [18, 14], "commands": ["undo", "format"]}', { size: [18, 14], sizeAt: null, commands: ['undo'] }],
])('of the answer %s only what the base knows is kept', (answer, reading) => {
  // Only the listed fields are compared; the rest of the reading may hold anything.
  expect(checkReply({ pathologies: [CYST] } as KbRegion, CYST, answer)).toEqual(expect.objectContaining(reading));
});

// Word order may change, but not the side or the figures. Even 1 см for 10 мм is refused, though
// the length is the same.
test.each([
  ['Справа киста 2,5 на 10 мм.', true],
  ['Киста слева 10 на 2,5 мм.', false],
  ['Киста справа 1 см на 2,5 мм.', false],
])('the rewording «%s» passes: %s', (text, passes) => {
  expect(checkStyle('Киста справа 10 на 2,5 мм.', JSON.stringify({ text }))).toEqual(passes ? { text } : null);
});

test('a conclusion tells the side and the size of its finding, not those of its neighbours', () => {
  const read = (...phrases: [text: string, more?: object][]) =>
    concluded(CYST, after(...phrases.map(([text, more]) => said({ text, ...more })))).text;
  expect(read(['киста 18 на 14 мм', { size: [18, 14] }], ['справа', { free: ['Справа.'] }])).toBe(
    'Киста печени справа (18 × 14 мм).',
  );
  // «Левая» belongs to the kidney, so the cyst gets no side.
  expect(read(['киста'], ['', { free: ['Левая почка смещена.'] }])).toBe('Киста печени.');
});

// The contours are not given either, but their sign has no `key` and is not named. 25 exceeds 20
// and brings the card's own reminder; a skipped size is neither missing nor large.
test('reminders name what was not given, and follow from what was', () => {
  const signs = CYST.signs.map((sign) => (sign.id === 'wall' ? { ...sign, key: 'стенка' } : sign));
  const cyst = { ...CYST, signs, remind: [{ if: 'size>20', t: 'Оцените перегородки.' }] };
  const told = (...actions: LiveAction[]) => hints(cyst, after(...actions)).map(({ t }) => t);
  expect(told({ k: 'meas', vals: [25] })).toEqual([
    'Не указано: размеры (длина × ширина × высота, мм).',
    'Не указано: стенка.',
    'Оцените перегородки.',
  ]);
  expect(told(skip('size'), skip('wall'))).toEqual([]);
});

// The first phrase matches the keyword of the sign, the second only that of an option. Either way
// `wall` stays out of the choices, whether the phrase comes before the typical options are
// accepted or after, when it takes back the accepted «нет».
test('what the doctor tells in his own words is neither offered as typical nor stays denied', () => {
  const options = ['нет', 'вниз'].map((c) => ({ c, kw: [` ${c} `] }));
  const signs = CYST.signs.map((sign) => (sign.id === 'wall' ? { ...sign, kw: ['миграц'], options } : sign));
  const cyst = { ...CYST, signs };
  const sel = (...actions: LiveAction[]) =>
    replay(
      actions.map((action, i) => ({ ...action, id: `e${i}`, at: 0, got: '' })),
      cyst,
    ).sel;
  for (const told of ['Миграция до 5 мм.', 'Смещается вниз на 5 мм.'].map((t) => said({ free: [t] })))
    expect([sel(told, ALL), sel(ALL, told)]).toEqual([{ contour: 0 }, { contour: 0 }]);
});

// The measured 10 goes into the next free slot and does not replace the spoken 12.
test('a size that was measured stands behind the one that was said', () => {
  const cyst = after(said({ text: 'киста 12 мм', size: [12] }), { k: 'meas', vals: [10] });
  expect(textSoFar(CYST, cyst)).toBe('Киста 12 мм, 10 мм.');
});
