import { expect, test } from 'vitest';
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import { kwParse } from './kwParse.ts';
import { findPathology, glossary } from './lookups.ts';
import { normalize } from './numberWords.ts';
import { tailSize } from './phraseSizes.ts';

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
const IN_CM = { ...CYST, measure: { slots: ['толщина'], unit: 'см' } };

test.each([
  ['Двадцать пять, сорок ноль', '25, 40'],
  ['двадцать, пять двадцать одиннадцать сто', '20, 5 20 11 сто'],
  ['тэ один и T 2, т 2-ви', 'т1 и т2, т 2-ви'],
])('normalize: %s', (said, written) => expect(normalize(said)).toBe(written));

test.each<[KbPathology, string, object]>([
  [CYST, 'два и пять на один и три сантиметра', { size: [25, 13] }],
  [CYST, '12 на 8 на 6', { size: [12, 8] }],
  [CYST, '12 на 8 смещение сосудов', { size: [12, 8] }],
  [CYST, 'двенадцать', { size: [12] }],
  [CYST, 'размер до 12 мм', { size: [12] }],
  [CYST, 'двенадцати', {}],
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
  expect(kwParse(pathology, phrase)).toEqual({ set: {}, size: null, ...parsed });
});

test.each([
  ['киста два сантиметра', 20],
  ['киста два и пять сантиметра', 25],
  ['киста 12', null],
])('tailSize: %s', (phrase, size) => expect(tailSize(CYST, phrase)).toBe(size));

test('the longest naming phrase decides; slang is matched by whole words', () => {
  const pathologies = [CYST, { ...CYST, id: 'baker', say: ['Киста Бейкера'] }];
  const region = { region: 'knee', name: '', groups: [], pathologies };
  expect(findPathology(region, 'киста бейкера 3 см')).toBe('baker');
  expect(findPathology(region, 'разрыв')).toBeNull();
  expect(glossary('ПКС: цела, пкс-трансплантат', { пкс: 'связка', кс: 'нет' })).toEqual(['«пкс» = связка']);
});
