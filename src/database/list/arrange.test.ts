// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { StudyListEntry } from '../../base/records/studies.ts';
import { arrange } from './arrange.ts';
import { listedStudy } from './listedStudy.ts';
import { inOrder } from './order.ts';

test('a patient’s studies share a row, and two people with one ID have two', () => {
  const study = (studyUid: string, patientName: string, patientId = '17') =>
    listedStudy({ studyUid, patientName, patientId, birth: '19700101', series: {} } as StudyListEntry);
  const list = [
    study('1', 'ИВАНОВ^ИВАН'),
    study('2', 'Петров^Пётр'),
    study('3', 'Иванов Иван'),
    study('4', 'ANON', 'ANON'),
  ];
  // 1 and 3 get one key, because case and carets don't count in a name, so 3 is folded under 1. 2
  // has the same ID and birth date but another name, and keeps its own row.
  expect(arrange(list, new Set()).rows.map(({ studyUid }) => studyUid)).toEqual(['1', '2', '4']);
  // Unfolded, 3 moves up to stand right under 1, ahead of 2, though the list has it after 2.
  expect(arrange(list, new Set([list[0]!.patient])).rows.map(({ studyUid }) => studyUid)).toEqual(['1', '3', '2', '4']);
});

test.each([
  [-1, ['control', 'other', 'first']],
  [1, ['first', 'other', 'control']],
] as const)('studies of one day follow their time, in the direction %i', (dir, uids) => {
  // The date is the same for all three, so the order rests on the times alone: 00:15, 02:00 and
  // 06:15.
  const study = (studyUid: string, time: string) =>
    ({ studyUid, date: '20261231', time, series: {} }) as StudyListEntry;
  const list = [study('first', '001500'), study('control', '061500'), study('other', '020000')];
  const named = list.map((entry) => listedStudy({ ...entry, patientId: '', patientName: '', birth: '' }));
  expect(inOrder(named, { key: 'date', dir }).map(({ studyUid }) => studyUid)).toEqual(uids);
});
