/*
 * Runs the phrase readers over spoken Russian and compares what they understand with tables of
 * expected results. The size cases use a small pathology made here, so that they don't depend on
 * the knowledge base; the later tables use the shipped JSON, so rewording its options or keywords
 * can break them. kwParse gives option indexes and sizes, onlySize gives one size or null, and
 * findPathology gives an id or null.
 */
import { expect, test } from 'vitest';
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import abdomen from '../ai/abdomen.json';
import knee from '../ai/knee.json';
import neck from '../ai/mra_neck.json';
import sij from '../ai/sij.json';
import spine from '../ai/spine.json';
import { normalize } from '../language/numbers.ts';
import { kwParse } from './kwParse.ts';
import { glossary } from './lookups.ts';
import { findPathology } from './naming.ts';
import { onlySize } from './phraseSizes.ts';

/**
 * Nine segment options are one more than addressSign needs, so «Сегмент» is read as the address
 * although it has no keywords of its own. An address keyword must be longer than four characters:
 * «сегмент 7» counts, but «s4» alone does not. The contour needs «контур» in the same clause, so
 * «неровные, s4» sets nothing.
 */
const CYST: KbPathology = {
  id: 'cyst',
  name: 'Киста',
  say: ['киста'],
  section: 'Печень',
  measure: { slots: ['длина', 'ширина (поперечник)'], unit: 'мм' },
  signs: [
    {
      id: 'contour',
      label: 'Контуры',
      kw: ['контур'],
      options: [
        { c: 'ровные', kw: ['ровн'] },
        { c: 'неровные', kw: ['неровн'] },
      ],
    },
    { id: 't1', label: 'Т1', kw: ['т1'], options: [{ c: 'низкий', kw: ['гипо'] }] },
    {
      id: 'level',
      label: 'Сегмент',
      options: Array.from({ length: 9 }, (_, i) => ({ c: `S${i}`, kw: [`сегмент ${i}`, `s${i}`] })),
    },
  ],
};
/**
 * Sizes come back in the unit of the measure, to one decimal: 7 mm is 0.7 cm, and 4.5 mm is 0.45
 * cm, expected as 0.5.
 */
const IN_CM = { ...CYST, measure: { slots: ['толщина'], unit: 'см' } };

// A comma keeps numbers apart: «двадцать пять» is 25, but «двадцать, пять» stays 20, 5.
test.each([
  ['Двадцать пять, сорок ноль', '25, 40'],
  ['двадцать, пять двадцать одиннадцать сто', '20, 5 20 11 сто'],
  ['тэ один и T 2, т 2-ви', 'т1 и т2, т 2-ви'],
])('normalize: %s', (said, written) => expect(normalize(said)).toBe(written));

// `size` lists values in spoken order, while `sizeAt` is keyed by the slot that was named: «ширина
// 8 мм» fills slot 1, and the loose 12 after it is dropped. An earlier measurement («ранее») is
// left out, and a correction («точнее 15 мм») replaces the value before it. For signs, too, the
// later clause wins: «контуры неровные, нет, контуры ровные» first sets contour to 1, then to 0.
test.each<[KbPathology, string, object]>([
  [CYST, 'два и пять на один и три сантиметра', { size: [25, 13] }],
  [CYST, '12 на 8 на 6', { size: [12, 8, 6] }],
  [CYST, '12 на 8 смещение сосудов', { size: [12, 8] }],
  [CYST, 'двенадцать', { size: [12] }],
  [CYST, 'размер до 12 мм', { size: [12] }],
  [CYST, 'Двенадцать миллиметров.', { size: [12] }],
  [CYST, 'сто двадцать пять на шестьдесят', { size: [125, 60] }],
  [CYST, 'длина два с половиной сантиметра', { sizeAt: { 0: 25 } }],
  [CYST, 'двенадцати', {}],
  [CYST, 'сегмент 3 не вовлечён', {}],
  [CYST, 'ноль восемь сантиметра', { size: [8] }],
  [CYST, 'три пять миллиметра', { size: [3.5] }],
  [CYST, 'полсантиметра', { size: [5] }],
  [CYST, '12 мм на 8 мм', { size: [12, 8] }],
  [CYST, 'полтора сантиметра на восемь миллиметров', { size: [15, 8] }],
  [CYST, 'размер 12 мм, ранее 10 мм', { size: [12] }],
  [CYST, '12 на 8 мм, ранее 10 на 6 мм', { size: [12, 8] }],
  [CYST, 'ранее была 10 мм, сейчас 12 мм', { size: [12] }],
  [CYST, '12 мм, точнее 15 мм', { size: [15] }],
  [CYST, 'воротная вена 12 мм', {}],
  [CYST, 'ширина 8 мм, 12', { sizeAt: { 1: 8 } }],
  [CYST, 'длина два и пять сантиметра', { sizeAt: { 0: 25 } }],
  [IN_CM, 'семь миллиметров', { size: [0.7] }],
  [IN_CM, 'толщина стенки около 4,5 мм', { size: [0.5] }],
  [CYST, 'контуры неровные, на тэ один гипо', { set: { contour: 1, t1: 0 } }],
  [CYST, 'контуры неровные, нет, контуры ровные', { set: { contour: 0 } }],
  [CYST, 'неровные, s4', {}],
  [CYST, 'сегмент семь', { set: { level: 7 } }],
])('kwParse %#', (pathology, phrase, parsed) => {
  // Each row states only what differs from an empty reading. toEqual ignores keys that are
  // undefined, so an unset `sizeAt` need not be listed.
  expect(kwParse(pathology, phrase)).toEqual({ set: {}, size: null, ...parsed });
});

