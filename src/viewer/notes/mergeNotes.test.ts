/*
 * Lays the changes of one window over what another saved, and checks the merged lists and notes
 * against tables of cases. In the list rows a letter is an item, so a changed item is simply
 * another letter. The note cases go through mergeNotes, which takes the present notes and an
 * update that carries the text its sender had read.
 */
import { expect, test } from 'vitest';
import { mergeList, mergeNotes } from './mergeNotes.ts';

const items = (text: string) => [...text].map((id) => ({ id }));

test.each([
  ['both added', 'ab', 'a', 'ac', 'abc'],
  ['one removed what the other had changed', 'Ab', 'ab', 'b', 'Ab'],
  ['both changed the same item', 'Ab', 'ab', 'αb', 'Abα'],
  ['one removed, the other added', 'abc', 'ab', 'b', 'bc'],
  ['nobody else wrote: order and repeats stay as sent', 'ab', 'ab', 'bba', 'bba'],
  ['both added the same item', 'ab', 'a', 'ab', 'ab'],
])('lists of two windows: %s', (_, current, was, now, merged) => {
  expect(mergeList(items(current), items(was), items(now))).toEqual(items(merged));
});

test.each([
  ['only this window wrote', 'a', 'a', 'ab', 'ab'],
  ['both wrote', 'очаг слева', '', 'контроль', 'очаг слева\n\nконтроль'],
  ['typing on after both wrote', 'очаг слева\n\nконтр', 'контр', 'контроль', 'очаг слева\n\nконтроль'],
  ['an older window without the text it read', 'a', undefined, 'b', 'b'],
])('notes of two windows: %s', (_, note, noteWas, now, merged) => {
  expect(mergeNotes({ note }, { partial: true, note: now, noteWas }).note).toBe(merged);
});

const ORGANS = 'Печень:¶очаг 5 мм¶Почки:¶норма';

// In the fourth row one window removed the last two paragraphs while the other added "киста" right
// after them. The removed heading comes back, since the addition may belong under it.
test.each([
  [`${ORGANS}¶Селезёнка:¶норма`, 'Печень:¶очаг 7 мм¶Почки:¶норма', 'Печень:¶очаг 7 мм¶Почки:¶норма¶Селезёнка:¶норма'],
  [`${ORGANS}¶Селезёнка:¶норма`, 'Печень:¶очаг 5 мм¶Почки:¶киста', 'Печень:¶очаг 5 мм¶Почки:¶киста¶Селезёнка:¶норма'],
  ['Печень:¶очаг 5 мм', 'Печень:¶очаг 5 мм¶Почки:¶киста', 'Печень:¶очаг 5 мм¶Почки:¶киста'],
  ['Печень:¶очаг 5 мм', `${ORGANS}¶киста`, `${ORGANS}¶киста`],
  ['Почки:¶норма', `${ORGANS}¶киста`, 'Почки:¶норма¶киста'],
  [`${ORGANS}¶контроль`, `${ORGANS}¶контроль`, `${ORGANS}¶контроль`],
])('paragraphs stay under their headings: %s with %s', (one, other, merged) => {
  const text = (short: string) => short.replaceAll('¶', '\n\n');
  // Both windows started from ORGANS. Whichever saves first, the result must be the same.
  const merge = (note: string, now: string) =>
    mergeNotes({ note: text(note) }, { note: text(now), noteWas: text(ORGANS) }).note;
  expect([merge(one, other), merge(other, one)]).toEqual([text(merged), text(merged)]);
});
