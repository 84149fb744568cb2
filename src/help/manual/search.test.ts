/*
 * Checks on four small chapters what the manual's search finds, in which order, and how its
 * snippets are cut.
 */
import { expect, test } from 'vitest';
import { searchManual } from './search.ts';

const INDEX = [
  { n: 9, t: 'Сосуды', x: 'объём, объём и ещё раз объём & ссс' },
  { n: 7, t: 'Печень', x: `${'а'.repeat(50)}объем${'б'.repeat(70)} сс` },
  { n: 5, t: 'Сердце', x: 'объём сс и сс' },
  { n: 8, t: 'Объёмы', x: 'контуры' },
];

// For «сс» chapter 5 has two matches; 7 and 9 have one each, as «ссс» holds one without overlap,
// so their numbers decide.
test.each([
  [' ОБЪЕМ ', [8, 9, 5, 7]],
  ['объём', [8, 9, 5, 7]],
  ['сс', [5, 7, 9]],
  ['почки', []],
  [' о ', undefined],
])('"%s" finds titles first, then by count, then by number', (typed, numbers) => {
  expect(searchManual(INDEX, typed)?.map(({ entry }) => entry.n)).toEqual(numbers);
});

test('a snippet lies around the first match and keeps the stored letters', () => {
  expect(searchManual(INDEX, 'объем')?.map(({ snippet }) => snippet)).toEqual([
    '',
    '…объём, объём и ещё раз объём  ссс…',
    '…объём сс и сс…',
    `…${'а'.repeat(40)}объем${'б'.repeat(55)}…`,
  ]);
});