// Null stands for no size as well as for an ambiguous one: a number without a unit, or two sizes
// of which neither is marked as earlier. In «с 10 до 12 мм» the new value counts.
test.each([
  ['киста два сантиметра', 20],
  ['киста два и пять сантиметра', 25],
  ['киста 12', null],
  ['киста 12 мм с перегородками', 12],
  ['киста 12 мм, рядом 10 мм', null],
  ['киста 12 мм ранее 10 мм', 12],
  ['киста увеличилась с 10 до 12 мм', 12],
  ['киста ноль восемь сантиметра', 8],
])('onlySize: %s', (phrase, size) => expect(onlySize(CYST, phrase)).toBe(size));

test('the longest naming phrase decides; slang is matched by whole words', () => {
  const pathologies = [CYST, { ...CYST, id: 'baker', say: ['Киста Бейкера'] }];
  const region = { region: 'knee', name: '', groups: [], pathologies };
  expect(findPathology(region, 'киста бейкера 3 см')).toBe('baker');
  expect(findPathology(region, 'разрыв')).toBeNull();
  // The hyphen is not among the characters that glossary turns into blanks, so «пкс-трансплантат»
  // stays one word and only «ПКС:» matches. «кс» is not found inside «пкс».
  expect(glossary('ПКС: цела, пкс-трансплантат', { пкс: 'связка', кс: 'нет' })).toEqual(['«пкс» = связка']);
});

const SHIPPED = { abdomen, knee, neck, sij, spine };
const shipped = (path: string) => {
  const [region, id] = path.split('.') as [keyof typeof SHIPPED, string];
  // An unknown id gives undefined in spite of the `!`, and the test then fails where the pathology
  // is used.
  return (SHIPPED[region].pathologies as KbPathology[]).find((pathology) => pathology.id === id)!;
};

// The expected text follows the order in which kwParse first sets the signs, clause by clause: «со
// смещением без кисты» gives shift before cyst, «кист нет есть фрагмент» the reverse. Of «в 5
// сегменте 7 мм» and «7 сегмент 5 мм», each must take the number beside «сегмент», not the one
// beside «мм».
test.each([
  ['knee.medial', 'разрыв тела и заднего рога', 'part: тело и задний рог'],
  ['knee.medial', 'со смещением без кисты', 'shift: есть, cyst: нет'],
  ['knee.medial', 'кист нет есть фрагмент', 'cyst: нет, shift: есть'],
  ['knee.medial', 'параменисковая киста', 'cyst: есть'],
  ['knee.arthrosis', 'остеофитов и кист нет', 'cyst: нет'],
  ['knee.acl', 'неполный разрыв', 'grade: частичный разрыв'],
  ['spine.extrusion', 'корешок не сдавлен', 'root: нет'],
  ['spine.extrusion', 'компрессии корешка нет', 'root: нет'],
  ['spine.extrusion', 'парамедианная', ''],
  ['spine.listhesis', 'антелистез L4-L5 четвёртой степени', 'vert: L4, dir: кпереди, grade: более трёх четвертей'],
  ['sij.active', 'отёк крестца и подвздошной кости', 'bone: обе кости'],
  ['abdomen.dilation', 'холедох расширен до 11 мм', ''],
  ['abdomen.metastases', 'без контрастирования', 'enh: без контраста'],
  ['abdomen.nodes', 'некроза нет', ''],
  ['abdomen.liver_cyst', 'киста печени седьмой сегмент 15 мм', 'seg: S7'],
  ['abdomen.liver_cyst', 'пятый сегмент шесть миллиметров', 'seg: S5'],
  ['abdomen.liver_cyst', 'в 5 сегменте 7 мм', 'seg: S5'],
  ['abdomen.liver_cyst', '7 сегмент 5 мм', 'seg: S7'],
])('%s, «%s»: %s', (path, phrase, understood) => {
  const pathology = shipped(path);
  // Indexes are turned into option texts, so reordering the options in the JSON doesn't break a
  // row, but renaming one does.
  const option = (id: string, i: number) => pathology.signs.find((sign) => sign.id === id)!.options[i]!.c;
  const chosen = Object.entries(kwParse(pathology, phrase).set).map(([id, i]) => `${id}: ${option(id, i)}`);
  expect(chosen.join(', ')).toBe(understood);
});

test('the number of a level is no size', () => {
  const listhesis = shipped('spine.listhesis');
  expect(kwParse(listhesis, 'антелистез L4 на 5 мм').size).toBeNull();
  // Unlike kwParse, onlySize does find the size here, and it must take the 5 with its unit, not
  // the 4 of «L4».
  expect(onlySize(listhesis, 'антелистез L4 на 5 мм')).toBe(5);
});

test('a percentage is read with its unit, and millimetres are none', () => {
  expect(kwParse(shipped('neck.stenosis'), 'семьдесят процентов').size).toEqual([70]);
  // Millimetres can't be converted to a percentage, as they can to centimetres, so the length must
  // not pass for the degree of stenosis.
  expect(onlySize(shipped('neck.stenosis'), 'стеноз на протяжении 12 мм')).toBeNull();
});

// A denied name opens nothing, but a denial of something else leaves the name standing: «цирроз
// без асцита» is still cirrhosis. While cirrhosis is open, «асцит» names no other pathology.
test.each([
  ['асцит', '', 'ascites'],
  ['Асцита нет.', '', null],
  ['без признаков цирроза', '', null],
  ['Цирроз исключён.', '', null],
  ['цирроз без асцита', '', 'cirrhosis'],
  ['асцит', 'abdomen.cirrhosis', null],
])('«%s» with "%s" open names %s', (phrase, open, id) => {
  expect(findPathology(abdomen, phrase, { open: open ? shipped(open) : undefined })).toBe(id);
});
