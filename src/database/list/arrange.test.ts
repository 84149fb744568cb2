// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { StudyListEntry } from '../../base/records/studies.ts';
import { arrange } from './arrange.ts';
import { listedStudy } from './listedStudy.ts';

test('a patient’s studies share a row, and two people with one ID have two', () => {
  const study = (studyUid: string, patientName: string, patientId = '17') =>
    listedStudy({ studyUid, patientName, patientId, birth: '19700101', series: {} } as StudyListEntry);
  const list = [
    study('1', 'ИВАНОВ^ИВАН'),
    study('2', 'Петров^Пётр'),
    study('3', 'Иванов Иван'),
    study('4', 'ANON', 'ANON'),
  ];
  expect(arrange(list, new Set()).rows.map(({ studyUid }) => studyUid)).toEqual(['1', '2', '4']);
  expect(arrange(list, new Set([list[0]!.patient])).rows.map(({ studyUid }) => studyUid)).toEqual(['1', '3', '2', '4']);
});
